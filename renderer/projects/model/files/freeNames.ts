import type { ScopedFileSystem } from '../../../core/ports/scopedFileSystem';
import { portableName, safeFolderName, splitFileExtension } from './fileNames';
import { joinPath, joinStorePath } from './paths';

/** Finds names that nothing has yet: "hero.png", then "hero (2).png", "hero (3).png" and so on. */

type Test<Candidate = string> = (candidate: Candidate) => Promise<boolean>;

async function firstFree<Candidate>(
  isTaken: Test<Candidate>,
  candidate: (suffix: string) => Candidate,
): Promise<Candidate> {
  let free = candidate('');
  for (let n = 2; await isTaken(free); n += 1) free = candidate(` (${n})`);
  return free;
}

/** One number for all of them: files that belong together are found together. */
export function uniqueFilePaths(
  isTaken: Test<string[]>,
  folder: string,
  fileNames: readonly string[],
): Promise<string[]> {
  const names = fileNames.map((fileName) => splitFileExtension(portableName(fileName)));
  return firstFree(isTaken, (suffix) =>
    names.map(({ base, extension }) => joinPath(folder, base + suffix + extension)),
  );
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
