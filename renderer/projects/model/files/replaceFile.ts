import type { ScopedFileSystem, TextContents } from '../../../core/ports/scopedFileSystem';
import { waitWhile } from './waitWhile';

/** Begins anywhere, since other computers may write the same file at the same moment. */
let written = Math.floor(Math.random() * 1_000_000_000);

/** How the names begin that `temporaryPath` gives. */
export const temporaryPrefix = (path: string): string => `${path}.tmp-`;

/** A name beside the file that no other write uses, and that no listing takes for a record. */
export function temporaryPath(path: string): string {
  written += 1;
  return `${temporaryPrefix(path)}${Date.now()}-${written}`;
}

/** Atomic: wherever it is interrupted, the file has its old or its new contents. */
export const replaceFile = (fs: ScopedFileSystem, path: string, contents: TextContents): Promise<void> =>
  replaceFiles(fs, [{ path, contents }]);

/** Changes with the file's contents; null when there is no file. */
export async function fileVersion(fs: Pick<ScopedFileSystem, 'stat'>, path: string): Promise<string | null> {
  const { exists, size, modifiedAtMs } = await fs.stat(path);
  return exists ? `${modifiedAtMs} ${size}` : null;
}

/** Another computer has written the file since it was read. What was to be written lacks their changes. */
export class StaleFileError extends Error {}

/**
 * Compare and swap, for a file that other computers replace too: fails with a `StaleFileError` unless the file still has
 * the `known` version, and gives the new one.
 *
 * The file with the new contents is the lock: only one computer can have it under that name.
 */
export async function replaceShared(
  fs: ScopedFileSystem,
  path: string,
  contents: TextContents,
  known: string | null,
  putInPlace: (next: string) => Promise<unknown> = (next) => fs.rename(next, path),
): Promise<string | null> {
  const temporary = temporaryPath(path);
  const next = `${temporaryPrefix(path)}next`;
  try {
    await fs.writeTextFile(temporary, contents);
    while (!(await fs.moveToNew(temporary, next))) await waitForTurn(fs, next);
  } catch (failure) {
    await fs.delete(temporary).catch(() => {});
    throw failure;
  }
  const version = await fileVersion(fs, next);
  try {
    if ((await fileVersion(fs, path)) !== known) throw new StaleFileError();
    await putInPlace(next);
    return version;
  } catch (failure) {
    // The disk took so long that another computer has gone ahead.
    if ((await fileVersion(fs, next)) !== version) throw new StaleFileError();
    await fs.delete(next).catch(() => {});
    throw failure;
  }
}

/** Ends when the lock has another owner or none. A stale one, as a power cut leaves it, is removed after five seconds. */
async function waitForTurn(fs: ScopedFileSystem, next: string): Promise<void> {
  const version = await fileVersion(fs, next);
  const isSame = async () => version !== null && (await fileVersion(fs, next)) === version;
  await waitWhile(isSame);
  if (await isSame()) await fs.delete(next);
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
