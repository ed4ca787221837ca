import { asWords } from '../document/canvas';
import type { DeAliasSettings } from '../state/cleanupSettings';
import { buildCurveLut, sampleCurveLut } from './curveLut';
import type { PixelBuffer } from './pixelBuffer';
import { detectUpscaleGrid } from './upscaleGrid';

const MOST_RGBA_DISTANCE = 510;
const MOST_RGB_DISTANCE = 441.6729559300637;
/** Fainter pixels have no colour to speak of. */
const FAINTEST = 8;

/** Pulls the pixels of each block of upscaled art towards one colour. */
export function deAliasGrid(pixels: PixelBuffer, settings: DeAliasSettings): void {
  const { data, width, height } = pixels;
  const { intensity, gridScale, sampling, curve } = settings;
  if (intensity <= 0) return;
  const { scale, phaseX, phaseY } =
    gridScale > 0 ? { scale: gridScale, phaseX: 0, phaseY: 0 } : detectUpscaleGrid(pixels);
  if (scale < 2) return;
  const lut = buildCurveLut(curve);
  const represent = sampling === 'median' ? medianOf(scale * scale) : mostCommonOf();
  const block = new Int32Array(scale * scale);
  const color = new Float64Array(4);
  for (let top = phaseY > 0 ? phaseY - scale : 0; top < height; top += scale) {
    for (let left = phaseX > 0 ? phaseX - scale : 0; left < width; left += scale) {
      let count = 0;
      for (let y = Math.max(0, top); y < Math.min(height, top + scale); y += 1) {
        for (let x = Math.max(0, left); x < Math.min(width, left + scale); x += 1) {
          block[count] = (y * width + x) * 4;
          count += 1;
        }
      }
      represent(data, block.subarray(0, count), color);
      for (let index = 0; index < count; index += 1) {
        const at = block[index] ?? 0;
        let sum = 0;
        for (let channel = 0; channel < 4; channel += 1) {
          const difference = (data[at + channel] ?? 0) - (color[channel] ?? 0);
          sum += difference * difference;
        }
        if (sum === 0) continue;
        const share = intensity * sampleCurveLut(lut, Math.sqrt(sum) / MOST_RGBA_DISTANCE);
        if (share <= 0) continue;
        for (let channel = 0; channel < 4; channel += 1) {
          const value = data[at + channel] ?? 0;
          data[at + channel] = value - (value - (color[channel] ?? 0)) * share;
        }
      }
    }
  }
}

type Represent = (data: Uint8ClampedArray, block: Int32Array, color: Float64Array) => void;

function medianOf(largestBlock: number): Represent {
  const values = new Uint8Array(largestBlock);
  return (data, block, color) => {
    const used = values.subarray(0, block.length);
    for (let channel = 0; channel < 4; channel += 1) {
      for (let index = 0; index < block.length; index += 1) used[index] = data[(block[index] ?? 0) + channel] ?? 0;
      used.sort();
      color[channel] = used[block.length >> 1] ?? 0;
    }
  };
}

/** The mean of the pixels whose colour is nearly the most common one. */
function mostCommonOf(): Represent {
  const keyAt = (data: Uint8ClampedArray, at: number) =>
    ((data[at] ?? 0) >> 3) |
    (((data[at + 1] ?? 0) >> 3) << 5) |
    (((data[at + 2] ?? 0) >> 3) << 10) |
    (((data[at + 3] ?? 0) >> 3) << 15);
  const counts = new Map<number, number>();
  return (data, block, color) => {
    counts.clear();
    for (const at of block) {
      const key = keyAt(data, at);
      counts.set(key, (counts.get(key) ?? 0) + 1);
    }
    let [best, most] = [0, 0];
    for (const [key, count] of counts) if (count > most) [best, most] = [key, count];
    color.fill(0);
    for (const at of block) {
      if (keyAt(data, at) !== best) continue;
      for (let channel = 0; channel < 4; channel += 1)
        color[channel] = (color[channel] ?? 0) + (data[at + channel] ?? 0);
    }
    for (let channel = 0; channel < 4; channel += 1) color[channel] = Math.floor((color[channel] ?? 0) / most + 0.5);
  };
}

/** Snaps each pixel on an edge to the side that it already leans to. */
export function deAliasNeighbor(pixels: PixelBuffer, { intensity, edgeContrast, curve }: DeAliasSettings): void {
  if (intensity <= 0) return;
  const lut = buildCurveLut(curve);
  const leastEdge = Math.max(1, edgeContrast) ** 2;
  for (let pass = 0; pass < 2; pass += 1) snapEdges(pixels, intensity, leastEdge, lut);
}

function snapEdges(pixels: PixelBuffer, intensity: number, leastEdge: number, lut: Float32Array): void {
  const { data, width, height } = pixels;
  const source = data.slice();
  const words = asWords({ data: source });
  const around = new Int32Array(8);
  for (let y = 0, at = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1, at += 1) {
      if ((source[at * 4 + 3] ?? 0) < FAINTEST) continue;
      const [first, last] = [x > 0 ? -1 : 0, x < width - 1 ? 1 : 0];
      let count = 0;
      let flat = true;
      for (let row = y > 0 ? at - width : at, end = y < height - 1 ? at + width : at; row <= end; row += width) {
        for (let near = row + first; near <= row + last; near += 1) {
          if (near === at) continue;
          if (words[near] !== words[at]) flat = false;
          if ((source[near * 4 + 3] ?? 0) >= FAINTEST) {
            around[count] = near * 4;
            count += 1;
          }
        }
      }
      // A short cut: most pixels lie in a flat area, which stays as it is.
      if (flat || count < 2) continue;
      let [widest, one, other] = [-1, 0, 0];
      for (let i = 0; i < count - 1; i += 1) {
        const a = around[i] ?? 0;
        for (let j = i + 1; j < count; j += 1) {
          const b = around[j] ?? 0;
          const distance = rgbDistance(source, a, b);
          if (distance > widest) {
            widest = distance;
            one = a;
            other = b;
          }
        }
      }
      if (widest < leastEdge) continue;
      const own = at * 4;
      const [toOne, toOther] = [rgbDistance(source, own, one), rgbDistance(source, own, other)];
      const target = toOther < toOne ? other : one;
      const share = intensity * sampleCurveLut(lut, Math.sqrt(Math.min(toOne, toOther)) / MOST_RGB_DISTANCE);
      if (share <= 0) continue;
      for (let channel = 0; channel < 3; channel += 1) {
        const value = source[own + channel] ?? 0;
        data[own + channel] = value + ((source[target + channel] ?? 0) - value) * share;
      }
    }
  }
}

function rgbDistance(data: Uint8ClampedArray, a: number, b: number): number {
  const r = (data[a] ?? 0) - (data[b] ?? 0);
  const g = (data[a + 1] ?? 0) - (data[b + 1] ?? 0);
  const blue = (data[a + 2] ?? 0) - (data[b + 2] ?? 0);
  return r * r + g * g + blue * blue;
}
