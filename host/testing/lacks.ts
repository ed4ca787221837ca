// What the system that runs the tests doesn't have. Tests that need it are skipped there, by `it.skipIf(lacks.…)`.
import { lstatSync, mkdtempSync, rmSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

const windows = process.platform === 'win32';
/** Wine runs programs for Windows on other systems, with a few things missing. */
const wine = process.env.WINEHOMEDIR !== undefined;

export const lacks = {
  /** Windows has no bash and no mkfifo, and a script's first line doesn't make it a program. */
  unixPrograms: windows,
  /** Only administrators of Windows may make them. In Wine they are made without an error, and aren't there. */
  links: windows && !canLink(),
  /** Windows knows no owner, group and others, nor replaces a file while somebody reads it. */
  permissions: windows,
  /** Windows has one language for all programs. */
  languageByEnvironment: windows,
  /** Chromium tells its process and its end by a link in its profile, but not on Windows. */
  browserLock: windows,
  /** The shell of a pseudo-terminal ends at once in Wine. */
  terminals: wine,
  /** In Wine two programs can listen on one named pipe. */
  ownPipes: wine,
  /** In Wine a change of letter case alone does nothing. */
  changesOfCase: wine,
  /** In Wine each change in a folder moves the time at which it was made. */
  creationTimes: wine,
  /** Windows keeps a folder in its place while a file in it is open, Wine doesn't. */
  heldFolders: wine,
};

function canLink(): boolean {
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-link-'));
  try {
    symlinkSync(folder, join(folder, 'link'));
    lstatSync(join(folder, 'link'));
    return true;
  } catch {
    return false;
  } finally {
    rmSync(folder, { recursive: true });
  }
}
