// Draws a model from the front, a little from above, for its picture in the history.
import type { Bitmap } from '../drawing/png';
import type { Surface } from './surface';

const SIZE = 384;
/** Drawn at twice the size, so that edges come out smooth. */
const FINE = SIZE * 2;
/**
 * The share of the picture left free at each side, measured along the model's longer extent.
 */
const MARGIN = 0.07;
/** Models look along +x. */
const TURN = -0.55;
const TILT = 0.2;

/**
 * Turns linear light into a stored value, with everything above 1 cut to full brightness: 0.5
 * becomes about 186.
 */
const brightness = (linear: number) => 255 * Math.min(1, linear) ** (1 / 2.2);

/**
 * Projects all points first, because scale and centre depend on the whole extent, then fills
 * triangle by triangle with a depth for each pixel, and finally shrinks the result. A surface
 * without triangles gives a fully transparent picture.
 */
export function drawPortrait({ positions, normals, colours }: Surface): Bitmap {
  const [cosTurn, sinTurn, cosTilt, sinTilt] = [Math.cos(TURN), Math.sin(TURN), Math.cos(TILT), Math.sin(TILT)];
  /** To the right, upwards, towards the viewer. */
  const seen = (x: number, y: number, z: number): [number, number, number] => {
    // Turns about the upright axis first; the next line then tilts, which moves nearer points
    // down, as seen from above.
    const [across, towards] = [-z * cosTurn + x * sinTurn, x * cosTurn + z * sinTurn];
    return [across, y * cosTilt - towards * sinTilt, y * sinTilt + towards * cosTilt];
  };
  const points = new Float32Array(positions.length);
  const low = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  const high = [Number.NEGATIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (let at = 0; at < positions.length; at += 3) {
    const point = seen(positions[at]!, positions[at + 1]!, positions[at + 2]!);
    points.set(point, at);
    for (const axis of [0, 1]) {
      low[axis] = Math.min(low[axis]!, point[axis]!);
      high[axis] = Math.max(high[axis]!, point[axis]!);
    }
  }
  // The longer side fills 86 percent of the 768 pixels, about 660, so a model 2 units wide gets
  // about 330 pixels a unit. One scale for both directions keeps the proportions.
  const scale = (FINE * (1 - 2 * MARGIN)) / Math.max(high[0]! - low[0]!, high[1]! - low[1]!);
  const [middleX, middleY] = [(low[0]! + high[0]!) / 2, (low[1]! + high[1]!) / 2];

  // A greater z is nearer to the viewer, so the first triangle to cover a pixel wins against this
  // start value.
  const depth = new Float32Array(FINE * FINE).fill(Number.NEGATIVE_INFINITY);
  const fine = new Uint8Array(FINE * FINE * 4);
  for (let at = 0; at < points.length; at += 9) {
    const corners = [0, 3, 6].map((corner) => ({
      x: (points[at + corner]! - middleX) * scale + FINE / 2,
      y: FINE / 2 - (points[at + corner + 1]! - middleY) * scale,
      z: points[at + corner + 2]!,
      light: lightOn(seen(normals[at + corner]!, normals[at + corner + 1]!, normals[at + corner + 2]!)),
    }));
    const [a, b, c] = corners as [(typeof corners)[0], (typeof corners)[0], (typeof corners)[0]];
    // Twice the area, with a sign for the direction of the corners. The weights below are divided
    // by it, so the sign cancels out and triangles are drawn from both sides.
    const area = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
    // A triangle seen edge-on covers nothing and would divide by almost zero.
    if (Math.abs(area) < 1e-6) continue;
    const [left, right] = [Math.min(a.x, b.x, c.x), Math.max(a.x, b.x, c.x)];
    const [top, bottom] = [Math.min(a.y, b.y, c.y), Math.max(a.y, b.y, c.y)];
    for (let y = Math.max(0, Math.floor(top)); y <= Math.min(FINE - 1, bottom); y++) {
      for (let x = Math.max(0, Math.floor(left)); x <= Math.min(FINE - 1, right); x++) {
        const [px, py] = [x + 0.5, y + 0.5];
        // The weight of a corner is the share of the area opposite to it. The three add up to 1,
        // and a negative one means that the pixel's centre lies outside.
        const ofA = ((b.x - px) * (c.y - py) - (b.y - py) * (c.x - px)) / area;
        const ofB = ((c.x - px) * (a.y - py) - (c.y - py) * (a.x - px)) / area;
        const ofC = 1 - ofA - ofB;
        if (ofA < 0 || ofB < 0 || ofC < 0) continue;
        const z = a.z * ofA + b.z * ofB + c.z * ofC;
        const pixel = y * FINE + x;
        if (z <= depth[pixel]!) continue;
        depth[pixel] = z;
        const light = a.light * ofA + b.light * ofB + c.light * ofC;
        for (let channel = 0; channel < 3; channel++) {
          const colour =
            colours[at + channel]! * ofA + colours[at + 3 + channel]! * ofB + colours[at + 6 + channel]! * ofC;
          fine[pixel * 4 + channel] = brightness(colour * light);
        }
        fine[pixel * 4 + 3] = 255;
      }
    }
  }
  return halved(fine);
}

/** From the upper left, with some light from everywhere. */
function lightOn([x, y, z]: [number, number, number]): number {
  // Expects a normal already turned by `seen`, so the light stays with the viewer. Sides that face
  // away get 0 here and keep the general light: a normal straight down gives 0.3.
  const key = Math.max(0, -0.45 * x + 0.6 * y + 0.66 * z);
  return 0.5 + 0.2 * y + 1.05 * key;
}

function halved(fine: Uint8Array): Bitmap {
  const pixels = new Uint8Array(SIZE * SIZE * 4);
  for (let y = 0; y < SIZE; y++) {
    for (let x = 0; x < SIZE; x++) {
      const from = [0, 4, FINE * 4, FINE * 4 + 4].map((next) => (y * 2 * FINE + x * 2) * 4 + next);
      // Only covered pixels count for the colour, or the black of empty ones would darken the
      // edges. Coverage goes into the alpha instead: three of four give 191.
      const solid = from.filter((pixel) => fine[pixel + 3]! > 0);
      for (let channel = 0; channel < 3; channel++) {
        const sum = solid.reduce((total, pixel) => total + fine[pixel + channel]!, 0);
        pixels[(y * SIZE + x) * 4 + channel] = sum / (solid.length || 1);
      }
      pixels[(y * SIZE + x) * 4 + 3] = (solid.length * 255) / 4;
    }
  }
  return { width: SIZE, height: SIZE, pixels };
}
