/*
 * Runs long seeded sessions of random editing and checks that undo and redo lead back to exactly
 * the same frames. A subscription to the undo history stores a fingerprint after each new step,
 * and `step` is the index of the one that should be showing. Travelling moves that index and now
 * and then compares. At the end the session goes all the way back, all the way forward, and
 * through a saved archive. The choices come from one generator, so a session can be repeated by
 * its seed.
 */
import '../testing/canvasInNode';
import { createHash } from 'node:crypto';
import { expect, it, onTestFinished } from 'vitest';
import { loadProjectFile, saveProjectFile } from '../archive/projectArchive';
import { applyCleanupToFrames } from '../cleanup/applyCleanup';
import { type FrameCanvas, readPixels } from '../document/canvas';
import { FrameBitmapStore } from '../document/frameBitmapStore';
import { autoAlignFrames, bakeOffsets } from '../panels/alignment';
import { beginToolDrag } from '../stage/spriteTools';
import { SpriteEditorHostOptions } from '../state/hostOptions';
import { resetSpriteEditor, SpriteEditorStore, type SpriteTool } from '../state/spriteEditorStore';
import { UndoHistory } from '../state/undoHistory';
import { settle } from '../state/unfinishedWork';
import {
  flipFrameOrSelection,
  propagateRegion,
  rotateFrameOrSelection,
  scaleFrameOrSelection,
} from './editingCommands';
import { editorShortcuts } from './editorShortcuts';

const editor = () => SpriteEditorStore.getState();
const frames = () => editor().project?.frames ?? [];

/** Deterministic for a seed. */
function randomFrom(seed: number): (below: number) => number {
  // Must not start at 0, which would stay 0. Products stay below 2 ** 53, so they are exact: seed
  // 1 gives 48271, and with `below` 8 that is 7.
  let state = seed;
  return (below) => {
    state = (state * 48271) % 2147483647;
    return state % below;
  };
}

/** All that is drawn, and all that is known of the frames. */
function describeFrames(find: (id: string) => FrameCanvas | undefined = FrameBitmapStore.get): string {
  const hash = createHash('md5');
  for (const frame of frames()) {
    const bitmap = find(frame.id);
    hash.update(JSON.stringify(frame)).update(bitmap ? readPixels(bitmap).data : 'nothing');
  }
  return `${frames().length} ${hash.digest('hex')}`;
}

/**
 * Repeated entries weigh the choice: a brush comes up in two of eight draws, a hitbox in one.
 */
const TOOLS: readonly SpriteTool[] = ['brush', 'brush', 'eraser', 'marquee', 'marquee', 'move', 'move', 'hitbox'];

it.each([1, 2, 3, 4])(
  'takes back and redoes everything, from any frame (session %i)',
  { timeout: 120_000 },
  async (seed) => {
    const random = randomFrom(seed);
    const oneOf = <T>(all: readonly T[]) => all[random(all.length)] as T;
    resetSpriteEditor();
    // Neither side is a multiple of the 64 pixels of a `PixelRecord` square: the last column is 22
    // wide, the last row 12 high.
    editor().newBlankProject(150, 140);
    editor().setAlphaFix({ enabled: true });

    /** What there was before the first step, and after each. */
    let states = [describeFrames()];
    let step = 0;
    // Redoing the last step leaves nothing to redo either; this flag keeps the subscriber from
    // taking it for a new one.
    let isRedoing = false;
    onTestFinished(
      UndoHistory.subscribe(() => {
        // Only a new step leaves nothing to redo.
        if (isRedoing || UndoHistory.canRedo()) return;
        // A new step drops the states that were undone: with five states and `step` 2, indices 0
        // to 2 stay and the new one gets index 3.
        states = [...states.slice(0, step + 1), describeFrames()];
        step += 1;
      }),
    );
    const travel = (direction: 'undo' | 'redo'): boolean => {
      if (random(3) === 0) editor().setCurrentIndex(random(frames().length));
      // Comes before the flag is set, so that a step recorded while settling still counts as new.
      if (direction === 'redo') settle();
      isRedoing = direction === 'redo';
      const label = UndoHistory[direction]();
      isRedoing = false;
      if (label === undefined) return false;
      step += direction === 'undo' ? -1 : 1;
      // Reading finishes late painting: mostly the next step comes before it.
      if (random(3) === 0) expect(describeFrames(), `${direction} ${label}`).toBe(states[step]);
      return true;
    };

    // Reaches from -10 to just under 160 across and to 149 down, so drags also start and end
    // outside the 150×140 canvas.
    const place = () => ({ x: random(170) - 10 + random(10) / 10, y: random(160) - 10 });
    const press = (name: keyof typeof editorShortcuts) =>
      editorShortcuts[name].run({ shiftKey: random(4) === 0 } as KeyboardEvent);
    const drag = (tool = oneOf(TOOLS), start = place()) => {
      editor().setTool(tool);
      // The added 0x1000000 keeps leading zeros: 255 becomes "10000ff", and without its first
      // digit "0000ff".
      const color = `#${(random(0xffffff) + 0x1000000).toString(16).slice(1)}`;
      editor().setBrush({ color, size: 1 + random(12), opacity: oneOf([1, 1, 0.37]), hard: random(2) === 0 });
      const begun = beginToolDrag({ point: start, altKey: false });
      for (let moves = random(4); moves > 0; moves -= 1) begun?.move(place());
      begun?.end();
    };
    const moveSelected = () => {
      const { rect, floating } = editor().selection;
      const { offset } = frames()[editor().currentIndex] ?? { offset: { x: 0, y: 0 } };
      const target = floating ?? rect;
      // The selection lies in the bitmap, the pointer on the animation's canvas, hence the offset:
      // a left edge at 20 with offset 5 is grabbed at 26, one pixel inside.
      if (target) drag('move', { x: target.x + offset.x + 1, y: target.y + offset.y + 1 });
      else drag('marquee');
    };
    const actions: readonly (() => unknown)[] = [
      ...Array(12).fill(() => drag()),
      ...Array(12).fill(moveSelected),
      () => press(oneOf(['left', 'right', 'up', 'down'])),
      () => press(oneOf(['left', 'right', 'up', 'down'])),
      () => press(oneOf(['delete', 'leave', 'duplicate', 'previousFrame', 'nextFrame'])),
      () => travel('undo') && travel('undo') && travel('redo'),
      () => travel('undo'),
      () => travel('redo'),
      () => flipFrameOrSelection(random(2) === 0),
      () => rotateFrameOrSelection(90),
      () => scaleFrameOrSelection(oneOf([0.5, 2])),
      () => editor().setMode(oneOf(['pixel', 'sprite'])),
      () => editor().setCurrentIndex(random(frames().length)),
      () => editor().extendSelectTo(random(frames().length)),
      () => editor().toggleSelectFrame(random(frames().length)),
      () => editor().insertBlankFrame(random(frames().length + 1)),
      () => editor().deleteFrames(frames().length > 6 ? [1, 4, 0] : [random(frames().length)]),
      () => editor().reorderFrame(random(frames().length), random(frames().length)),
      () => propagateRegion(),
      () => oneOf([bakeOffsets, () => autoAlignFrames('bottom-baseline'), applyCleanupToFrames])(),
    ];
    // Awaited one by one: an action still running would mix its steps with those of the next.
    for (let count = 0; count < 1500; count += 1) await oneOf(actions)();

    while (travel('undo'));
    expect(describeFrames()).toBe(states[step]);
    while (travel('redo'));
    // Fails if a recorded step was lost on the way forward.
    expect(step).toBe(states.length - 1);
    expect(describeFrames()).toBe(states[step]);

    // What is saved is all of it.
    const files: Blob[] = [];
    SpriteEditorHostOptions.downloadSink = (saved) => files.push(...saved.map(({ content }) => content));
    const { project } = editor();
    if (project) await saveProjectFile(project);
    SpriteEditorHostOptions.downloadSink = null;
    const saved = await loadProjectFile(files[0] ?? new Blob());
    // Finds the loaded bitmaps by the open project's frame ids, so the archive has to keep the ids
    // too.
    expect(describeFrames((id) => saved.bitmaps.get(id))).toBe(states[step]);
  },
);
