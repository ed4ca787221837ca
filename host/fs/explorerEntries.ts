// Creating and renaming entries by names that the user types. Nothing is ever overwritten; a failure's message is one
// of the codes that the page knows.
import { constants } from 'node:fs';
import { copyFile, link, lstat, mkdir, rename, unlink, writeFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { errorCode } from '../errorCode';
import { isWithin } from './pathScope';

// biome-ignore lint/suspicious/noControlCharactersInRegex: control characters are what it refuses
const FORBIDDEN_CHARACTERS = /[<>:"/\\|?*\u0000-\u001f]/;
const DEVICE_NAME = /^(con|prn|aux|nul|com[1-9]|lpt[1-9])(\..*)?$/is;

/** One policy for every system, so that a project can move between them. */
export function validateExplorerName(name: string): void {
  const refused = name === '' || /[. ]$/.test(name) || FORBIDDEN_CHARACTERS.test(name) || DEVICE_NAME.test(name);
  if (refused) throw new Error('INVALID_NAME');
}

/** A link that points nowhere takes its name too. */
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

export async function renameExplorerEntry(
  source: string,
  target: string,
  platform: NodeJS.Platform = process.platform,
): Promise<void> {
  validateExplorerName(basename(target));
  if (source === target) return;
  const entry = await lstat(source);
  if (entry.isSymbolicLink()) throw new Error('LINK_SKIPPED');
  const looseNames = platform === 'win32' || platform === 'darwin';
  if (looseNames && looseForm(source) === looseForm(target)) {
    // A look-up that takes both names for the same finds the entry itself under its new one.
    if (!(await isSameEntry(source, target))) await assertVacant(target);
    return rename(source, target);
  }
  if (entry.isDirectory() && isWithin(source, target, platform)) throw new Error('INVALID_DESTINATION');
  await assertVacant(target);
  if (entry.isFile()) await moveFile(source, target);
  else await rename(source, target);
}

/** Without letter case, and with "한" as one character whether or not the system has taken it apart. */
const looseForm = (path: string): string => path.normalize().toLowerCase();

async function isSameEntry(one: string, other: string): Promise<boolean> {
  const [a, b] = await Promise.all([one, other].map((path) => lstat(path, { bigint: true }).catch(() => null)));
  return Boolean(a && b && a.dev === b.dev && a.ino === b.ino);
}

async function moveFile(source: string, target: string): Promise<void> {
  // Unlike a rename, a hard link fails when a file has appeared at the target meanwhile. It isn't to be had across
  // volumes, nor on every file system; a copy that refuses an existing target then does the same.
  await link(source, target).catch(() => copyFile(source, target, constants.COPYFILE_EXCL));
  try {
    await unlink(source);
  } catch (error) {
    await unlink(target);
    throw error;
  }
}
