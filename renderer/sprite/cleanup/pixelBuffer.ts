/** Pixels as a canvas hands them out: four bytes each, rows from top to bottom. Written values are rounded and clamped. */
export interface PixelBuffer {
  data: Uint8ClampedArray;
  width: number;
  height: number;
}

/** One number a pixel: the quick way to see that two are equal. */
export const wordsOf = ({ data }: Pick<PixelBuffer, 'data'>): Uint32Array =>
  new Uint32Array(data.buffer, data.byteOffset, data.byteLength >> 2);
