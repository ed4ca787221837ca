// @vitest-environment node
import '../testing/canvasInNode';
import { beforeEach, expect, it } from 'vitest';
import { contextOf, createCanvas, type FrameCanvas } from '../document/canvas';
import { FrameBitmapStore } from '../document/frameBitmapStore';
import { createSpriteFrame, type SpriteProject } from '../document/spriteProject';
import { createDemoProject } from '../shell/demoSprite';
import { resetSpriteEditor, SpriteEditorStore, showLoadedProject } from '../state/spriteEditorStore';
import { frameDifference } from './frameDifference';
import { runSpriteQa } from './runSpriteQa';

beforeEach(resetSpriteEditor);

type Box = [x: number, y: number, w: number, h: number];

function picture(size: number, boxes: readonly Box[], color = '#46a6d6'): FrameCanvas {
  const canvas = createCanvas(size, size);
  contextOf(canvas).fillStyle = color;
  for (const box of boxes) contextOf(canvas).fillRect(...box);
  return canvas;
}

function animation(size: number, bitmaps: readonly (FrameCanvas | null)[], offsets: number[] = []): SpriteProject {
  SpriteEditorStore.getState().newBlankProject(size, size);
  const { project } = SpriteEditorStore.getState();
  if (!project) throw new Error('There is no project.');
  const frames = bitmaps.map((bitmap, index) => {
    const frame = { ...createSpriteFrame(), offset: { x: offsets[index] ?? 0, y: 0 } };
    if (bitmap) FrameBitmapStore.set(frame.id, bitmap);
    return frame;
  });
  return { ...project, frames };
}

/** Frames of 100 pixels with a box that begins at each of these columns, told apart by their colours. */
const moving = (...columns: number[]) =>
  animation(
    100,
    columns.map((x, index) => picture(100, [[x, 40, 20, 20]], index % 2 ? '#ffffff' : '#202020')),
  );

const found = (project: SpriteProject) =>
  runSpriteQa(project).map(({ code, frameIndex }) => [code, frameIndex === null ? null : frameIndex + 1]);

it.each<[string, () => SpriteProject, [string, number | null][]]>([
  ['a still animation', () => moving(10, 10, 10), []],
  ['a jump of exactly the limit', () => moving(10, 22), []],
  ['two frames that jump, without jitter or seam', () => moving(10, 30), [['position-shift', 2]]],
  [
    'small steps and a jump',
    () => moving(10, 12, 14, 34),
    [
      ['position-shift', 4],
      ['jitter', null],
      ['loop-break', 4],
    ],
  ],
  [
    'steady movement that doesn’t return',
    () => moving(0, 11, 22, 33, 44),
    [
      ['jitter', null],
      ['loop-break', 5],
    ],
  ],
  [
    'a whole frame moved by its offset',
    () => animation(100, [picture(100, [[10, 40, 20, 20]]), picture(100, [[10, 40, 20, 20]], '#fff')], [0, -13]),
    [['position-shift', 2]],
  ],
  [
    'sizes that change by as much as they may, and by more',
    () => {
      const widths = [50, 31, 40, 64, 30];
      return animation(
        100,
        widths.map((width) => picture(100, [[50 - width / 2, 40, width, 10]], `rgb(${width * 3}, 0, 99)`)),
      );
    },
    [['scale-jump', 5]],
  ],
  [
    'repeated and empty frames',
    () => {
      const box = picture(64, [[20, 20, 20, 20]]);
      return animation(64, [box, picture(64, [[20, 20, 20, 20]]), picture(64, []), picture(64, []), null]);
    },
    [
      ['duplicate-frame', 2],
      ['duplicate-frame', 4],
    ],
  ],
])('%s', (_, makeProject, expected) => {
  expect(found(makeProject())).toEqual(expected);
});

it('says where and how much', () => {
  const body: Box = [20, 20, 24, 24];
  const far: Box[] = [
    [4, 6, 2, 2],
    [57, 10, 1, 2],
  ];
  // Within 8 pixels of the body, and a long tail that touches it at a corner only.
  const near: Box[] = [
    [13, 30, 1, 1],
    [44, 44, 18, 2],
  ];
  const project = animation(64, [picture(64, [body, ...near, ...far]), picture(32, [[4, 4, 20, 20]]), picture(64, [])]);
  expect(runSpriteQa(project)).toMatchObject([
    { severity: 'error', message: 'Frame 2 bitmap is 32×32, project canvas is 64×64.', dismissed: false },
    {
      severity: 'warning',
      message: 'Frame 1 has 6 opaque pixel(s) far from the sprite body — likely residual background.',
    },
    { code: 'position-shift', message: 'Content jumps 22.5px between frames 1 and 2.' },
    {
      code: 'scale-jump',
      message: 'Content area changes ×0.17 between frames 1 and 2 — possible scale inconsistency.',
    },
  ]);
});

it('finds what is wrong with the demo', () => {
  const { project, bitmaps } = createDemoProject();
  showLoadedProject(project, bitmaps);
  const stray = runSpriteQa(project).filter(({ code }) => code === 'stray-pixels');
  expect(stray.map(({ message }) => message.slice(0, 31))).toEqual(['Frame 7 has 6 opaque pixel(s) f']);
  expect(found(project)).toContainEqual(['duplicate-frame', 8]);
});

it('measures how much bitmaps differ, where both have pixels', () => {
  const red = picture(10, [[0, 0, 1, 1]], '#ff0000');
  expect(frameDifference(red, picture(10, []))).toBeCloseTo((255 + 2 * 255) / 500);
  expect(
    frameDifference(
      red,
      picture(
        20,
        [
          [0, 0, 1, 1],
          [12, 0, 5, 5],
        ],
        '#ff0000',
      ),
    ),
  ).toBe(0);
});
