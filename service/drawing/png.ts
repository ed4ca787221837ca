// Writes PNG and animated PNG files from 8-bit RGBA pixels.
import { crc32, deflateSync } from 'node:zlib';

export interface Bitmap {
  width: number;
  height: number;
  /** Four bytes a pixel, row by row. */
  pixels: Uint8Array;
}

const SIGNATURE = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);

function chunk(type: string, data: Uint8Array): Buffer {
  const body = Buffer.concat([Buffer.from(type, 'latin1'), data]);
  return Buffer.concat([uint32(data.length), body, uint32(crc32(body))]);
}

function uint32(...values: number[]): Buffer {
  const buffer = Buffer.alloc(values.length * 4);
  for (const [index, value] of values.entries()) buffer.writeUInt32BE(value, index * 4);
  return buffer;
}

const header = ({ width, height }: Bitmap) =>
  chunk('IHDR', Buffer.concat([uint32(width, height), Buffer.from([8, 6, 0, 0, 0])]));

/** Every row begins with its filter: each byte tells the difference to the pixel above. */
function compressed({ width, height, pixels }: Bitmap): Buffer {
  const stride = width * 4;
  const rows = Buffer.alloc((stride + 1) * height);
  for (let y = 0; y < height; y++) {
    const start = y * (stride + 1);
    rows[start] = 2;
    for (let x = 0; x < stride; x++) {
      const above = y === 0 ? 0 : pixels[(y - 1) * stride + x]!;
      rows[start + 1 + x] = pixels[y * stride + x]! - above;
    }
  }
  return deflateSync(rows);
}

export function encodePng(bitmap: Bitmap): Buffer {
  return Buffer.concat([SIGNATURE, header(bitmap), chunk('IDAT', compressed(bitmap)), chunk('IEND', Buffer.alloc(0))]);
}

/** All frames have the size of the first one and a time each; the animation goes on for ever. */
export function encodeApng(frames: Bitmap[], milliseconds: number[]): Buffer {
  const [first] = frames;
  if (!first) throw new Error('An animation needs a frame.');
  let sequence = 0;
  const chunks = [SIGNATURE, header(first), chunk('acTL', uint32(frames.length, 0))];
  for (const [index, frame] of frames.entries()) {
    const timing = Buffer.alloc(6);
    timing.writeUInt16BE(milliseconds[index]!, 0);
    timing.writeUInt16BE(1000, 2);
    timing[4] = 1; // clear the frame before the next one
    chunks.push(chunk('fcTL', Buffer.concat([uint32(sequence++, first.width, first.height, 0, 0), timing])));
    const data = compressed(frame);
    chunks.push(index === 0 ? chunk('IDAT', data) : chunk('fdAT', Buffer.concat([uint32(sequence++), data])));
  }
  return Buffer.concat([...chunks, chunk('IEND', Buffer.alloc(0))]);
}
