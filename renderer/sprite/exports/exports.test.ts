// @vitest-environment node
import '../testing/canvasInNode';
import { unzipSync } from 'fflate';
import { beforeEach, describe, expect, it } from 'vitest';
import { alphaBoundingBox, contextOf, createCanvas, cropCanvas, readPixels } from '../document/canvas';
import { FrameBitmapStore } from '../document/frameBitmapStore';
import { createSpriteFrame, type ExportSettings, type SpriteProject } from '../document/spriteProject';
import { resetSpriteEditor, SpriteEditorStore } from '../state/spriteEditorStore';
import { packSpriteSheet, renderExportFrame } from './renderSprite';
import { spriteFiles } from './spriteFiles';
import { buildSpriteMetadata } from './spriteMetadata';

beforeEach(resetSpriteEditor);

/** Each frame has a box of another size; the last one is empty. */
function animation(count: number, size: number, settings: Partial<ExportSettings> = {}): SpriteProject {
  SpriteEditorStore.getState().newBlankProject(size, size);
  const { project } = SpriteEditorStore.getState();
  if (!project) throw new Error('There is no project.');
  const frames = Array.from({ length: count }, (_, index) => {
    const frame = { ...createSpriteFrame(90), offset: { x: index === 0 ? -3 : 0, y: index } };
    const canvas = createCanvas(size, size);
    contextOf(canvas).fillStyle = `rgb(${index * 50}, 99, 0)`;
    if (index < count - 1) contextOf(canvas).fillRect(2, 3, 5 + index, 4);
    FrameBitmapStore.set(frame.id, canvas);
    return frame;
  });
  return { ...project, name: 'walk', frames, exportSettings: { ...project.exportSettings, ...settings } };
}

describe('sheets', () => {
  it.each<[string, number, number, Partial<ExportSettings>, object, number[]]>([
    ['nearly square', 5, 64, {}, { columns: 3, rows: 2, width: 200, height: 134 }, [68, 68]],
    [
      'one row',
      3,
      32,
      { sheetLayout: 'horizontal', padding: 0 },
      { columns: 3, rows: 1, width: 96, height: 32 },
      [64, 0],
    ],
    ['one column', 3, 8, { sheetLayout: 'vertical' }, { columns: 1, rows: 3, width: 12, height: 32 }, [2, 22]],
    ['emptier than it is wide', 4, 8, { columns: 10 }, { columns: 10, rows: 1, width: 102, height: 12 }, [32, 2]],
  ])('lay frames out %s', (_, count, size, settings, expected, last) => {
    const project = animation(count, size, settings);
    const { canvas, placements, columns, rows } = packSpriteSheet(project, project.exportSettings);
    expect({ columns, rows, width: canvas.width, height: canvas.height }).toEqual(expected);
    expect(placements.at(-1)).toEqual({ x: last[0], y: last[1], w: size, h: size });
  });

  it.each([1, 4] as const)('hold what each frame shows at scale %i, cut to what is visible', (scale) => {
    const project = animation(4, 16, { scale, trimTransparent: true });
    const { canvas, placements } = packSpriteSheet(project, project.exportSettings);
    const rebuilt = createCanvas(canvas.width, canvas.height);
    for (const [index, frame] of project.frames.entries()) {
      const whole = renderExportFrame(frame, 16, 16, scale);
      const box = alphaBoundingBox(whole) ?? { x: 0, y: 0, w: 1, h: 1 };
      const { x, y, ...placed } = placements[index] ?? { x: 0, y: 0 };
      const trim = { x: box.x, y: box.y, canvasW: 16 * scale, canvasH: 16 * scale };
      expect(placed).toEqual({ w: box.w, h: box.h, trim });
      contextOf(rebuilt).drawImage(cropCanvas(whole, box), x, y);
    }
    expect(readPixels(canvas).data).toEqual(readPixels(rebuilt).data);
    expect(alphaBoundingBox(canvas)).not.toBeNull();
  });

  it('that no picture can hold are refused', () => {
    const project = animation(300, 64, { sheetLayout: 'horizontal', scale: 4 });
    expect(() => packSpriteSheet(project, project.exportSettings)).toThrow('77402×260 pixels');
  });
});

it('describes frames for any engine', () => {
  const project = animation(2, 16);
  const [first, second] = project.frames;
  if (!first || !second) throw new Error('There are no frames.');
  const shape = { kind: 'rect' as const, x: 1, y: 2, w: 3, h: 4 };
  const hitbox = { id: 'hb', label: 'body', type: 'hurtbox' as const, shape, enabled: true };
  const rich = {
    ...first,
    notes: 'Softer',
    sockets: [{ id: 'sock', name: 'hand', position: { x: 5, y: 6 } }],
    hitboxes: [hitbox, { ...hitbox, enabled: false }],
    events: [
      { id: 'evt', name: 'step' },
      { id: 'evt2', name: 'sound', payload: ['grass'] },
    ],
  };
  const { exportedAt, ...metadata } = buildSpriteMetadata({ ...project, frames: [rich, second] }, [
    { x: 2, y: 2, w: 16, h: 16 },
    { x: 20, y: 2, w: 16, h: 16 },
  ]);
  expect(exportedAt).toMatch(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/);
  // The order of the keys counts too.
  expect(JSON.stringify(metadata)).toBe(
    JSON.stringify({
      format: 'quorvel-sprite-meta',
      version: 1,
      generator: 'QUORVEL Sprite Editor 0.1',
      sprite: {
        name: 'walk',
        canvas: { width: 16, height: 16 },
        mode: 'pixel',
        frameCount: 2,
        totalDurationMs: 180,
      },
      exportSettings: project.exportSettings,
      frames: [
        {
          index: 0,
          durationMs: 90,
          offset: { x: -3, y: 0 },
          pivot: { x: 0.5, y: 1, space: 'normalized' },
          sockets: [{ name: 'hand', x: 5, y: 6 }],
          hitboxes: [{ label: 'body', type: 'hurtbox', shape }],
          events: [
            { name: 'step', payload: {} },
            { name: 'sound', payload: ['grass'] },
          ],
          notes: 'Softer',
          sheetRect: { x: 2, y: 2, w: 16, h: 16 },
        },
        {
          index: 1,
          durationMs: 90,
          offset: { x: 0, y: 1 },
          pivot: { x: 0.5, y: 1, space: 'normalized' },
          sockets: [],
          hitboxes: [],
          events: [],
          sheetRect: { x: 20, y: 2, w: 16, h: 16 },
        },
      ],
    }),
  );
});

it.each([
  ['sequence', '_sequence.zip', ['_000.png', '_001.png', '.meta.json']],
  ['package', '_package.zip', ['.png', '_sheet.png', '_sheet.json']],
] as const)('packs a %s that unpacks where it lies', async (kind, ending, entries) => {
  const begins = { '../../walk': '.._.._walk', ' ': 'Untitled sprite' };
  for (const [name, begin] of Object.entries(begins)) {
    const [file, ...more] = await spriteFiles[kind]({ ...animation(2, 8), name }, FrameBitmapStore.get);
    expect([file?.ending, more]).toEqual([ending, []]);
    const names = Object.keys(unzipSync(new Uint8Array((await file?.content.arrayBuffer()) ?? [])));
    expect(names).toEqual(entries.map((entry) => begin + entry));
  }
});
