// Frames as PNG files, in archives and drafts.
import { canvasToPng } from '../codec/encodeApng';
import { pasteFloating } from '../commands/floatingSelection';
import { cloneCanvas, contextOf, createCanvas, type FrameCanvas, paintCanvas } from '../document/canvas';
import { FrameBitmapStore } from '../document/frameBitmapStore';
import type { SpriteProject } from '../document/spriteProject';
import { SpriteEditorStore } from '../state/spriteEditorStore';

const canvasToPngBlob = (canvas: FrameCanvas) => canvasToPng(canvas, 'encode failed');

/** The image at the top left of a canvas of this size. */
async function decodePngToCanvas(png: Blob, width: number, height: number): Promise<FrameCanvas> {
  const image = await createImageBitmap(png);
  const canvas = paintCanvas(width, height, (context) => context.drawImage(image, 0, 0));
  image.close();
  return canvas;
}

/**
 * The open animation's bitmaps by frame id, as they are at this moment: encoding takes a while. A floating selection is
 * pasted where it would land.
 */
export async function encodeBitmaps({ frames }: SpriteProject): Promise<Map<string, Blob>> {
  const { floating } = SpriteEditorStore.getState().selection;
  const encode = async (id: string, bitmap: FrameCanvas): Promise<[string, Blob]> => {
    if (floating?.frameId !== id) return [id, await canvasToPngBlob(bitmap)];
    const copy = cloneCanvas(bitmap);
    pasteFloating(contextOf(copy), floating);
    return [id, await canvasToPngBlob(copy)];
  };
  const encoding = frames.flatMap(({ id }) => {
    const bitmap = FrameBitmapStore.get(id);
    return bitmap ? [encode(id, bitmap)] : [];
  });
  return new Map(await Promise.all(encoding));
}

/** A frame without a picture is empty. */
export async function decodeBitmaps(
  { frames, canvasWidth, canvasHeight }: SpriteProject,
  pictures: ReadonlyMap<string, Blob>,
): Promise<Map<string, FrameCanvas>> {
  const bitmaps = new Map<string, FrameCanvas>();
  for (const { id } of frames) {
    const picture = pictures.get(id);
    const size = [canvasWidth, canvasHeight] as const;
    bitmaps.set(id, picture ? await decodePngToCanvas(picture, ...size) : createCanvas(...size));
  }
  return bitmaps;
}
