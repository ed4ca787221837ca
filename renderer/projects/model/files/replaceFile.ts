import type { ScopedFileSystem } from '../../../core/ports/scopedFileSystem';

let written = 0;

/** A name beside the file that no other write uses, and that no listing takes for a record. */
export function temporaryPath(path: string): string {
  written += 1;
  return `${path}.tmp-${Date.now()}-${written}`;
}

/** Wherever it is cut off, the file has its earlier or its new contents. */
export async function replaceFile(fs: ScopedFileSystem, path: string, contents: string): Promise<void> {
  const temporary = temporaryPath(path);
  try {
    await fs.writeTextFile(temporary, contents);
    await fs.rename(temporary, path);
  } catch (failure) {
    await fs.delete(temporary).catch(() => {});
    throw failure;
  }
}
