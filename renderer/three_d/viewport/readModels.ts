// Models that the page has read already wait here for the 3D view: through an object URL, the browser would carry a large
// one away and back again.

const PATIENCE_MS = 10_000;
const waiting = new Map<string, Uint8Array<ArrayBuffer>>();
const withoutName = (url: string) => url.replace(/#.*/, '');

/** The address stays good for whoever comes later, or again. */
export function offerModel(url: string, bytes: Uint8Array<ArrayBuffer>): void {
  waiting.set(url, bytes);
  setTimeout(() => waiting.delete(url), PATIENCE_MS);
}

export function takeModel(url: string): ArrayBuffer | undefined {
  const bytes = waiting.get(withoutName(url));
  waiting.delete(withoutName(url));
  return bytes?.buffer;
}
