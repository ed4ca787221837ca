// Turns the picture of a figure into pixel art that moves: it breathes, walks, runs, jumps or strikes.
import type { Bitmap } from './png';

export const motions = ['idle', 'walk', 'run', 'jump', 'attack'] as const;
export type Motion = (typeof motions)[number];

/** How a figure stands at one moment. Lengths are shares of its height. */
interface Pose {
  /** Above the ground. */
  lift?: number;
  /** 1 is its own height; it keeps its volume. */
  stretch?: number;
  /** How far the head is before the feet. */
  lean?: number;
  /** How far it has moved forward. */
  step?: number;
  /** How high each foot is. */
  left?: number;
  right?: number;
}

/** Where the legs begin, from the top. */
const HIPS = 0.68;

const wave = (frame: number, frames: number, offset = 0) => Math.sin(((frame + offset) / frames) * Math.PI * 2);
const cycle = (frames: number, pose: (frame: number) => Pose) =>
  Array.from({ length: frames }, (_, frame) => pose(frame));

const choreography: Record<Motion, Pose[]> = {
  idle: cycle(8, (frame) => ({ stretch: 1 + 0.025 * wave(frame, 8) })),
  walk: cycle(8, (frame) => ({
    left: Math.max(0, wave(frame, 8)) * 0.09,
    right: Math.max(0, -wave(frame, 8)) * 0.09,
    lift: Math.abs(wave(frame, 8)) * 0.02,
    lean: 0.03 * wave(frame, 8, 1),
  })),
  run: cycle(8, (frame) => ({
    left: Math.max(0, wave(frame, 8)) * 0.16,
    right: Math.max(0, -wave(frame, 8)) * 0.16,
    lift: Math.abs(wave(frame, 8)) * 0.07,
    lean: 0.14,
    stretch: 1 + 0.03 * wave(frame, 4),
  })),
  jump: [
    { stretch: 1 },
    { stretch: 0.88 },
    { stretch: 0.78 },
    { stretch: 1.14, lift: 0.1 },
    { stretch: 1.08, lift: 0.24, left: 0.06, right: 0.06 },
    { stretch: 1, lift: 0.3, left: 0.1, right: 0.1 },
    { stretch: 1.05, lift: 0.22, left: 0.05, right: 0.05 },
    { stretch: 1.1, lift: 0.08 },
    { stretch: 0.8 },
    { stretch: 0.93 },
  ],
  attack: [
    { lean: 0 },
    { lean: -0.1, step: -0.03, stretch: 0.97 },
    { lean: -0.2, step: -0.06, stretch: 0.94 },
    { lean: -0.22, step: -0.07, stretch: 0.93 },
    { lean: 0.26, step: 0.12, stretch: 1.05, right: 0.05 },
    { lean: 0.3, step: 0.16, stretch: 0.96 },
    { lean: 0.22, step: 0.13, stretch: 0.97 },
    { lean: 0.08, step: 0.05 },
  ],
};

/** The frames are squares of this size; the figure stands in their middle, on the same ground. */
export function animate(figure: Bitmap, motion: Motion, size: number): Bitmap[] {
  const room = 0.68 * size;
  const height = Math.min(room, (room * figure.height) / figure.width);
  const width = (height * figure.width) / figure.height;
  const ground = size * 0.94;
  return choreography[motion].map(({ lift = 0, stretch = 1, lean = 0, step = 0, left = 0, right = 0 }) => {
    const pixels = new Uint8Array(size * size * 4);
    for (let y = 0; y < size; y++) {
      for (let x = 0; x < size; x++) {
        // From the frame back into the figure.
        const up = (ground - y - 0.5) / height - lift;
        const above = up / stretch;
        const across = (x + 0.5 - size / 2) / width - (step * height) / width - (lean * above * height) / width;
        let v = 1 - above;
        const u = 0.5 + across * Math.sqrt(stretch);
        if (v > HIPS) v += ((u < 0.5 ? left : right) * (v - HIPS)) / (1 - HIPS);
        if (u < 0 || u >= 1 || v < 0 || v >= 1) continue;
        const from = (Math.floor(v * figure.height) * figure.width + Math.floor(u * figure.width)) * 4;
        if (figure.pixels[from + 3]! < 128) continue;
        pixels.set(figure.pixels.subarray(from, from + 3), (y * size + x) * 4);
        pixels[(y * size + x) * 4 + 3] = 255;
      }
    }
    return outlined({ width: size, height: size, pixels });
  });
}

const INK = [38, 26, 52, 255];

/** Pixel art has a dark edge. */
function outlined({ width, height, pixels }: Bitmap): Bitmap {
  const drawn = pixels.slice();
  const filled = (x: number, y: number) =>
    x >= 0 && y >= 0 && x < width && y < height && pixels[(y * width + x) * 4 + 3]! > 0;
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      if (filled(x, y)) continue;
      if (filled(x - 1, y) || filled(x + 1, y) || filled(x, y - 1) || filled(x, y + 1))
        drawn.set(INK, (y * width + x) * 4);
    }
  }
  return { width, height, pixels: drawn };
}
