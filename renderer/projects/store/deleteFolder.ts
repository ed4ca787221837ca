import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { isAtOrBelow, joinStorePath } from '../model/files/paths';

/** The file that proves whose folder it is goes last, so that a removal that was cut off can be taken up again. */
export async function deleteFolder(fs: ScopedFileSystem, folder: string, proof: string): Promise<void> {
  await clearAround(fs, folder, proof);
  await fs.delete(folder);
}

async function clearAround(fs: ScopedFileSystem, folder: string, proof: string): Promise<void> {
  for (const { name } of await fs.listDir(folder)) {
    const path = joinStorePath(folder, name);
    if (!isAtOrBelow(proof, path)) await deleteEntry(fs, path);
    else if (path !== proof) await clearAround(fs, path, proof);
  }
}

async function deleteEntry(fs: ScopedFileSystem, path: string): Promise<void> {
  try {
    await fs.delete(path);
  } catch (failure) {
    // The host follows links, and doesn't even look at what lies outside. Such a link goes with the folder around it.
    const isLinkOut = await fs.exists(path).then(
      () => false,
      () => true,
    );
    if (!isLinkOut) throw failure;
  }
}
