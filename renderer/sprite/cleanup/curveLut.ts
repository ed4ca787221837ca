/*
 * Turns the points of a response curve into a table of 256 values, which is then read with
 * interpolation between neighbouring entries. The points are first put in order and stretched over
 * 0 to 1; each then gets a tangent, and a cubic piece between every two points fills the table.
 * The later steps rely on that first one, as they divide by the gap between points and need at
 * least two of them.
 */
import { presetCurve, type ResponseCurve } from '../document/responseCurve';
import { clamp01, type Point } from '../document/spriteProject';

/**
 * The smallest gap in x between two given points; of a closer pair the first one stays.
 */
const CLOSEST = 0.004;

/** Sorted, thinned, and reaching from 0 to 1. */
export function normalizeCurve(curve: readonly Point[]): ResponseCurve {
  const points = (curve.length > 0 ? curve : presetCurve('linear'))
    .map(({ x, y }) => ({ x: clamp01(x), y: clamp01(y) }))
    .sort((a, b) => a.x - b.x);
  const kept: ResponseCurve = [];
  for (const point of points) {
    const last = kept.at(-1);
    if (!last || point.x - last.x >= CLOSEST) kept.push(point);
  }
  const [first, last] = [kept[0], kept.at(-1)];
  if (!first || !last) return kept;
  const { y: lastY } = last;
  const endsAtOne = last.x >= 1;
  if (first.x > 0) kept.unshift({ x: 0, y: first.y });
  if (!endsAtOne) kept.push({ x: 1, y: lastY });
  return kept;
}

/** One for each point of a normalized curve, so that the curve between two points never leaves their heights. */
function monotoneTangents(points: readonly Point[]): number[] {
  if (points.length < 2) return [0];
  const slopes = points.slice(1).map((point, index) => {
    const { x, y } = points[index] as Point;
    return (point.y - y) / (point.x - x);
  });
  const at = (index: number) => slopes[Math.max(0, Math.min(index, slopes.length - 1))] ?? 0;
  // A point between two segments starts with the mean of their slopes; the two ends take the slope
  // of their only segment.
  const tangents = points.map((_, index) => (at(index - 1) + at(index)) / 2);
  tangents[0] = at(0);
  tangents[points.length - 1] = at(slopes.length - 1);
  slopes.forEach((slope, index) => {
    if (slope === 0) {
      // A level segment needs level tangents at both ends, or the cubic would bulge.
      tangents[index] = 0;
      tangents[index + 1] = 0;
      return;
    }
    const a = (tangents[index] ?? 0) / slope;
    const b = (tangents[index + 1] ?? 0) / slope;
    const size = a * a + b * b;
    if (size <= 9) return;
    // Scales both tangents down together: 4 and 3 times the slope give size 25 and shrink 0.6, so
    // they become 2.4 and 1.8 times.
    const shrink = 3 / Math.sqrt(size);
    tangents[index] = shrink * a * slope;
    tangents[index + 1] = shrink * b * slope;
  });
  return tangents;
}

export function buildCurveLut(curve: readonly Point[]): Float32Array {
  const points = normalizeCurve(curve);
  const tangents = monotoneTangents(points);
  const lut = new Float32Array(256);
  let segment = 0;
  for (let index = 0; index < 256; index += 1) {
    const t = index / 255;
    // t only grows, so the search never goes back. It stops at the last segment, which still has a
    // point after it.
    while (segment < points.length - 2 && t > (points[segment + 1]?.x ?? 1)) segment += 1;
    const from = points[segment] as Point;
    const to = points[segment + 1] as Point;
    const width = to.x - from.x;
    const u = width === 0 ? 0 : (t - from.x) / width;
    const [u2, u3] = [u * u, u * u * u];
    lut[index] = clamp01(
      (2 * u3 - 3 * u2 + 1) * from.y +
        (u3 - 2 * u2 + u) * width * (tangents[segment] ?? 0) +
        (-2 * u3 + 3 * u2) * to.y +
        (u3 - u2) * width * (tangents[segment + 1] ?? 0),
    );
  }
  return lut;
}

export function sampleCurveLut(lut: Float32Array, t: number): number {
  const place = clamp01(t) * 255;
  const index = Math.floor(place);
  // The last entry has no neighbour to blend with. Below it, t 0.5 falls on 127.5 and gives the
  // mean of entries 127 and 128.
  if (index >= 255) return lut[255] ?? 0;
  const rest = place - index;
  return (lut[index] ?? 0) * (1 - rest) + (lut[index + 1] ?? 0) * rest;
}
