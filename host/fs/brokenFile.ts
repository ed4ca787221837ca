// Detects truncated files: a reply can end early without an error. Some formats tell how long a file is; of these, half
// a file never replaces a whole one. Only what is certainly broken is refused.
import type { FileHandle } from 'node:fs/promises';

export class BrokenFile extends Error {
  constructor() {
    super('BROKEN: the server has sent half a file');
  }
}

export async function assertWhole(file: FileHandle, size: number, name: string): Promise<void> {
  const read = async (position: number, length: number) => {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, position);
    return buffer.subarray(0, bytesRead);
  };
  const head = await read(0, 12);
  const begins = (text: string, at = 0) => head.toString('latin1', at, at + text.length) === text;
  const isWhole = async () => {
    if (begins('glTF')) return head.length === 12 && head.readUInt32LE(8) <= size;
    if (/\.glb$/i.test(name)) return false;
    // Streamed sounds have the same form and state no length.
    if (begins('RIFF') && begins('WEBP', 8)) return head.readUInt32LE(4) + 8 <= size;
    return !begins('\x89PNG\r\n') || hasPngEnd(read, size);
  };
  if (!(await isWhole())) throw new BrokenFile();
}

/** Walks through the chunks, each of which begins with its length and type. */
async function hasPngEnd(read: (position: number, length: number) => Promise<Buffer>, size: number): Promise<boolean> {
  for (let position = 8; position + 12 <= size; ) {
    const part = await read(position, 8);
    if (part.toString('latin1', 4) === 'IEND') return true;
    position += part.readUInt32BE(0) + 12;
  }
  return false;
}
