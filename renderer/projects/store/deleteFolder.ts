import type { ScopedFileSystem } from '../../app/core/ports/scopedFileSystem';
import { joinStorePath } from '../model/files/paths';

/** What proves whose folder it is goes last, so that a removal that was cut off can be taken up again. */
export async function deleteFolder(fs: ScopedFileSystem, folder: string, proof: string): Promise<void> {
  for (const { name } of await fs.listDir(folder)) {
    const path = joinStorePath(folder, name);
    if (path !== proof) await fs.delete(path);
  }
  await fs.delete(folder);
}
