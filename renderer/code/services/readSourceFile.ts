import type { ExplorerFileSystem } from '../model/codeServices';
import type { OpenFile } from '../model/openFile';

/** Larger files aren't read as text. */
export const MAX_SOURCE_BYTES = 20 * 1024 * 1024;

/** A file as a text. Where it has a reason, writing the text would destroy the file. */
export interface SourceFile extends Pick<OpenFile, 'readonlyReason'> {
  text: string;
}

// A byte order mark is a part of the text, or saving would remove it.
const strict = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true });
const lenient = new TextDecoder('utf-8', { ignoreBOM: true });

export function decodeSource(bytes: Uint8Array): SourceFile {
  try {
    return { text: strict.decode(bytes) };
  } catch {
    return { text: lenient.decode(bytes), readonlyReason: 'encoding' };
  }
}

/** Fails when the file can't be read at all. */
export async function readSourceFile(
  fs: Pick<ExplorerFileSystem, 'stat' | 'readBytes'>,
  path: string,
): Promise<SourceFile> {
  if ((await fs.stat(path)).size > MAX_SOURCE_BYTES) return { text: '', readonlyReason: 'size' };
  return decodeSource(await fs.readBytes(path));
}
