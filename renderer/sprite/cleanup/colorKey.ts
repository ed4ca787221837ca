/*
 * Fades pixels out by how close their colour is to a chosen one. Differences in hue, saturation
 * and value are each measured against their own range, and a curve turns the resulting closeness
 * into the share of alpha that is taken away. A pass over the whole picture and a fill from a seed
 * use the same two functions, so they differ in which pixels they reach and not in how much they
 * remove. The colour bytes stay as they are.
 */
import { asWords } from '../document/canvas';
import type { ColorKeySettings } from '../state/cleanupSettings';
import { hexToRgb, hueDistance, rgbToHsv } from './colors';
import { buildCurveLut, sampleCurveLut } from './curveLut';
import type { PixelBuffer } from './pixelBuffer';

/** A colour without saturation has no hue. */
const GREY = 0.1;
/** The distance of a transparent pixel: outside every range. */
const FAR = 2;

/** Makes a range of colours transparent: everywhere, or where it is connected to the seed. */
export function applyColorKey(pixels: PixelBuffer, settings: ColorKeySettings): void {
  if (settings.intensity <= 0) return;
  const { data } = pixels;
  const { intensity, contiguous, seed } = settings;
  const lut = buildCurveLut(settings.curve);
  const distance = distanceFrom(pixels, settings);
  const key = (at: number, far: number) => {
    // The key colour itself reads the curve at 1, the rim of the range close to 0. With intensity
    // 0.5 and a curve value of 0.8, 0.4 is removed and an alpha of 255 becomes 153.
    const removed = intensity * sampleCurveLut(lut, 1 - far);
    if (removed > 0) data[at * 4 + 3] = (data[at * 4 + 3] ?? 0) * (1 - removed);
  };
  if (contiguous) {
    if (seed) flood(pixels, seed, distance, key);
    return;
  }
  for (let at = 0, end = data.length >> 2; at < end; at += 1) {
    const far = distance(at);
    if (far < 1) key(at, far);
  }
}

/** How far a pixel's colour is from the key: below 1 it lies in the range. */
function distanceFrom(pixels: PixelBuffer, settings: ColorKeySettings): (at: number) => number {
  const { data } = pixels;
  const words = asWords(pixels);
  const wanted = rgbToHsv(...hexToRgb(settings.color));
  // The lower limits prevent a division by zero when a range is set to 0.
  const hueRange = Math.max(0.5, settings.hueRange);
  const satRange = Math.max(0.002, settings.satRange);
  const valRange = Math.max(0.002, settings.valRange);
  // Cached: neighbours mostly have the same colour.
  let [lastWord, last] = [-1, FAR];
  return (at) => {
    const word = words[at] ?? 0;
    if (word === lastWord) return last;
    lastWord = word;
    const first = at * 4;
    if (data[first + 3] === 0) {
      last = FAR;
      return last;
    }
    const { h, s, v } = rgbToHsv(data[first] ?? 0, data[first + 1] ?? 0, data[first + 2] ?? 0);
    const hue = s < GREY || wanted.s < GREY ? 0 : hueDistance(h, wanted.h) / hueRange;
    // The worst of the three decides: a hue at 0.5 of its range doesn't help a value at 1.5.
    last = Math.max(hue, Math.abs(s - wanted.s) / satRange, Math.abs(v - wanted.v) / valRange);
    return last;
  };
}

function flood(
  { width, height }: PixelBuffer,
  seed: { x: number; y: number },
  distance: (at: number) => number,
  key: (at: number, far: number) => void,
): void {
  if (seed.x < 0 || seed.y < 0 || seed.x >= width || seed.y >= height) return;
  const start = seed.y * width + seed.x;
  if (distance(start) >= 1) return;
  const seen = new Uint8Array(width * height);
  // Room for every pixel is enough, as seen lets each one in once at most.
  const stack = new Int32Array(width * height);
  let size = 0;
  const visit = (at: number) => {
    if (seen[at]) return;
    seen[at] = 1;
    if (distance(at) < 1) {
      stack[size] = at;
      size += 1;
    }
  };
  visit(start);
  while (size > 0) {
    size -= 1;
    const at = stack[size] ?? 0;
    const x = at % width;
    // Measured before key lowers the alpha: a pixel that is already transparent would count as
    // FAR.
    const far = distance(at);
    if (x > 0) visit(at - 1);
    if (x < width - 1) visit(at + 1);
    if (at >= width) visit(at - width);
    if (at < width * (height - 1)) visit(at + width);
    key(at, far);
  }
}
