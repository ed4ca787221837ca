// A pixel-art creature that breathes and blinks: what a sprite generator would return.
import { hsl } from './landscape';
import type { Bitmap } from './png';
import { random } from './random';

const GRID = 16;
const FRAMES = 8;

/** The frames of its idle animation, with a transparent background. */
export function drawCreature(name: string, size: number): Bitmap[] {
  const next = random(name);
  const hue = next() * 360;
  const light = hsl(hue, 0.62, 0.62);
  const dark = hsl(hue + 20, 0.55, 0.42);
  const belly = hsl(hue + 40, 0.5, 0.8);
  const outline = hsl(hue, 0.4, 0.14);

  // Half a body, grown outwards from the middle; the other half mirrors it.
  const half = Array.from({ length: GRID }, (_, y) =>
    Array.from({ length: GRID / 2 }, (_, x) => {
      // An ellipse around the middle of the grid. The random share moves its limit between 0.9 and
      // 1.15, which makes the edge ragged.
      const fromMiddle = Math.hypot((GRID / 2 - 0.5 - x) / 5.4, (y - 8.5) / 5.2);
      const ear = y >= 2 && y < 5 && x >= 3 && x < 5;
      // Ears and feet are filled whatever the random edge does.
      return fromMiddle < 0.9 + next() * 0.25 || ear || (y >= 13 && y < 15 && x >= 4 && x < 7);
    }),
  );
  // Columns 8 to 15 read 7 to 0. Cells outside the grid count as empty, so the search for
  // neighbours may step over the border.
  const filled = (x: number, y: number) => half[y]?.[x < GRID / 2 ? x : GRID - 1 - x] ?? false;

  const colourAt = (x: number, y: number, blink: boolean) => {
    if (!filled(x, y))
      return [
        [-1, 0],
        [1, 0],
        [0, -1],
        [0, 1],
      ].some(([dx, dy]) => filled(x + dx!, y + dy!))
        ? outline
        : null;
    const mirrored = x < GRID / 2 ? x : GRID - 1 - x;
    // The eyes are two cells high. A blink paints the upper one as skin and leaves the lower one
    // as the closed lid.
    if (mirrored === 5 && (y === 7 || y === 8)) return blink && y === 7 ? light : outline;
    if (mirrored >= 6 && y >= 10 && y < 13) return belly;
    return y > 10 || mirrored < 4 ? dark : light;
  };

  return Array.from({ length: FRAMES }, (_, frame) => {
    const breath = 1 + 0.06 * Math.sin((frame / FRAMES) * Math.PI * 2);
    const pixels = new Uint8Array(size * size * 4);
    for (let y = 0; y < size; y++) {
      // Stretches upwards from the bottom edge, so the feet stay put. When breath is below 1, the
      // top rows become negative and thus transparent.
      const row = Math.floor(GRID - (GRID - (y / size) * GRID) / breath);
      for (let x = 0; x < size; x++) {
        const colour = colourAt(Math.floor((x / size) * GRID), row, frame === FRAMES - 2);
        if (colour) pixels.set([...colour, 255], (y * size + x) * 4);
      }
    }
    return { width: size, height: size, pixels };
  });
}
