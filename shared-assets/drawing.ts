// Colours and chance for the drawings: the same picture comes out of every build.

/** The application's own dark and light, which every picture shares with the screens around it. */
export const NIGHT = '#131019';
export const PAPER = '#f1eef8';
export const MOON = '#fff6e0';

/** `share` of the second colour in the first; both as "#rrggbb". */
export function mix(first: string, second: string, share: number): string {
  const channels = [1, 3, 5].map((at) => {
    const [a, b] = [first, second].map((colour) => Number.parseInt(colour.slice(at, at + 2), 16)) as [number, number];
    return Math.round(a + (b - a) * share)
      .toString(16)
      .padStart(2, '0');
  });
  return `#${channels.join('')}`;
}

/** Numbers between 0 and 1 that look random and belong to the seed. */
export function randomFrom(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let bits = Math.imul(state ^ (state >>> 15), 1 | state);
    bits = (bits + Math.imul(bits ^ (bits >>> 7), 61 | bits)) ^ bits;
    return ((bits ^ (bits >>> 14)) >>> 0) / 2 ** 32;
  };
}

export const range = (count: number): number[] => Array.from({ length: count }, (_, index) => index);
