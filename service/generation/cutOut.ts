// Frees the subject of a picture from a plain background.
import sharp from 'sharp';
import type { Bitmap } from '../drawing/png';

/** How far a colour may be from its neighbour's, and from the border's, to belong to the background. */
const STEP = 14;
const DISTANCE = 90;
const OPAQUE = 200;

/** The subject with nothing around it; null when all of the picture is background. */
export async function cutOut(picture: Uint8Array, longestSide = 512): Promise<Bitmap | null> {
  const { data, info } = await sharp(picture)
    .resize(longestSide, longestSide, { fit: 'inside', withoutEnlargement: true })
    .toColourspace('srgb')
    .ensureAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true });
  const bitmap = { width: info.width, height: info.height, pixels: new Uint8Array(data) };
  const corners = [0, info.width - 1, info.width * (info.height - 1), info.width * info.height - 1];
  if (corners.every((corner) => bitmap.pixels[corner * 4 + 3]! > OPAQUE)) clearBackground(bitmap);
  return trimmed(bitmap);
}

/** A flood fill from the borders over everything that changes slowly. */
function clearBackground({ width, height, pixels }: Bitmap): void {
  const difference = (one: number, other: number) =>
    Math.abs(pixels[one * 4]! - pixels[other * 4]!) +
    Math.abs(pixels[one * 4 + 1]! - pixels[other * 4 + 1]!) +
    Math.abs(pixels[one * 4 + 2]! - pixels[other * 4 + 2]!);
  /** Where the fill began, for every pixel that it has reached. */
  const origin = new Int32Array(width * height).fill(-1);
  const queue: number[] = [];
  const reach = (pixel: number, from: number) => {
    if (origin[pixel] !== -1) return;
    origin[pixel] = from;
    queue.push(pixel);
  };
  for (let x = 0; x < width; x++) for (const y of [0, height - 1]) reach(y * width + x, y * width + x);
  for (let y = 0; y < height; y++) for (const x of [0, width - 1]) reach(y * width + x, y * width + x);
  for (let next = 0; next < queue.length; next++) {
    const pixel = queue[next]!;
    const x = pixel % width;
    const neighbours = [
      x > 0 ? pixel - 1 : -1,
      x < width - 1 ? pixel + 1 : -1,
      pixel - width,
      pixel + width < width * height ? pixel + width : -1,
    ];
    for (const neighbour of neighbours) {
      if (neighbour < 0 || difference(pixel, neighbour) > STEP) continue;
      if (difference(origin[pixel]!, neighbour) <= DISTANCE) reach(neighbour, origin[pixel]!);
    }
  }
  for (const pixel of queue) pixels[pixel * 4 + 3] = 0;
}

function trimmed({ width, height, pixels }: Bitmap): Bitmap | null {
  let [left, top, right, bottom] = [width, height, -1, -1];
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      if (pixels[(y * width + x) * 4 + 3]! < OPAQUE) continue;
      [left, right] = [Math.min(left, x), Math.max(right, x)];
      [top, bottom] = [Math.min(top, y), Math.max(bottom, y)];
    }
  }
  if (right < left) return null;
  const size = { width: right - left + 1, height: bottom - top + 1 };
  const cut = new Uint8Array(size.width * size.height * 4);
  for (let y = 0; y < size.height; y++) {
    const start = ((top + y) * width + left) * 4;
    cut.set(pixels.subarray(start, start + size.width * 4), y * size.width * 4);
  }
  return { ...size, pixels: cut };
}
