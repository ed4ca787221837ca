/**
 * Converts colours between hex text, bytes and hue, saturation and value, the last two from 0 to
 * 1, and measures the distance between hues.
 */
interface Hsv {
  /** Degrees. */
  h: number;
  s: number;
  v: number;
}

export function rgbToHsv(r: number, g: number, b: number): Hsv {
  const most = Math.max(r, g, b) / 255;
  const range = most - Math.min(r, g, b) / 255;
  const s = most === 0 ? 0 : range / most;
  if (range === 0) return { h: 0, s, v: most };
  const [red, green, blue] = [r / 255, g / 255, b / 255];
  let sector = (red - green) / range + 4;
  if (most === red) sector = (green - blue) / range;
  else if (most === green) sector = (blue - red) / range + 2;
  // Reds that lean towards blue come out negative: (255, 0, 51) gives -0.2 * 60 = -12, which
  // becomes 348.
  const h = sector * 60;
  return { h: h < 0 ? h + 360 : h, s, v: most };
}

/** The shorter way round the circle. */
export function hueDistance(a: number, b: number): number {
  const distance = Math.abs(a - b) % 360;
  return distance > 180 ? 360 - distance : distance;
}

export function hexToRgb(color: string): [r: number, g: number, b: number] {
  // Text that can't be read as hex counts as black.
  const value = Number.parseInt(color.slice(1), 16) || 0;
  return [(value >> 16) & 255, (value >> 8) & 255, value & 255];
}

export const rgbToHex = (r: number, g: number, b: number): string =>
  `#${((r << 16) | (g << 8) | b).toString(16).padStart(6, '0')}`;
