// An animated PNG, taken apart: what says how each frame is shown, and the image data of each.
import { type Bytes, type PngChunk, parsePngChunks, viewOf } from './pngChunks';

export const DISPOSE_BACKGROUND = 1;
export const DISPOSE_PREVIOUS = 2;
export const BLEND_SOURCE = 0;

interface FrameControl {
  width: number;
  height: number;
  x: number;
  y: number;
  durationMs: number;
  /** What becomes of the canvas after the frame. */
  disposeOp: number;
  /** Whether the frame replaces what is there or is laid over it. */
  blendOp: number;
}

export interface ApngFrame {
  control: FrameControl;
  parts: Bytes[];
}

export interface PngFile {
  width: number;
  height: number;
  header: Bytes;
  /** Chunks that say how pixels are to be read: each frame needs them. */
  ancillary: PngChunk[];
  /** null: a still picture. */
  animation: { loopCount: number; frames: ApngFrame[] } | null;
}

const ancillaryChunkTypes = ['PLTE', 'tRNS', 'gAMA', 'cHRM', 'sRGB', 'iCCP', 'sBIT', 'pHYs'];

export function parseFrameControl(data: Bytes): FrameControl {
  const view = viewOf(data);
  const seconds = view.getUint16(20) / (view.getUint16(22) || 100);
  return {
    width: view.getUint32(4),
    height: view.getUint32(8),
    x: view.getUint32(12),
    y: view.getUint32(16),
    durationMs: Math.max(10, Math.round(seconds * 1000)),
    disposeOp: view.getUint8(24),
    blendOp: view.getUint8(25),
  };
}

export function parsePngFile(bytes: Bytes): PngFile {
  const chunks = parsePngChunks(bytes);
  const header = chunks.find(({ type }) => type === 'IHDR')?.data;
  if (!header) throw new Error('PNG is missing IHDR');
  const view = viewOf(header);
  const control = chunks.find(({ type }) => type === 'acTL');
  return {
    width: view.getUint32(0),
    height: view.getUint32(4),
    header,
    ancillary: chunks.filter(({ type }) => ancillaryChunkTypes.includes(type)),
    animation: control ? { loopCount: viewOf(control.data).getUint32(4), frames: collectFrames(chunks) } : null,
  };
}

function collectFrames(chunks: readonly PngChunk[]): ApngFrame[] {
  const frames: ApngFrame[] = [];
  for (const { type, data } of chunks) {
    if (type === 'fcTL') frames.push({ control: parseFrameControl(data), parts: [] });
    // IDAT is the fallback for viewers without APNG; it is the first frame too only where an fcTL comes before it.
    else if (type === 'IDAT' && frames.length === 1) frames[0]?.parts.push(data);
    else if (type === 'fdAT') frames.at(-1)?.parts.push(data.subarray(4));
  }
  const complete = frames.filter(({ parts }) => parts.length > 0);
  if (complete.length === 0) throw new Error('APNG contains no frame data');
  return complete;
}
