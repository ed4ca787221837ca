import { asWords, type FrameCanvas, readPixels } from '../document/canvas';

/** How much two bitmaps differ where both have pixels, from 0 to 255. Alpha counts twice. */
export const frameDifference = (one: FrameCanvas, other: FrameCanvas) =>
  pixelDifference(readPixels(one), readPixels(other));

export function pixelDifference(one: ImageData, other: ImageData): number {
  const width = Math.min(one.width, other.width);
  const height = Math.min(one.height, other.height);
  const [words, otherWords] = [asWords(one), asWords(other)];
  let sum = 0;
  for (let y = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1) {
      const [at, otherAt] = [y * one.width + x, y * other.width + x];
      if (words[at] === otherWords[otherAt]) continue;
      for (let channel = 0; channel < 4; channel += 1) {
        const gap = Math.abs((one.data[at * 4 + channel] ?? 0) - (other.data[otherAt * 4 + channel] ?? 0));
        sum += channel === 3 ? 2 * gap : gap;
      }
    }
  }
  return sum / (width * height * 5);
}
