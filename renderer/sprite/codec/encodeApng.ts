import type { FrameCanvas } from '../document/canvas';
import { assemblePng, type Bytes, buildPngChunk, type PngChunk, parsePngChunks, viewOf } from './pngChunks';

interface AnimationFrame {
  canvas: FrameCanvas;
  durationMs: number;
}

export async function canvasToPng(canvas: FrameCanvas, failure = 'PNG encoding failed'): Promise<Blob> {
  try {
    return await canvas.convertToBlob({ type: 'image/png' });
  } catch (cause) {
    throw new Error(failure, { cause });
  }
}

export const canvasToPngBytes = async (canvas: FrameCanvas): Promise<Bytes> =>
  new Uint8Array(await (await canvasToPng(canvas)).arrayBuffer());

/**
 * All frames have the size of the first. 0 plays for ever. Frames are taken one by one, so that a caller may paint each
 * into the same canvas when its turn comes.
 */
export async function encodeApng(frames: Iterable<AnimationFrame>, plays = 0): Promise<Blob> {
  const writer = new ApngWriter();
  for (const { canvas, durationMs } of frames) writer.add(parsePngChunks(await canvasToPngBytes(canvas)), durationMs);
  return writer.finish(plays);
}

class ApngWriter {
  private header: Bytes | null = null;
  private readonly chunks: Bytes[] = [];
  private frames = 0;
  /** The sequence number that fcTL and fdAT chunks share. */
  private sequence = 0;

  add(png: readonly PngChunk[], durationMs: number): void {
    const header = png.find(({ type }) => type === 'IHDR')?.data;
    if (!header) throw new Error('PNG is missing IHDR');
    this.header ??= header;
    // One header stands for all: size, colour type and depth.
    if (header.some((byte, at) => byte !== this.header?.[at])) throw new Error('All frames must have the same size');
    this.chunks.push(buildPngChunk('fcTL', this.control(header, durationMs)));
    for (const { type, data } of png) {
      if (type !== 'IDAT') continue;
      this.chunks.push(this.frames === 0 ? buildPngChunk('IDAT', data) : buildPngChunk('fdAT', this.numbered(data)));
    }
    this.frames += 1;
  }

  finish(plays: number): Blob {
    if (!this.header) throw new Error('No frames to encode');
    const control = new Uint8Array(8);
    viewOf(control).setUint32(0, this.frames);
    viewOf(control).setUint32(4, plays);
    return assemblePng([
      buildPngChunk('IHDR', this.header),
      buildPngChunk('acTL', control),
      ...this.chunks,
      buildPngChunk('IEND'),
    ]);
  }

  private control(header: Bytes, durationMs: number): Bytes {
    const control = new Uint8Array(26);
    const view = viewOf(control);
    view.setUint32(0, this.next());
    control.set(header.subarray(0, 8), 4);
    const [numerator, denominator] = delayOf(durationMs);
    view.setUint16(20, numerator);
    view.setUint16(22, denominator);
    return control;
  }

  private numbered(data: Bytes): Bytes {
    const numbered = new Uint8Array(4 + data.length);
    viewOf(numbered).setUint32(0, this.next());
    numbered.set(data, 4);
    return numbered;
  }

  private next(): number {
    this.sequence += 1;
    return this.sequence - 1;
  }
}

/** In thousandths of a second, or in larger parts when 16 bits hold no more: up to 18 hours. */
function delayOf(durationMs: number): [numerator: number, denominator: number] {
  const parts = (denominator: number) => Math.round((durationMs * denominator) / 1000);
  const denominator = [1000, 100, 10].find((each) => parts(each) <= 65_535) ?? 1;
  return [Math.min(65_535, parts(denominator)), denominator];
}
