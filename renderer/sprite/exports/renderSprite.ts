// Frames as they leave the editor: moved by their offsets, enlarged without smoothing, alone or packed into one sheet.
// Runs in the page and in a worker, which has copies of the bitmaps.
import {
  alphaBoundingBox,
  contextOf,
  createCanvas,
  type FrameCanvas,
  type FrameContext,
  isPossibleSize,
} from '../document/canvas';
import { FrameBitmapStore } from '../document/frameBitmapStore';
import type { ExportSettings, Rect, SpriteFrame, SpriteProject } from '../document/spriteProject';
import type { SheetPlacement } from './spriteMetadata';

export type FindBitmap = (frameId: string) => FrameCanvas | ImageBitmap | undefined;

/** With the top left of the frame at this point. */
function paintFrame(context: FrameContext, { id, offset }: SpriteFrame, scale: number, find: FindBitmap, x = 0, y = 0) {
  const bitmap = find(id);
  if (!bitmap) return;
  context.imageSmoothingEnabled = false;
  context.drawImage(bitmap, x + offset.x * scale, y + offset.y * scale, bitmap.width * scale, bitmap.height * scale);
}

export function renderExportFrame(
  frame: SpriteFrame,
  width: number,
  height: number,
  scale = 1,
  find: FindBitmap = FrameBitmapStore.get,
): FrameCanvas {
  const canvas = createPicture(width * scale, height * scale);
  paintFrame(contextOf(canvas), frame, scale, find);
  return canvas;
}

/** All frames in order, each in the same canvas: take what you need before you ask for the next. */
export function* renderInTurn({ frames, canvasWidth, canvasHeight }: SpriteProject, scale: number, find: FindBitmap) {
  const canvas = createPicture(canvasWidth * scale, canvasHeight * scale);
  const context = contextOf(canvas);
  for (const frame of frames) {
    context.clearRect(0, 0, canvas.width, canvas.height);
    paintFrame(context, frame, scale, find);
    yield { canvas, durationMs: frame.durationMs };
  }
}

interface SpriteSheet {
  canvas: FrameCanvas;
  placements: SheetPlacement[];
  columns: number;
  rows: number;
}

export function packSpriteSheet(
  project: SpriteProject,
  settings: ExportSettings,
  find: FindBitmap = FrameBitmapStore.get,
): SpriteSheet {
  const { scale, padding, trimTransparent } = settings;
  const whole = { x: 0, y: 0, w: project.canvasWidth, h: project.canvasHeight };
  const boxes = trimTransparent ? visibleBoxes(project, find) : project.frames.map(() => whole);
  // A frame without visible pixels takes one, at any scale.
  const sizes = boxes.map((box) => (box ? { w: box.w * scale, h: box.h * scale } : { w: 1, h: 1 }));
  const cellWidth = Math.max(...sizes.map(({ w }) => w));
  const cellHeight = Math.max(...sizes.map(({ h }) => h));
  const columns = columnsOf(project.frames.length, settings);
  const rows = Math.ceil(project.frames.length / columns);

  const canvas = createPicture(columns * cellWidth + (columns + 1) * padding, rows * cellHeight + (rows + 1) * padding);
  const context = contextOf(canvas);
  const placements = project.frames.map((frame, index): SheetPlacement => {
    const { w, h } = sizes[index] as Pick<Rect, 'w' | 'h'>;
    const { x: left, y: top } = boxes[index] ?? whole;
    const x = padding + (index % columns) * (cellWidth + padding);
    const y = padding + Math.floor(index / columns) * (cellHeight + padding);
    context.save();
    context.beginPath();
    context.rect(x, y, w, h);
    context.clip();
    paintFrame(context, frame, scale, find, x - left * scale, y - top * scale);
    context.restore();
    if (!trimTransparent) return { x, y, w, h };
    return {
      x,
      y,
      w,
      h,
      trim: { x: left * scale, y: top * scale, canvasW: whole.w * scale, canvasH: whole.h * scale },
    };
  });
  return { canvas, placements, columns, rows };
}

function visibleBoxes(project: SpriteProject, find: FindBitmap): (Rect | null)[] {
  return Array.from(renderInTurn(project, 1, find), ({ canvas }) => alphaBoundingBox(canvas));
}

function columnsOf(count: number, { sheetLayout, columns }: ExportSettings): number {
  if (sheetLayout === 'vertical') return 1;
  if (sheetLayout === 'horizontal') return count;
  return columns > 0 ? columns : Math.ceil(Math.sqrt(count));
}

function createPicture(width: number, height: number): FrameCanvas {
  if (!isPossibleSize(width, height)) {
    throw new Error(`A picture can't have ${width}×${height} pixels. Choose a smaller scale or another layout.`);
  }
  return createCanvas(width, height);
}
