// Zip files without compression: PNGs gain nothing from it, and every program opens them. All numbers are little-endian.
import { pngCrc32 } from '../codec/crc32';
import { type Bytes, viewOf } from '../codec/pngChunks';

const LOCAL = { signature: 0x04034b50, size: 30 };
const CENTRAL = { signature: 0x02014b50, size: 46 };
const END = { signature: 0x06054b50, size: 22 };
const VERSION = 20;
/** Without this flag Windows reads names in the system's code page. */
const NAMES_ARE_UTF8 = 1 << 11;
const MOST_IN_16_BITS = 0xffff;
const MOST_IN_32_BITS = 0xffffffff;

interface StoredEntry {
  name: Bytes;
  data: Bytes;
  crc: number;
}

/** Writes numbers one after another. */
class Fields {
  readonly bytes: Bytes;
  private at = 0;

  constructor(size: number) {
    this.bytes = new Uint8Array(size);
  }

  u16(...values: number[]): this {
    for (const value of values) this.write(value, 2);
    return this;
  }

  u32(...values: number[]): this {
    for (const value of values) this.write(value, 4);
    return this;
  }

  private write(value: number, size: 2 | 4): void {
    const view = viewOf(this.bytes);
    if (size === 2) view.setUint16(this.at, value, true);
    else view.setUint32(this.at, value, true);
    this.at += size;
  }
}

export class StoredZipWriter {
  private readonly entries: StoredEntry[] = [];
  /** Of the file so far, without its directory. */
  private length = 0;
  private directoryLength = 0;

  add(name: string, content: Bytes | ArrayBuffer): void {
    const data = content instanceof ArrayBuffer ? new Uint8Array(content) : content;
    const entry = { name: new TextEncoder().encode(name), data, crc: pngCrc32(data) };
    this.entries.push(entry);
    this.length += LOCAL.size + entry.name.length + data.length;
    this.directoryLength += CENTRAL.size + entry.name.length;
    const fits =
      this.entries.length <= MOST_IN_16_BITS &&
      entry.name.length <= MOST_IN_16_BITS &&
      this.length + this.directoryLength <= MOST_IN_32_BITS;
    if (!fits) throw new Error('This is more than one zip file can hold');
  }

  addText(name: string, text: string): void {
    this.add(name, new TextEncoder().encode(text));
  }

  toBlob(): Blob {
    const files: Bytes[] = [];
    const directory: Bytes[] = [];
    let offset = 0;
    for (const { name, data, crc } of this.entries) {
      const flags = name.some((byte) => byte > 0x7f) ? NAMES_ARE_UTF8 : 0;
      const about = (fields: Fields) =>
        fields.u16(VERSION, flags, 0, 0, 0).u32(crc, data.length, data.length).u16(name.length, 0);
      files.push(about(new Fields(LOCAL.size).u32(LOCAL.signature)).bytes, name, data);
      const entry = about(new Fields(CENTRAL.size).u32(CENTRAL.signature).u16(VERSION));
      directory.push(entry.u16(0, 0, 0).u32(0, offset).bytes, name);
      offset += LOCAL.size + name.length + data.length;
    }
    const count = this.entries.length;
    const end = new Fields(END.size)
      .u32(END.signature)
      .u16(0, 0, count, count)
      .u32(this.directoryLength, offset)
      .u16(0);
    return new Blob([...files, ...directory, end.bytes], { type: 'application/zip' });
  }
}

/** The entries of a zip file by name, as long as none is compressed. */
export function readStoredZip(bytes: Bytes): Map<string, Bytes> {
  const view = viewOf(bytes);
  // The end record comes last, but a comment may follow it.
  let end = bytes.length - END.size;
  while (end >= 0 && view.getUint32(end, true) !== END.signature) end -= 1;
  if (end < 0) throw new Error('Not a valid .quorvel.zip project file');

  const entries = new Map<string, Bytes>();
  let at = view.getUint32(end + 16, true);
  for (let left = view.getUint16(end + 10, true); left > 0; left -= 1) {
    if (view.getUint32(at, true) !== CENTRAL.signature) throw new Error('Corrupt project archive');
    if (view.getUint16(at + 10, true) !== 0) throw new Error('Compressed project archives are not supported');
    const size = view.getUint32(at + 20, true);
    const nameLength = view.getUint16(at + 28, true);
    const name = new TextDecoder().decode(bytes.subarray(at + CENTRAL.size, at + CENTRAL.size + nameLength));
    const file = view.getUint32(at + 42, true);
    const data = file + LOCAL.size + view.getUint16(file + 26, true) + view.getUint16(file + 28, true);
    if (data + size > bytes.length) throw new Error('Corrupt project archive');
    entries.set(name, bytes.subarray(data, data + size));
    at += CENTRAL.size + nameLength + view.getUint16(at + 30, true) + view.getUint16(at + 32, true);
  }
  return entries;
}
