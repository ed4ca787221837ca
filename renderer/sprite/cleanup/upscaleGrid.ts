import { asWords } from '../document/canvas';
import type { PixelBuffer } from './pixelBuffer';

/** Where the blocks of upscaled art lie. */
export interface UpscaleGrid {
  /** 1: not upscaled. */
  scale: number;
  phaseX: number;
  phaseY: number;
}

const NO_GRID: UpscaleGrid = { scale: 1, phaseX: 0, phaseY: 0 };
const SMALLEST_SIDE = 8;
const FEWEST_EDGES = 4;
/** The share of edges that have to lie on the grid. */
const MOST_EDGES = 0.85;
const LARGEST_SCALE = 16;

/** The centres of the runs that stand out. */
function findProfilePeaks(profile: ArrayLike<number>): number[] {
  let highest = 0;
  for (let index = 0; index < profile.length; index += 1) highest = Math.max(highest, profile[index] ?? 0);
  if (highest <= 0) return [];
  const peaks: number[] = [];
  let [weight, moment] = [0, 0];
  for (let index = 0; index <= profile.length; index += 1) {
    const value = profile[index] ?? 0;
    if (index < profile.length && value > 0.08 * highest) {
      weight += value;
      moment += index * value;
    } else if (weight > 0) {
      peaks.push(Math.floor(moment / weight + 0.5));
      [weight, moment] = [0, 0];
    }
  }
  return peaks;
}

export function detectUpscaleGrid(pixels: PixelBuffer): UpscaleGrid {
  const { width, height } = pixels;
  if (width < SMALLEST_SIDE || height < SMALLEST_SIDE) return NO_GRID;
  const { columns, rows } = edgeProfiles(pixels);
  const [across, down] = [findProfilePeaks(columns), findProfilePeaks(rows)];
  if (across.length < FEWEST_EDGES || down.length < FEWEST_EDGES) return NO_GRID;
  let grid = NO_GRID;
  const largest = Math.min(LARGEST_SCALE, Math.floor(Math.min(width, height) / 4));
  for (let scale = 2; scale <= largest; scale += 1) {
    const [x, y] = [commonPhase(across, scale), commonPhase(down, scale)];
    if (x.share >= MOST_EDGES && y.share >= MOST_EDGES) grid = { scale, phaseX: x.phase, phaseY: y.phase };
  }
  return grid;
}

/** How much each column differs from the one before it, and each row. */
function edgeProfiles(pixels: PixelBuffer): { columns: Float64Array; rows: Float64Array } {
  const { data, width, height } = pixels;
  const words = asWords(pixels);
  const columns = new Float64Array(width);
  const rows = new Float64Array(height);
  const distance = (one: number, other: number) => {
    let sum = 0;
    for (let channel = 0; channel < 4; channel += 1) {
      const difference = (data[one * 4 + channel] ?? 0) - (data[other * 4 + channel] ?? 0);
      sum += difference * difference;
    }
    return Math.sqrt(sum);
  };
  for (let y = 0, at = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1, at += 1) {
      if (x > 0 && words[at] !== words[at - 1]) columns[x] = (columns[x] ?? 0) + distance(at, at - 1);
      if (y > 0 && words[at] !== words[at - width]) rows[y] = (rows[y] ?? 0) + distance(at, at - width);
    }
  }
  return { columns, rows };
}

function commonPhase(peaks: readonly number[], scale: number): { phase: number; share: number } {
  const counts = new Array<number>(scale).fill(0);
  for (const peak of peaks) counts[peak % scale] = (counts[peak % scale] ?? 0) + 1;
  const most = Math.max(...counts);
  return { phase: counts.indexOf(most), share: most / peaks.length };
}
