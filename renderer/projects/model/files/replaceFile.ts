import type { ScopedFileSystem, TextContents } from '../../../core/ports/scopedFileSystem';

let written = 0;

/** How the names begin that `temporaryPath` gives. */
export const temporaryPrefix = (path: string): string => `${path}.tmp-`;

/** A name beside the file that no other write uses, and that no listing takes for a record. */
export function temporaryPath(path: string): string {
  written += 1;
  return `${temporaryPrefix(path)}${Date.now()}-${written}`;
}

/**
 * Atomic: wherever it is interrupted, the file has its old or its new contents. `check` is the last to refuse: it gets the
 * new ones as a temporary file.
 */
export function replaceFile(
  fs: ScopedFileSystem,
  path: string,
  contents: TextContents,
  check?: (temporary: string) => Promise<void>,
): Promise<void> {
  return replaceFiles(fs, [{ path, contents }], check);
}

interface NewContents {
  path: string;
  contents: TextContents;
}

/** Writes all before it replaces the first: a disk that is full or can't be written changes none of them. */
export async function replaceFiles(
  fs: ScopedFileSystem,
  files: readonly NewContents[],
  check?: (temporary: string) => Promise<void>,
): Promise<void> {
  const temporaries: string[] = [];
  try {
    for (const { path, contents } of files) {
      const temporary = temporaryPath(path);
      temporaries.push(temporary);
      await fs.writeTextFile(temporary, contents);
    }
    for (const temporary of temporaries) await check?.(temporary);
    for (const [index, { path }] of files.entries()) await fs.rename(temporaries[index] as string, path);
  } catch (failure) {
    for (const temporary of temporaries) await fs.delete(temporary).catch(() => {});
    throw failure;
  }
}
