import { asWords, contextOf, type FrameCanvas } from './canvas';
import { paintLater } from './latePainting';
import type { Rect } from './spriteProject';

/** Changes are kept in squares of this side. */
const SIDE = 64;

/**
 * The largest patch that is exchanged at once. Each leaves garbage, and collecting many small pieces halts the page
 * longer than a few large ones.
 */
const MOST_PIXELS = 512 ** 2;

interface Size {
  width: number;
  height: number;
}

/** Pixels of squares, by their number in the picture: row after row. */
export type Tiles = Map<number, Uint8ClampedArray<ArrayBuffer>>;

interface Patch {
  area: Rect;
  squares: { kept: Uint32Array; area: Rect }[];
}

const columnsOf = ({ width }: Size) => Math.ceil(width / SIDE);

function tileRect(tile: number, size: Size): Rect {
  const x = (tile % columnsOf(size)) * SIDE;
  const y = Math.floor(tile / columnsOf(size)) * SIDE;
  return { x, y, w: Math.min(SIDE, size.width - x), h: Math.min(SIDE, size.height - y) };
}

/** The squares that an area touches, as far as it lies in the picture. */
function* tilesIn({ x, y, w, h }: Rect, size: Size): Generator<number> {
  const [right, bottom] = [Math.min(size.width, x + w), Math.min(size.height, y + h)];
  for (let row = Math.max(0, Math.floor(y / SIDE)); row * SIDE < bottom; row += 1) {
    for (let column = Math.max(0, Math.floor(x / SIDE)); column * SIDE < right; column += 1) {
      yield row * columnsOf(size) + column;
    }
  }
}

/** The smallest area that holds them all. */
export function around(areas: readonly Rect[]): Rect {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const { x, y, w, h } of areas) {
    left = Math.min(left, x);
    top = Math.min(top, y);
    right = Math.max(right, x + w);
    bottom = Math.max(bottom, y + h);
  }
  return { x: left, y: top, w: right - left, h: bottom - top };
}

/** A plain loop for speed: it goes through millions of pixels. */
function differ(one: Uint32Array, other: Uint32Array, from = 0, to = one.length): boolean {
  for (let at = from; at < to; at += 1) if (one[at] !== other[at]) return true;
  return false;
}

/** Where two pictures differ, and the squares as they were before; null without a difference. */
export function findChangedTiles(before: Uint32Array, after: Uint32Array, size: Size) {
  const changed: Tiles = new Map();
  const areas: Rect[] = [];
  for (const tile of tilesIn({ x: 0, y: 0, w: size.width, h: size.height }, size)) {
    const area = tileRect(tile, size);
    const { x, y, w, h } = area;
    const rows = Array.from({ length: h }, (_, row) => (y + row) * size.width + x);
    if (!rows.some((start) => differ(before, after, start, start + w))) continue;
    const pixels = new Uint32Array(w * h);
    for (const [row, start] of rows.entries()) pixels.set(before.subarray(start, start + w), row * w);
    changed.set(tile, new Uint8ClampedArray(pixels.buffer));
    areas.push(area);
  }
  return areas.length > 0 ? { area: around(areas), before: changed } : null;
}

/** Swaps the kept pixels with those of the patch, in a copy of it. */
function exchangePixels(canvas: FrameCanvas, { area: { x, y, w, h }, squares }: Patch): ImageData {
  const pixels = contextOf(canvas).getImageData(x, y, w, h);
  const there = asWords(pixels);
  // In place: the garbage of a hundred frames would halt the page.
  for (const { kept, area } of squares) {
    for (let at = 0, row = 0; row < area.h; row += 1) {
      let place = (area.y - y + row) * w + area.x - x;
      for (let column = 0; column < area.w; column += 1, at += 1, place += 1) {
        const present = there[place] ?? 0;
        there[place] = kept[at] ?? 0;
        kept[at] = present;
      }
    }
  }
  return pixels;
}

/**
 * What pixels of a frame were before they changed, and only of those that did. As bytes: behind a small piece of a canvas
 * the browser may keep the whole canvas that it was cut from.
 */
export class PixelRecord {
  /** Squares that were painted on, but may be unchanged. */
  private readonly unsure = new Set<number>();

  constructor(
    private readonly canvas: FrameCanvas,
    private readonly tiles: Tiles = new Map(),
  ) {}

  /** Before anything is painted here. */
  remember(area: Rect): void {
    for (const tile of tilesIn(area, this.canvas)) {
      if (this.tiles.has(tile)) continue;
      this.tiles.set(tile, this.read(tile));
      this.unsure.add(tile);
    }
  }

  /** Forgets what hasn't changed; says whether something has. */
  keepChanges(): boolean {
    for (const tile of this.unsure) {
      const before = this.tiles.get(tile);
      if (before && !differ(asWords({ data: before }), asWords({ data: this.read(tile) }))) this.tiles.delete(tile);
    }
    this.unsure.clear();
    return this.tiles.size > 0;
  }

  /**
   * Puts the remembered pixels back, and remembers in their place those that were there: the way back again. Says where, and
   * paints it later.
   */
  exchange(): Rect {
    const patches = this.patches();
    const exchanged: { area: Rect; pixels: ImageData }[] = [];
    for (const patch of patches) {
      paintLater(this.canvas, () => exchanged.push({ area: patch.area, pixels: exchangePixels(this.canvas, patch) }));
    }
    // At the end: when a canvas is painted into that was just read, the browser first copies all of it.
    paintLater(this.canvas, () => {
      const context = contextOf(this.canvas);
      for (const { area, pixels } of exchanged) context.putImageData(pixels, area.x, area.y);
    });
    return around(patches.map(({ area }) => area));
  }

  /** Whole rows of squares, so that none overlap: reading and writing cost more than the pixels between them. */
  private patches(): Patch[] {
    const rows = new Map<number, Patch['squares']>();
    for (const [tile, data] of [...this.tiles].toSorted(([one], [other]) => one - other)) {
      const area = tileRect(tile, this.canvas);
      const row = rows.get(area.y) ?? [];
      rows.set(area.y, row);
      row.push({ kept: asWords({ data }), area });
    }
    const patches: Patch[] = [];
    for (const squares of rows.values()) {
      const row = around(squares.map(({ area }) => area));
      const last = patches.at(-1);
      const area = around([row, last?.area ?? row]);
      if (last && area.w * area.h <= MOST_PIXELS) {
        last.area = area;
        last.squares.push(...squares);
      } else {
        patches.push({ area: row, squares });
      }
    }
    return patches;
  }

  get bytes(): number {
    return [...this.tiles.values()].reduce((sum, { byteLength }) => sum + byteLength, 0);
  }

  private read(tile: number): Uint8ClampedArray<ArrayBuffer> {
    const { x, y, w, h } = tileRect(tile, this.canvas);
    return contextOf(this.canvas).getImageData(x, y, w, h).data as Uint8ClampedArray<ArrayBuffer>;
  }
}
