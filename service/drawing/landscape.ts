// An illustration: a sky with a sun, and hills that grow darker towards the viewer.
import type { Bitmap } from './png';
import { random } from './random';

/**
 * Red, green and blue from 0 to 255, with fractions until they are stored as bytes.
 */
type Colour = [number, number, number];

const LAYERS = 5;

export function drawLandscape(name: string, width: number, height: number): Bitmap {
  // Everything random is drawn from this one sequence, so an additional draw changes all that come
  // after it.
  const next = random(name);
  const hue = 170 + next() * 190; // from sea green over blue and violet to red
  const skyTop = hsl(hue, 0.55, 0.2);
  const skyLow = hsl(hue + 45, 0.75, 0.66);
  const sun = {
    x: width * (0.2 + next() * 0.6),
    y: height * (0.2 + next() * 0.2),
    radius: Math.min(width, height) * 0.09,
  };
  const hills = Array.from({ length: LAYERS }, (_, layer) => ({
    colour: hsl(hue + layer * 9, 0.48 - layer * 0.04, 0.44 - layer * 0.085),
    outline: hillOutline(next, width, height, layer),
  }));
  // Keyed by pixel index, as the loop below looks them up: column 5 of row 3 in a width of 100 is
  // 305. A 600 by 400 picture gets 40 draws, and of two on the same pixel the later one counts.
  const stars = new Map(
    Array.from({ length: Math.round((width * height) / 6000) }, () => [
      Math.floor(next() * width) + Math.floor(next() * height * 0.4) * width,
      next() * 0.8,
    ]),
  );

  const pixels = new Uint8Array(width * height * 4);
  for (let y = 0; y < height; y++) {
    const sky = mix(skyTop, skyLow, Math.min(1, y / (height * 0.6)));
    for (let x = 0; x < width; x++) {
      let colour = mix(sky, [255, 255, 255], stars.get(y * width + x) ?? 0);
      const fromSun = Math.hypot(x - sun.x, y - sun.y) - sun.radius;
      // fromSun is negative inside the disc. The first share softens its rim over one pixel; the
      // second is a glow that falls from 0.35 at the rim to 0 three radii further out.
      colour = mix(
        colour,
        [255, 246, 224],
        Math.max(clamp(0.5 - fromSun), 0.35 * clamp(1 - fromSun / (sun.radius * 3))),
      );
      // Painted from back to front. An edge at 100.2 covers 0.3 of the pixel in row 100, which
      // smooths the outline.
      for (const hill of hills) colour = mix(colour, hill.colour, clamp(y - hill.outline[x]! + 0.5));
      pixels.set([...colour, 255], (y * width + x) * 4);
    }
  }
  return { width, height, pixels };
}

/** The height of a layer's edge at every column. */
function hillOutline(next: () => number, width: number, height: number, layer: number): number[] {
  // Faster waves are smaller: 0.05 of the height at frequency 1, about 0.009 at 11.
  const waves = [1, 2.3, 5.1, 11].map((frequency) => ({ frequency, phase: next() * 7, size: 0.05 / frequency ** 0.7 }));
  const base = 0.5 + layer * 0.11;
  return Array.from({ length: width }, (_, x) => {
    const along = (x / width) * Math.PI * 2;
    return (
      height * waves.reduce((edge, wave) => edge + Math.sin(along * wave.frequency + wave.phase) * wave.size, base)
    );
  });
}

const clamp = (value: number): number => Math.min(1, Math.max(0, value));

function mix(from: Colour, to: Colour, share: number): Colour {
  // Returns the same array, not a copy, so colours must not be changed in place.
  if (share <= 0) return from;
  return [0, 1, 2].map((channel) => from[channel]! + (to[channel]! - from[channel]!) * share) as Colour;
}

export function hsl(hue: number, saturation: number, lightness: number): Colour {
  const channel = (offset: number) => {
    // The second remainder brings negative hues into range as well; 390 degrees gives the same as
    // 30.
    const k = (((offset + hue / 30) % 12) + 12) % 12;
    return (
      255 * (lightness - saturation * Math.min(lightness, 1 - lightness) * Math.max(-1, Math.min(k - 3, 9 - k, 1)))
    );
  };
  return [channel(0), channel(8), channel(4)];
}
