import type { ScopedFileSystem } from '../../../core/ports/scopedFileSystem';
import { portableName, safeFolderName, splitFileExtension } from './fileNames';
import { joinPath, joinStorePath } from './paths';

/** Finds names that nothing has yet: "hero.png", then "hero (2).png", "hero (3).png" and so on. */

type Test = (candidate: string) => Promise<boolean>;

async function firstFree(isTaken: Test, candidate: (suffix: string) => string): Promise<string> {
  let free = candidate('');
  for (let n = 2; await isTaken(free); n += 1) free = candidate(` (${n})`);
  return free;
}

export function uniqueFilePath(exists: Test, folder: string, fileName: string): Promise<string> {
  const { base, extension } = splitFileExtension(portableName(fileName));
  return firstFree(exists, (suffix) => joinPath(folder, base + suffix + extension));
}

export function uniqueFolderPath(exists: Test, parentFolder: string, name: string): Promise<string> {
  return firstFree(exists, (suffix) => joinPath(parentFolder, name + suffix));
}

/**
 * Tests the names in a folder. Where one is taken, hundreds of the same kind may be: the folder is then listed once, and
 * the disk is asked only about names that are not among them. Whoever finds a free name takes it.
 */
export function takenNames(fs: Pick<ScopedFileSystem, 'exists' | 'listDir'>, folder: string): Test {
  const keyOf = (name: string) => name.normalize().toLowerCase();
  let listed: Set<string> | null = null;
  return async (name) => {
    if (listed?.has(keyOf(name))) return true;
    const isTaken = await fs.exists(joinStorePath(folder, name));
    if (isTaken) listed ??= new Set((await fs.listDir(folder)).map((entry) => keyOf(entry.name)));
    listed?.add(keyOf(name));
    return isTaken;
  };
}

/** A folder name for the record's name. The record's own folder, under its current name, counts as free. */
export async function uniqueMirrorName(name: string, isTaken: Test, currentName?: string): Promise<string> {
  const wanted = safeFolderName(name);
  return firstFree(
    async (candidate) => candidate !== currentName && isTaken(candidate),
    (suffix) => wanted + suffix,
  );
}
