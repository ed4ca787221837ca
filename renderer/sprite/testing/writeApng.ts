// Animated PNGs of every kind, whose images another program has encoded.
import { PNG } from 'pngjs';
import { assemblePng, type Bytes, buildPngChunk, parsePngChunks, viewOf } from '../codec/pngChunks';

/** A picture with clear, faint and solid pixels, encoded by another program. */
export function drawPng(width: number, height: number, seed: number): Bytes {
  const png = new PNG({ width, height });
  for (let at = 0; at < png.data.length; at += 4) {
    const value = (at / 4 + 1) * 37 * seed;
    png.data.set([value % 256, (value * 3) % 256, (value * 7) % 256, [0, 255, 128, 255][value % 4] ?? 0], at);
  }
  return Uint8Array.from(PNG.sync.write(png));
}

export interface Frame {
  x: number;
  y: number;
  width: number;
  height: number;
  delay?: [number, number];
  dispose: number;
  blend: number;
}

export function frameControl({ x, y, width, height, delay = [1, 10], dispose, blend }: Frame, sequence = 0): Bytes {
  const data = new Uint8Array(26);
  const view = viewOf(data);
  for (const [field, value] of [sequence, width, height, x, y].entries()) view.setUint32(field * 4, value);
  view.setUint16(20, delay[0]);
  view.setUint16(22, delay[1]);
  data.set([dispose, blend], 24);
  return data;
}

const imageData = (png: Bytes) => parsePngChunks(png).flatMap(({ type, data }) => (type === 'IDAT' ? [data] : []));

export async function writeApng(size: number, frames: readonly Frame[], { plays = 0, separateImage = false } = {}) {
  const still = drawPng(size, size, 99);
  const counts = new Uint8Array(8);
  viewOf(counts).setUint32(0, frames.length);
  viewOf(counts).setUint32(4, plays);
  let sequence = 0;
  const chunks = frames.flatMap((frame, index) => {
    const control = buildPngChunk('fcTL', frameControl(frame, sequence++));
    const images = imageData(drawPng(frame.width, frame.height, index + 1)).map((data) => {
      if (index === 0 && !separateImage) return buildPngChunk('IDAT', data);
      const numbered = new Uint8Array([0, 0, 0, sequence++, ...data]);
      return buildPngChunk('fdAT', numbered);
    });
    return [control, ...images];
  });
  const header = parsePngChunks(still)[0]?.data ?? new Uint8Array();
  const ownImage = separateImage ? imageData(still).map((data) => buildPngChunk('IDAT', data)) : [];
  const file = assemblePng([
    buildPngChunk('IHDR', header),
    buildPngChunk('acTL', counts),
    ...ownImage,
    ...chunks,
    buildPngChunk('IEND'),
  ]);
  return new Uint8Array(await file.arrayBuffer());
}
