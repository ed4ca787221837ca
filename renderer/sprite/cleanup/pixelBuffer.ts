/** Pixels as a canvas hands them out: four bytes each, rows from top to bottom. Written values are rounded and clamped. */
export interface PixelBuffer {
  data: Uint8ClampedArray;
  width: number;
  height: number;
}
