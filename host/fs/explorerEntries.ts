// Creating and renaming entries by names that the user types. Nothing is ever overwritten; a failure's message is one
// of the codes that the page knows.
import { lstat, mkdir, writeFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { errorCode } from '../../shared/errorCode';
import { copyToNewFile, moveToNewFile } from './partialFile';
import { isWithin } from './pathScope';
import { remove, replace } from './retry';

// biome-ignore lint/suspicious/noControlCharactersInRegex: control characters are what it refuses
const FORBIDDEN_CHARACTERS = /[<>:"/\\|?*\u0000-\u001f]/;
const DEVICE_NAME = /^(con|prn|aux|nul|com[1-9]|lpt[1-9])(\..*)?$/is;

/** One policy for every system, so that a project can move between them. */
export function validateExplorerName(name: string): void {
  const refused = name === '' || /[. ]$/.test(name) || FORBIDDEN_CHARACTERS.test(name) || DEVICE_NAME.test(name);
  if (refused) throw new Error('INVALID_NAME');
}

/** A dangling link takes its name too. */
async function assertVacant(target: string): Promise<void> {
  try {
    await lstat(target);
  } catch (error) {
    if (errorCode(error) === 'ENOENT') return;
    throw error;
  }
  throw new Error('NAME_CONFLICT');
}

export async function createExplorerEntry(target: string, kind: unknown): Promise<void> {
  validateExplorerName(basename(target));
  await assertVacant(target);
  if (kind === 'folder') await mkdir(target);
  else if (kind === 'file') await writeFile(target, '', { flag: 'wx' });
  else throw new Error('INVALID_KIND');
}

interface RenameOptions {
  platform?: NodeJS.Platform;
  /** The paths by which both entries are reached, where these are others (`HeldEntry`). */
  from?: string;
  to?: string;
}

export async function renameExplorerEntry(
  source: string,
  target: string,
  { platform = process.platform, from = source, to = target }: RenameOptions = {},
): Promise<void> {
  validateExplorerName(basename(target));
  if (source === target) return;
  const entry = await lstat(from);
  if (entry.isSymbolicLink()) throw new Error('LINK_SKIPPED');
  const looseNames = platform === 'win32' || platform === 'darwin';
  if (looseNames && looseForm(source) === looseForm(target)) {
    // Where letter case doesn't count, the new name finds the entry itself.
    if (!(await isSameEntry(from, to))) await assertVacant(to);
    return replace(from, to);
  }
  if (entry.isDirectory() && isWithin(source, target, platform)) throw new Error('INVALID_DESTINATION');
  await assertVacant(to);
  if (entry.isFile()) await moveFile(from, to);
  else await replace(from, to);
}

/** Ignores letter case and Unicode normalisation: macOS may store "한" decomposed. */
const looseForm = (path: string): string => path.normalize().toLowerCase();

async function isSameEntry(one: string, other: string): Promise<boolean> {
  const [a, b] = await Promise.all([one, other].map((path) => lstat(path, { bigint: true }).catch(() => null)));
  return Boolean(a && b && a.dev === b.dev && a.ino === b.ino);
}

async function moveFile(source: string, target: string): Promise<void> {
  try {
    await moveToNewFile(source, target);
  } catch (error) {
    if (errorCode(error) !== 'EXDEV') throw error;
    await copyToNewFile(source, target);
    await remove(source).catch(async (failure: unknown) => {
      await remove(target);
      throw failure;
    });
  }
}
