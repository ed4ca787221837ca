/// <reference path="./packages.d.ts" />
// What the browser does for the sprite editor's files: `e2e/spriteFiles.test.ts` opens this in a page.
import gifenc from 'gifenc';
import { memoryUnsavedWork } from '../../withoutHost/memoryUnsavedWork';
import { clearDraft, restoreDraft, saveDraft } from '../archive/draft';
import { applyCleanupToFrames } from '../cleanup/applyCleanup';
import { clearCleanupPreview, refreshCleanupPreview } from '../cleanup/cleanupPreview';
import { runCleanupPipeline } from '../cleanup/runCleanupPipeline';
import { importAnimationBytes } from '../codec/importAnimation';
import { nudgeSelectionOrFrames } from '../commands/editingCommands';
import { liftSelection } from '../commands/floatingSelection';
import {
  contextOf,
  createCanvas,
  cropCanvas,
  type FrameCanvas,
  type FramePixels,
  readPixels,
} from '../document/canvas';
import { FrameBitmapStore } from '../document/frameBitmapStore';
import type { LoadedSprite } from '../document/loadedSprite';
import { createSpriteFrame, type Rect, type SpriteProject } from '../document/spriteProject';
import { makeSpriteFiles } from '../exports/makeSpriteFiles';
import { type SpriteExport, spriteFiles } from '../exports/spriteFiles';
import { defaultCleanupSettings } from '../state/cleanupSettings';
import { commitPixelEdit } from '../state/pixelEdit';
import { SpriteEditorStore, showLoadedProject } from '../state/spriteEditorStore';
import { UndoHistory } from '../state/undoHistory';
import { settle } from '../state/unfinishedWork';
import { askWorker } from '../workers/pixelWorkers';
import { UnsavedSprite } from '../workspace/unsavedSprite';

const openProject = (): SpriteProject => {
  const { project } = SpriteEditorStore.getState();
  if (!project) throw new Error('There is no project.');
  return project;
};

const bytesOf = async (file: Blob | undefined) => new Uint8Array((await file?.arrayBuffer()) ?? []);

function describe({ project, bitmaps }: LoadedSprite) {
  const pixels = project.frames.map(({ id }) => {
    const bitmap = bitmaps.get(id);
    return bitmap ? [...readPixels(bitmap).data] : [];
  });
  return { plays: project.source.originalLoopCount, times: project.frames.map((frame) => frame.durationMs), pixels };
}

const openBitmaps = (): LoadedSprite => {
  const project = openProject();
  const bitmaps = project.frames.flatMap(({ id }): [string, FrameCanvas][] => {
    const bitmap = FrameBitmapStore.get(id);
    return bitmap ? [[id, bitmap]] : [];
  });
  return { project, bitmaps: new Map(bitmaps) };
};

/** Frames with a moving box and a faint dot, the second one shifted. */
function drawAnimation(count: number, size: number): void {
  SpriteEditorStore.getState().newBlankProject(size, size);
  const frames = Array.from({ length: count }, (_, index) => ({
    ...createSpriteFrame(50 + index),
    offset: { x: index === 1 ? -3 : 0, y: 0 },
  }));
  const bitmaps = frames.map(({ id }, index): [string, FrameCanvas] => {
    const canvas = createCanvas(size, size);
    const context = contextOf(canvas);
    context.fillStyle = `rgb(${(index * 40) % 256} 90 160 / 80%)`;
    context.fillRect(4 + (index % 8), 5, size / 2, size / 3);
    context.fillStyle = 'rgb(255 0 0 / 20%)';
    context.fillRect(size - 2, size - 3, 1, 1);
    return [id, canvas];
  });
  showLoadedProject({ ...openProject(), frames }, new Map(bitmaps));
}

/** Colours of every strength, each frame different. */
function drawNoise(count: number, width: number, height: number): void {
  SpriteEditorStore.getState().newBlankProject(width, height);
  const frames = Array.from({ length: count }, () => createSpriteFrame());
  const bitmaps = frames.map(({ id }, index): [string, FrameCanvas] => {
    const pixels = new ImageData(width, height);
    let seed = index + 7;
    for (let at = 0; at < pixels.data.length; at += 4) {
      seed = (seed * 48271) % 2147483647;
      // In patches, so that there are edges; the last number is the strength.
      const patch = ((at >> 4) + index) % 3;
      pixels.data.set([patch * 90, seed % 256, 200 - patch * 60, [0, 255, 255, seed % 256][seed % 4] ?? 0], at);
    }
    const canvas = createCanvas(width, height);
    contextOf(canvas).putImageData(pixels, 0, 0);
    return [id, canvas];
  });
  showLoadedProject({ ...openProject(), frames }, new Map(bitmaps));
}

const words = (bitmap: FramePixels) => {
  const copy = cropCanvas(bitmap, { x: 0, y: 0, w: bitmap.width, h: bitmap.height });
  return new Uint32Array(readPixels(copy).data.buffer);
};
const countDifferent = (one: readonly Uint32Array[], other: readonly Uint32Array[]) =>
  one.reduce((sum, pixels, frame) => sum + pixels.filter((word, at) => word !== other[frame]?.[at]).length, 0);

const trials = {
  /** How many pixels are other than the plain cleanup leaves them: when applied, taken back, done again, previewed. */
  async cleanUp(count: number, width: number, height: number, area: Rect | null) {
    drawNoise(count, width, height);
    const { setDeAlias, setColorKey, setAlphaFix, setCleanup, setSelection } = SpriteEditorStore.getState();
    setCleanup({ ...defaultCleanupSettings(), scope: 'all' });
    setDeAlias({ enabled: true });
    setColorKey({ enabled: true, color: '#5a50c8', hueRange: 30 });
    setAlphaFix({ enabled: true, cut: 0.1, solid: 0.9, forceColor: true });
    setSelection({ rect: area });
    const bitmaps = () => [...openBitmaps().bitmaps.values()];
    const before = bitmaps().map(words);
    const { cleanup } = SpriteEditorStore.getState();
    const plain = bitmaps().map((bitmap) => words(runCleanupPipeline(bitmap, cleanup, area)));

    clearCleanupPreview();
    refreshCleanupPreview();
    const preview = await new Promise<FramePixels>((resolve) => {
      const look = () => {
        const shown = SpriteEditorStore.getState().cleanupPreview;
        if (shown) resolve(shown.canvas);
        else setTimeout(look, 5);
      };
      look();
    });
    const previewed = countDifferent([words(preview)], plain);
    await applyCleanupToFrames();
    const applied = countDifferent(bitmaps().map(words), plain);
    UndoHistory.undo();
    const undone = countDifferent(bitmaps().map(words), before);
    UndoHistory.redo();
    const redone = countDifferent(bitmaps().map(words), plain);
    return { cleaned: countDifferent(before, plain), wrong: { previewed, applied, undone, redone } };
  },

  /** Opened, exported and opened again. */
  async reopenApng(file: number[]) {
    const first = await importAnimationBytes(Uint8Array.from(file), 'walk.png');
    showLoadedProject(first.project, first.bitmaps);
    const [exported] = await makeSpriteFiles('apng', first.project);
    const second = await importAnimationBytes(await bytesOf(exported?.content), 'walk.png');
    return { first: describe(first), second: describe(second) };
  },

  /** Two colours that take turns, on a clear ground. */
  async openGif(delays: number[], repeat: number) {
    const gif = gifenc.GIFEncoder();
    for (const [index, delay] of delays.entries()) {
      const palette: [number, number, number][] = [
        [0, 0, 0],
        [255, 0, 0],
        [0, 0, 255],
        [9, 9, 9],
      ];
      const pixels = Uint8Array.of(0, 1 + (index % 2), 0, 0);
      gif.writeFrame(pixels, 2, 2, { palette, delay, repeat, transparent: true, transparentIndex: 0, dispose: 2 });
    }
    gif.finish();
    const sprite = await importAnimationBytes(gif.bytes(), 'run.GIF');
    return { name: sprite.project.name, ...describe(sprite) };
  },

  /** The files of an export that a worker makes while the page goes on painting, beside those made here. */
  async compareExports(kind: SpriteExport, settings: Partial<SpriteProject['exportSettings']>) {
    drawAnimation(7, 40);
    SpriteEditorStore.getState().setExportSettings(settings);
    const project = openProject();
    const here = await spriteFiles[kind](project, FrameBitmapStore.get);
    const making = makeSpriteFiles(kind, project);
    for (const { id } of project.frames) contextOf(FrameBitmapStore.ensure(id, 40, 40)).fillRect(0, 0, 40, 40);
    const there = await making;
    const contents = (files: typeof here) =>
      Promise.all(
        files
          .filter(({ ending }) => ending.endsWith('.png'))
          .map(async ({ ending, content }) => [ending, ...(await bytesOf(content))].join()),
      );
    return { here: await contents(here), there: await contents(there) };
  },

  /** A large canvas that nobody has painted on, with one more frame: cleaned up and exported. */
  async useBlank() {
    const { newBlankProject, insertBlankFrame, setAlphaFix, setCleanup } = SpriteEditorStore.getState();
    newBlankProject(400, 300);
    insertBlankFrame(1);
    setAlphaFix({ enabled: true });
    setCleanup({ scope: 'all' });
    await applyCleanupToFrames();
    const [exported] = await makeSpriteFiles('apng', openProject());
    const { project } = await importAnimationBytes(await bytesOf(exported?.content), 'blank.png');
    return project.frames.length;
  },

  async keepDraft() {
    const none = await restoreDraft();
    drawAnimation(3, 16);
    const drawn = describe(openBitmaps());
    // The second begins before the first is done, and has a frame less.
    const saving = saveDraft(openProject());
    SpriteEditorStore.getState().deleteFrames([2]);
    const saved = await Promise.all([saving, saveDraft(openProject())]);
    const restored = await restoreDraft();
    await clearDraft();
    return { none, drawn, saved, restored: restored && describe(restored), cleared: await restoreDraft() };
  },

  /** How many pixels of the copy of unsaved work are other than in the editor, where some were being moved. */
  async keepUnsaved(count: number, width: number, height: number) {
    drawNoise(count, width, height);
    const store = memoryUnsavedWork();
    const unsaved = new UnsavedSprite(store, 'prj_1');
    const close = unsaved.follow();
    const { setSelection, markDirty, updateFrame } = SpriteEditorStore.getState();
    const whole = new Promise<void>((resolve) => {
      const { keep } = store;
      store.keep = async (work, copy) => {
        await keep(work, copy);
        if (copy.index !== undefined) resolve();
      };
    });
    markDirty();
    const [first, second] = openProject().frames;
    if (!first || !second) throw new Error('There are no frames.');
    // All of it, then what has changed.
    await whole;
    commitPixelEdit('Paint', [second.id], [{ x: width - 9, y: 3, w: 4, h: 4 }], (context) =>
      context.clearRect(width - 9, 3, 4, 4),
    );
    updateFrame(1, { notes: 'painted' });
    setSelection({ rect: { x: 5, y: 5, w: 20, h: 30 } });
    liftSelection();
    nudgeSelectionOrFrames(3, 50);
    close();
    const copy = await unsaved.read();
    settle();
    const bitmaps = ({ bitmaps: all }: LoadedSprite) => [...all.values()].map(words);
    const wrong = (read: LoadedSprite) => countDifferent(bitmaps(read), bitmaps(openBitmaps()));
    const { readPiece } = store;
    store.readPiece = async () => {
      store.readPiece = readPiece;
      throw Object.assign(new Error('A piece is gone.'), { code: 'ENOENT' });
    };
    const damaged = await unsaved.read();
    if (!copy || !damaged) return null;
    const framesLost = Math.ceil(wrong(damaged) / (width * height));
    return { notes: copy.project.frames[1]?.notes, wrong: wrong(copy), framesLost };
  },

  /** How many of many frames were cleaned when a copy was made that was asked for last. */
  async copyWhileCleaning(count: number) {
    drawNoise(1, 400, 300);
    const [canvas = createCanvas(1, 1)] = openBitmaps().bitmaps.values();
    const bitmap = () => canvas;
    const settings = { ...defaultCleanupSettings(), alphaFix: { ...defaultCleanupSettings().alphaFix, enabled: true } };
    let cleaned = 0;
    const cleaning = Array.from({ length: count }, async () => {
      await askWorker({ kind: 'clean', settings, area: null, bitmap });
      cleaned += 1;
    });
    await askWorker({ kind: 'encode', bitmap, areas: [{ x: 0, y: 0, w: 400, h: 300 }] });
    const before = cleaned;
    await Promise.all(cleaning);
    return before;
  },

  /** How many visible pixels a draft has, and the open frame, while one more is being moved over it. */
  async keepDraftOfMove() {
    const { newBlankProject, setSelection } = SpriteEditorStore.getState();
    newBlankProject(4, 4);
    for (const { id } of openProject().frames) contextOf(FrameBitmapStore.ensure(id, 4, 4)).fillRect(0, 0, 1, 1);
    setSelection({ rect: { x: 0, y: 0, w: 1, h: 1 } });
    liftSelection();
    nudgeSelectionOrFrames(2, 2);
    await saveDraft(openProject());
    const draft = await restoreDraft();
    await clearDraft();
    const countVisible = (sprite: LoadedSprite | null) =>
      sprite &&
      describe(sprite)
        .pixels.flat()
        .filter((value) => value > 0).length;
    return { draft: countVisible(draft), open: countVisible(openBitmaps()) };
  },
};

declare global {
  interface Window {
    spriteTrials: typeof trials;
  }
}

window.spriteTrials = trials;
