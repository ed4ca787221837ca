/** About as much as a page may hold beside everything else: 512 frames of 1024×1024. */
const MOST_BYTES = 2 ** 31;
const LONGEST_SIDE = 32_767;
/** Each has its cell in the timeline: some ten thousand would halt the page for minutes. */
const MOST_FRAMES = 2_000;

/** Why so many frames can't be open; null when they can. Past its limits the page would lose pixels, or end. */
export function findFrameLimit(width: number, height: number, count: number): string | null {
  const possible = width >= 1 && height >= 1 && Math.max(width, height) <= LONGEST_SIDE;
  if (possible && count <= MOST_FRAMES && width * height * 4 * count <= MOST_BYTES) return null;
  return `${count} frame(s) of ${width}×${height} pixels don't fit into the editor`;
}

/** Said before anything is allocated. */
export function assertFramesFit(width: number, height: number, count: number): void {
  const limit = findFrameLimit(width, height, count);
  if (limit !== null) throw new Error(limit);
}
