import { safeFolderName, singleName, splitFileExtension } from './fileNames';
import { joinPath } from './paths';

/** Finds names that nothing has yet: "hero.png", then "hero (2).png", "hero (3).png" and so on. */

type Test = (candidate: string) => Promise<boolean>;

async function firstFree(isTaken: Test, candidate: (suffix: string) => string): Promise<string> {
  let free = candidate('');
  for (let n = 2; await isTaken(free); n += 1) free = candidate(` (${n})`);
  return free;
}

export function uniqueFilePath(exists: Test, folder: string, fileName: string): Promise<string> {
  const { base, extension } = splitFileExtension(singleName(fileName));
  return firstFree(exists, (suffix) => joinPath(folder, base + suffix + extension));
}

export function uniqueFolderPath(exists: Test, parentFolder: string, name: string): Promise<string> {
  return firstFree(exists, (suffix) => joinPath(parentFolder, name + suffix));
}

/** A folder name for the record's name. The record's own folder, under its current name, counts as free. */
export async function uniqueMirrorName(name: string, isTaken: Test, currentName?: string): Promise<string> {
  const wanted = safeFolderName(name);
  return firstFree(
    async (candidate) => candidate !== currentName && isTaken(candidate),
    (suffix) => wanted + suffix,
  );
}
