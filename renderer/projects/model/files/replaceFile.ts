import type { ScopedFileSystem, TextContents } from '../../../core/ports/scopedFileSystem';
import { whileAway } from './whileAway';

let written = 0;

/** How the names begin that `temporaryPath` gives. */
export const temporaryPrefix = (path: string): string => `${path}.tmp-`;

/** A name beside the file that no other write uses, and that no listing takes for a record. */
export function temporaryPath(path: string): string {
  written += 1;
  return `${temporaryPrefix(path)}${Date.now()}-${written}`;
}

/** Gets the new contents as a temporary file, and fails where the present ones must not be replaced. */
export type CheckShared = (temporary: string) => Promise<void>;

/**
 * Atomic: wherever it is interrupted, the file has its old or its new contents. A file that other computers replace too
 * needs a `check`.
 */
export async function replaceFile(
  fs: ScopedFileSystem,
  path: string,
  contents: TextContents,
  check?: CheckShared,
): Promise<void> {
  if (!check) return replaceFiles(fs, [{ path, contents }]);
  const temporary = temporaryPath(path);
  try {
    await fs.writeTextFile(temporary, contents);
    await inTurn(fs, path, temporary, async (next) => {
      await check(next);
      await fs.rename(next, path);
    });
  } catch (failure) {
    await fs.delete(temporary).catch(() => {});
    throw failure;
  }
}

/**
 * One computer after another: the new contents wait under a name that only one of them can have, so nobody else replaces
 * the file before `replace` has ended.
 */
export async function inTurn(
  fs: ScopedFileSystem,
  path: string,
  temporary: string,
  replace: (next: string) => Promise<void>,
): Promise<void> {
  const next = `${temporaryPrefix(path)}next`;
  let isOwn = false;
  await whileAway(async () => {
    isOwn = await fs.moveToNew(temporary, next);
    return !isOwn;
  });
  // What lies there for so long was left by a power cut.
  if (!isOwn) await fs.rename(temporary, next);
  try {
    await replace(next);
  } catch (failure) {
    await fs.delete(next).catch(() => {});
    throw failure;
  }
}

interface NewContents {
  path: string;
  contents: TextContents;
}

/** Writes all before it replaces the first: a disk that is full or can't be written changes none of them. */
export async function replaceFiles(fs: ScopedFileSystem, files: readonly NewContents[]): Promise<void> {
  const temporaries: string[] = [];
  try {
    for (const { path, contents } of files) {
      const temporary = temporaryPath(path);
      temporaries.push(temporary);
      await fs.writeTextFile(temporary, contents);
    }
    for (const [index, { path }] of files.entries()) await fs.rename(temporaries[index] as string, path);
  } catch (failure) {
    for (const temporary of temporaries) await fs.delete(temporary).catch(() => {});
    throw failure;
  }
}
