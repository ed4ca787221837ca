// @vitest-environment node
import '../testing/canvasInNode';
import { beforeEach, expect, it } from 'vitest';
import { alphaBoundingBox, contextOf, readPixels } from '../document/canvas';
import { FrameBitmapStore } from '../document/frameBitmapStore';
import { curvePresets, defaultDeAliasCurve } from '../document/responseCurve';
import { defaultCleanupSettings } from '../state/cleanupSettings';
import { resetSpriteEditor, SpriteEditorStore } from '../state/spriteEditorStore';
import { UndoHistory } from '../state/undoHistory';
import { applyAlphaFix } from './alphaFix';
import { applyCleanupToFrames } from './applyCleanup';
import { cleanPixels } from './cleanPixels';
import { pickColorKey, refreshCleanupPreview } from './cleanupPreview';
import { applyColorKey } from './colorKey';
import { hueDistance, rgbToHsv } from './colors';
import { buildCurveLut, normalizeCurve } from './curveLut';
import { deAliasGrid, deAliasNeighbor } from './deAlias';
import type { PixelBuffer } from './pixelBuffer';
import { detectUpscaleGrid } from './upscaleGrid';

type Color = readonly [number, number, number, number];

/**
 * Fills the buffer row by row, so in a picture 4 wide, pixel 6 asks for the colour at x 2, y 1.
 */
function picture(width: number, height: number, colorAt: (x: number, y: number) => Color): PixelBuffer {
  const data = new Uint8ClampedArray(width * height * 4);
  for (let at = 0; at < width * height; at += 1) data.set(colorAt(at % width, Math.floor(at / width)), at * 4);
  return { data, width, height };
}

const at = ({ data, width }: PixelBuffer, x: number, y: number) => [
  ...data.subarray((y * width + x) * 4, (y * width + x) * 4 + 4),
];

const RED: Color = [200, 30, 30, 255];
const BLUE: Color = [30, 30, 200, 255];
const CLEAR: Color = [0, 0, 0, 0];
const { deAlias, colorKey, alphaFix } = defaultCleanupSettings();

it('shapes curves between their points without leaving them', () => {
  // A single point becomes a flat line at its height, from 0 to 1.
  expect(normalizeCurve([{ x: 0.5, y: 0.3 }]).map(({ x, y }) => [x, y])).toEqual([
    [0, 0.3],
    [0.5, 0.3],
    [1, 0.3],
  ]);
  // Only 0.002 apart, less than the smallest gap that normalizeCurve keeps, so the second point is
  // dropped and 0 and 1 are added as ends.
  const close = [0.3, 0.302].map((x) => ({ x, y: x }));
  expect(normalizeCurve(close).map(({ x }) => x)).toEqual([0, 0.3, 1]);
  const [linear, hard, , full] = curvePresets.map(({ points }) => buildCurveLut(points));
  // Entry 51 stands for 51 / 255 = 0.2, and the linear curve gives back what goes in.
  expect(linear?.[51]).toBeCloseTo(0.2, 6);
  expect(hard?.[128]).toBeCloseTo(0.53, 1);
  expect(full?.every((value) => value === 1)).toBe(true);
  const start = buildCurveLut(defaultDeAliasCurve());
  expect([start[0], start[140], start[255]].map((value) => value?.toFixed(2))).toEqual(['1.00', '1.00', '0.40']);
});

it('tells colours apart as people do', () => {
  expect(rgbToHsv(0, 0, 255)).toEqual({ h: 240, s: 1, v: 1 });
  expect(rgbToHsv(255, 0, 255).h).toBe(300);
  // Grey has no range between its channels, so the hue is set to 0 instead of being divided by
  // zero.
  expect(rgbToHsv(80, 80, 80)).toEqual({ h: 0, s: 0, v: 80 / 255 });
  // 350 and 10 are 340 apart one way and 20 the other; the order of the two must not matter.
  expect([hueDistance(350, 10), hueDistance(10, 350), hueDistance(0, 180)]).toEqual([20, 20, 180]);
});

it('finds the blocks of an enlarged picture, also where the first ones are cut', () => {
  // The shift by 2 cuts the first column of blocks to two pixels, hence phaseX 2 below. Going one
  // block right moves the value by 2 steps of 5, one block down by 3, so blocks side by side never
  // share a colour.
  const shades = (x: number, y: number): Color => {
    const value = ((Math.floor((x + 2) / 4) * 7 + Math.floor(y / 4) * 13) % 5) * 50;
    return [value, 255 - value, (value * 3) % 256, 255];
  };
  expect(detectUpscaleGrid(picture(64, 64, shades))).toEqual({ scale: 4, phaseX: 2, phaseY: 0 });
  // Too narrow a picture, and below one of a single colour, must give scale 1 and not a guessed
  // grid.
  expect(detectUpscaleGrid(picture(7, 100, shades)).scale).toBe(1);
  expect(detectUpscaleGrid(picture(64, 64, () => RED)).scale).toBe(1);
});

it('snaps blocks to their common colour', () => {
  // Nine reds and seven blues.
  const block = picture(4, 4, (x, y) => (y * 4 + x < 9 ? RED : BLUE));
  // The lone point makes a curve that is 1 from end to end, so the strength doesn't depend on
  // where the curve is read.
  const settings = { ...deAlias, mode: 'grid' as const, gridScale: 4, curve: [{ x: 0, y: 1 }] };
  deAliasGrid(block, settings);
  // This corner was blue before: the majority of its block, nine of sixteen, wins.
  expect(at(block, 3, 3)).toEqual([...RED]);
  // With blocks of one pixel there is nothing to share a colour with, so blue stays blue.
  const untouched = picture(4, 4, (x) => (x < 2 ? RED : BLUE));
  deAliasGrid(untouched, { ...settings, gridScale: 1 });
  expect(at(untouched, 3, 3)).toEqual([...BLUE]);
});

it('gives a blurred edge back to its nearer side and leaves soft shading alone', () => {
  // The middle column is a blend: 50 away from red in two channels, but 120 away from blue in the
  // same two. It has to become red.
  const edge = picture(5, 5, (x) => {
    if (x === 2) return [150, 30, 80, 255];
    return x < 2 ? RED : BLUE;
  });
  deAliasNeighbor(edge, { ...deAlias, curve: [{ x: 0, y: 1 }] });
  expect([0, 1, 2, 3].map((x) => at(edge, x, 2))).toEqual([[...RED], [...RED], [...RED], [...BLUE]]);
  // Red rises by just 5 from column to column, which must not be taken for a blurred edge.
  const shading = picture(5, 5, (x) => [100 + x * 5, 100, 100, 255]);
  const before = shading.data.slice();
  deAliasNeighbor(shading, deAlias);
  expect(shading.data).toEqual(before);
});

it('removes a background, or only the part of it that is connected', () => {
  // A blue ring, one pixel thick, from 2 to 6 in both directions, with green inside and outside
  // it.
  const ring = (x: number, y: number): Color => {
    const far = Math.max(Math.abs(x - 4), Math.abs(y - 4));
    return far === 2 ? BLUE : [0, 255, 0, 255];
  };
  const settings = { ...colorKey, curve: [{ x: 0, y: 1 }] };
  const everywhere = picture(9, 9, ring);
  applyColorKey(everywhere, settings);
  expect([at(everywhere, 0, 0)[3], at(everywhere, 4, 4)[3], at(everywhere, 2, 4)[3]]).toEqual([0, 0, 255]);
  const outside = picture(9, 9, ring);
  applyColorKey(outside, { ...settings, contiguous: true });
  // Connected to what? Without a seed the contiguous mode changes nothing.
  expect(at(outside, 0, 0)[3]).toBe(255);
  applyColorKey(outside, { ...settings, contiguous: true, seed: { x: 0, y: 0 } });
  // The far corner is reached around the ring, while the green in the middle is shut in by it and
  // stays.
  expect([at(outside, 8, 8)[3], at(outside, 4, 4)[3]]).toEqual([0, 255]);
});

it('makes a fringe solid or nothing, in the colour of the solid pixel beside it', () => {
  const alphas = [60, 200, 255, 128];
  const row = picture(4, 1, (x) => [10, 10, 10, alphas[x] ?? 0]);
  applyAlphaFix(row, alphaFix);
  // The fourth pixel, with alpha 128, is left out of the check.
  expect([0, 1, 2].map((x) => at(row, x, 0)[3])).toEqual([0, 255, 255]);
  // The middle pixel has alpha 150 / 255 = 0.59, below the solid limit of 0.7, so it should take
  // its colour from the red one. Only the colour is compared here, not the alpha.
  const fringe = picture(3, 1, (x) => [RED, [90, 90, 90, 150] as const, CLEAR][x] ?? CLEAR);
  applyAlphaFix(fringe, { ...alphaFix, forceColor: true, solid: 0.7 });
  expect(at(fringe, 1, 0).slice(0, 3)).toEqual(RED.slice(0, 3));
});

it('changes only what lies in the marquee', () => {
  const green = picture(6, 6, () => [0, 255, 0, 255]);
  const settings = { ...defaultCleanupSettings(), colorKey: { ...colorKey, enabled: true } };
  cleanPixels(green, settings, { x: 2, y: 1, w: 3, h: 2 });
  // Every fourth byte is an alpha. The marquee covers 3 * 2 = 6 pixels, and x 5 is the first
  // column to the right of it.
  const cleared = [...green.data].filter((value, index) => index % 4 === 3 && value === 0).length;
  expect([cleared, at(green, 2, 1)[3], at(green, 5, 1)[3]]).toEqual([6, 0, 255]);
});

// Registered while the file is loaded, so it also runs before the tests that stand above it.
beforeEach(resetSpriteEditor);

it('cleans a batch of frames as one step, with the colour that was picked', async () => {
  const editor = () => SpriteEditorStore.getState();
  editor().newBlankProject(8, 8);
  editor().duplicateFrames([0]);
  editor().duplicateFrames([0]);
  const ids = editor().project?.frames.map(({ id }) => id) ?? [];
  // Looked up anew at each call, so that the checks see what the store holds at that moment and
  // not a canvas kept from earlier.
  const bitmaps = () => ids.map((id) => FrameBitmapStore.ensure(id, 8, 8));
  for (const bitmap of bitmaps()) {
    const context = contextOf(bitmap);
    context.fillStyle = '#00ff00';
    context.fillRect(0, 0, 8, 8);
    context.fillStyle = '#c81e1e';
    context.fillRect(3, 3, 2, 2);
  }
  await applyCleanupToFrames();
  expect(editor().statusMessage).toMatch(/^Enable a cleanup stage first/);

  const [first] = bitmaps();
  if (!first) throw new Error('There is no frame.');
  // The frame is 8 wide, so x 9 lies outside: only the message changes, and no colour is keyed.
  pickColorKey(first, 9, 0);
  expect(editor().statusMessage).toBe('Pick inside the frame.');
  // Fractions are rounded down to the pixel they fall in, here 0, 0.
  pickColorKey(first, 0.7, 0.2);
  expect(editor().cleanup.colorKey).toMatchObject({ color: '#00ff00', seed: { x: 0, y: 0 }, enabled: true });

  editor().setCleanup({ scope: 'all' });
  await applyCleanupToFrames();
  const figure = { x: 3, y: 3, w: 2, h: 2 };
  expect(bitmaps().map((bitmap) => alphaBoundingBox(bitmap))).toEqual([figure, figure, figure]);
  // One undo has to bring back all three frames, and its label counts them.
  expect(UndoHistory.undo()).toBe('Cleanup 3 frame(s)');
  // Byte 3 is the alpha of the top left pixel, which is green background again.
  expect(bitmaps().map((bitmap) => readPixels(bitmap).data[3])).toEqual([255, 255, 255]);
  UndoHistory.redo();
  expect(bitmaps().map((bitmap) => alphaBoundingBox(bitmap))).toEqual([figure, figure, figure]);

  // Where nothing is left to clean, nobody is told to take it back: that would undo the step before.
  await applyCleanupToFrames();
  expect(editor().statusMessage).toBe('No frames to clean up.');

  // In a selected area the frames are cleaned where people see it.
  UndoHistory.undo();
  // Frame 1 now sits two pixels further left than the others. The marquee over columns 0 and 1 of
  // the current frame therefore covers its own columns 2 and 3.
  editor().setFrameOffset([1], -2, 0);
  editor().setCurrentIndex(0);
  editor().setSelection({ rect: { x: 0, y: 0, w: 2, h: 8 } });
  await applyCleanupToFrames();
  // Lists which of the columns 0 and 2 are transparent in the top row: 0 in the unmoved frames, 2
  // in the moved one.
  const cleared = bitmaps().map((bitmap) => [0, 2].filter((x) => readPixels(bitmap).data[x * 4 + 3] === 0));
  expect(cleared).toEqual([[0], [2], [0]]);
});

it('shows what is painted, not the preview of before', () => {
  const editor = () => SpriteEditorStore.getState();
  editor().newBlankProject(8, 8);
  const id = editor().project?.frames[0]?.id ?? '';
  editor().setAlphaFix({ enabled: true });
  // Needs a stage that is on, or it would clear the preview. So small a frame is done at once,
  // without a worker to wait for.
  refreshCleanupPreview();
  expect(editor().cleanupPreview?.frameId).toBe(id);
  // Painting on some other frame must leave the preview alone; only a change to its own frame
  // makes it out of date.
  editor().touchBitmap('another');
  expect(editor().cleanupPreview).not.toBeNull();
  editor().touchBitmap(id);
  expect(editor().cleanupPreview).toBeNull();
});
