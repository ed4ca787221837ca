// A PNG file is a signature and a row of chunks: length, type, data and a checksum.
import { pngCrc32 } from './crc32';

export type Bytes = Uint8Array<ArrayBuffer>;

const PNG_SIGNATURE: Bytes = Uint8Array.of(137, 80, 78, 71, 13, 10, 26, 10);

export interface PngChunk {
  /** Four letters. */
  type: string;
  data: Bytes;
}

export const viewOf = (bytes: Bytes) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);

export const isPng = (bytes: Uint8Array) => PNG_SIGNATURE.every((byte, at) => bytes[at] === byte);

/** Tolerates truncated files, and checks no CRC. */
export function parsePngChunks(bytes: Bytes): PngChunk[] {
  if (!isPng(bytes)) throw new Error('Not a PNG file');
  const view = viewOf(bytes);
  const chunks: PngChunk[] = [];
  for (let at = PNG_SIGNATURE.length; at + 8 <= bytes.length; ) {
    // Only zeros follow: a broken download that had preallocated its whole file.
    if (view.getUint32(at + 4) === 0) break;
    const length = view.getUint32(at);
    const type = String.fromCharCode(...bytes.subarray(at + 4, at + 8));
    chunks.push({ type, data: bytes.slice(at + 8, at + 8 + length) });
    if (type === 'IEND') break;
    at += 12 + length;
  }
  return chunks;
}

export function buildPngChunk(type: string, data: Uint8Array = new Uint8Array()): Bytes {
  const chunk = new Uint8Array(12 + data.length);
  const view = viewOf(chunk);
  view.setUint32(0, data.length);
  for (let at = 0; at < 4; at += 1) chunk[4 + at] = type.charCodeAt(at);
  chunk.set(data, 8);
  view.setUint32(8 + data.length, pngCrc32(chunk.subarray(4, 8 + data.length)));
  return chunk;
}

export const assemblePng = (chunks: readonly Bytes[]): Blob =>
  new Blob([PNG_SIGNATURE, ...chunks], { type: 'image/png' });
