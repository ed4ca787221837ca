import type { AlphaFixSettings } from '../state/cleanupSettings';
import { hexToRgb } from './colors';
import { buildCurveLut, sampleCurveLut } from './curveLut';
import type { PixelBuffer } from './pixelBuffer';

/** Makes the semi-transparent fringe opaque or clear, and may recolour it. */
export function applyAlphaFix(pixels: PixelBuffer, settings: AlphaFixSettings): void {
  const { intensity, cut, solid, forceColor, colorSource, color, curve } = settings;
  if (intensity <= 0) return;
  const { data, width, height } = pixels;
  const low = Math.min(cut, solid);
  const high = Math.max(solid, low + 0.002);
  const outcomes = alphaOutcomes(low, high, intensity, buildCurveLut(curve));
  const before = forceColor && colorSource === 'neighbor' ? data.slice() : null;
  const [red, green, blue] = hexToRgb(color);
  for (let at = 0; at < data.length; at += 4) {
    const old = data[at + 3] ?? 0;
    if (old === 0) continue;
    const alpha = outcomes[old] ?? 0;
    data[at + 3] = alpha;
    if (!forceColor || old / 255 >= high || alpha === 0) continue;
    let wanted: readonly [number, number, number] = [red, green, blue];
    if (before) {
      const near = findSolidNeighbor(before, width, height, at >> 2, high * 255);
      if (near < 0) continue;
      wanted = [before[near] ?? 0, before[near + 1] ?? 0, before[near + 2] ?? 0];
    }
    for (let channel = 0; channel < 3; channel += 1) {
      const value = data[at + channel] ?? 0;
      data[at + channel] = value + ((wanted[channel] ?? 0) - value) * intensity;
    }
  }
}

/** What becomes of each of the 256 alphas. */
function alphaOutcomes(low: number, high: number, intensity: number, lut: Float32Array): Float64Array {
  return Float64Array.from({ length: 256 }, (_, alpha) => {
    const a = alpha / 255;
    let target = sampleCurveLut(lut, (a - low) / (high - low));
    if (a <= low) target = 0;
    else if (a >= high) target = 1;
    const outcome = (a + (target - a) * intensity) * 255;
    if (outcome <= 8) return 0;
    return outcome >= 247 ? 255 : outcome;
  });
}

/** The most solid pixel next to this one, else two away; −1 without one. */
function findSolidNeighbor(data: Uint8ClampedArray, width: number, height: number, at: number, least: number): number {
  const [x, y] = [at % width, Math.floor(at / width)];
  for (const ring of [1, 2]) {
    let [found, best] = [-1, least];
    for (let dy = -ring; dy <= ring; dy += 1) {
      if (y + dy < 0 || y + dy >= height) continue;
      // Only the ring itself: whole rows at its top and bottom, their two ends between.
      const step = Math.abs(dy) === ring ? 1 : 2 * ring;
      for (let dx = -ring; dx <= ring; dx += step) {
        if (x + dx < 0 || x + dx >= width) continue;
        const near = ((y + dy) * width + x + dx) * 4;
        const alpha = data[near + 3] ?? 0;
        if (alpha >= best) [found, best] = [near, alpha];
      }
    }
    if (found >= 0) return found;
  }
  return -1;
}
