// What the page and the worker that makes small copies of pictures say to each other.

/** Larger files are written anew, also where the picture keeps its size. In bytes. */
export const LARGE_FILE = 8_000_000;

export interface ThumbnailRequest {
  id: number;
  source: string;
  /** The longer side, in pixels. */
  size: number;
}

export interface ThumbnailAnswer {
  id: number;
  /** Missing when the picture can't be read. */
  picture?: Blob;
}
