import type { FrameCanvas } from '../document/canvas';

export interface AnimationFrame {
  canvas: FrameCanvas;
  durationMs: number;
}

/** All frames have the size of the first. 0 plays for ever. */
export async function encodeApng(_frames: readonly AnimationFrame[], _plays = 0): Promise<Blob> {
  throw new Error('Not built yet.');
}
