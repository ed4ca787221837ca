import type { MediaOutputKind } from '../../../projects/model/mediaHistory';

/** The width of a result's card, in heights. `ratio` is the option that the result was made with. */
export function historyCardAspect(kind: MediaOutputKind, ratio = ''): number {
  if (kind === 'audio' || kind === 'sound_code') return 1;
  if (kind === 'spritesheet') return 3 / 4;
  return aspectOf(ratio);
}

/** Of "16:9" or "1024x1536"; anything else is a square. */
function aspectOf(ratio: string): number {
  const [width, height, ...more] = ratio.split(ratio.includes(':') ? ':' : 'x').map(Number);
  const aspect = more.length === 0 && width && height ? width / height : 1;
  // A strip of a card would show nothing.
  return Math.min(3, Math.max(1 / 3, aspect));
}
