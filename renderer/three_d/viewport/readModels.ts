// Hands models that the page has already read to the 3D view. Fetching them from their object URLs would copy them again.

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
