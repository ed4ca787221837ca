import { VISIBLE_ALPHA } from '../document/canvas';
import type { Rect } from '../document/spriteProject';

/** Visible pixels side by side in one row. */
interface Run {
  y: number;
  start: number;
  /** The first pixel behind it. */
  end: number;
  group: Group;
}

/** Pixels that touch each other, corners included. */
interface Group {
  pixels: number;
  left: number;
  right: number;
  top: number;
  bottom: number;
  /** The group that this one was merged into (union-find). */
  joined: Group | null;
}

/** Visible pixels far from the sprite's body, which is the largest group and some room around it. */
export function countStrayPixels(pixels: ImageData): number {
  const runs = findRuns(pixels);
  const body = runs.reduce<Group | null>((largest, { group }) => {
    const whole = wholeOf(group);
    return !largest || whole.pixels > largest.pixels ? whole : largest;
  }, null);
  if (!body) return 0;
  const margin = Math.round(Math.max(6, Math.min(pixels.width, pixels.height) * 0.12));
  const area = { x: body.left - margin, y: body.top - margin, w: 0, h: 0 };
  area.w = body.right + margin - area.x;
  area.h = body.bottom + margin - area.y;
  return runs.reduce((sum, run) => sum + pixelsOutside(run, area), 0);
}

function pixelsOutside({ y, start, end }: Run, area: Rect): number {
  if (y < area.y || y >= area.y + area.h) return end - start;
  const inside = Math.min(end, area.x + area.w) - Math.max(start, area.x);
  return end - start - Math.max(0, inside);
}

function wholeOf(group: Group): Group {
  let whole = group;
  while (whole.joined) whole = whole.joined;
  return whole;
}

function join(one: Group, other: Group): Group {
  const [whole, part] = [wholeOf(one), wholeOf(other)];
  if (whole === part) return whole;
  const [large, small] = whole.pixels < part.pixels ? [part, whole] : [whole, part];
  small.joined = large;
  large.pixels += small.pixels;
  large.left = Math.min(large.left, small.left);
  large.right = Math.max(large.right, small.right);
  large.top = Math.min(large.top, small.top);
  large.bottom = Math.max(large.bottom, small.bottom);
  return large;
}

function findRuns({ data, width, height }: ImageData): Run[] {
  const runs: Run[] = [];
  const isVisible = (x: number, y: number) => (data[(y * width + x) * 4 + 3] ?? 0) > VISIBLE_ALPHA;
  let above = 0;
  for (let y = 0; y < height; y += 1) {
    const rowStart = runs.length;
    for (let x = 0; x < width; x += 1) {
      if (!isVisible(x, y)) continue;
      const start = x;
      while (x < width && isVisible(x, y)) x += 1;
      let group: Group = { pixels: x - start, left: start, right: x, top: y, bottom: y + 1, joined: null };
      // Runs of the row above that end before this one touch no later one either.
      while (above < rowStart && (runs[above]?.end ?? 0) < start) above += 1;
      for (let at = above; at < rowStart && (runs[at]?.start ?? 0) <= x; at += 1) {
        group = join(group, (runs[at] as Run).group);
      }
      runs.push({ y, start, end: x, group });
    }
    above = rowStart;
  }
  return runs;
}
