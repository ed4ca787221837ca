import type { ScopedFileSystem } from '../../../core/ports/scopedFileSystem';

const DEEPEST = 2;

export interface ListedFile {
  path: string;
  name: string;
  size: number;
}

/** The files of the folder and of two levels below it, without hidden ones, in the order of the listing. */
export async function listFilesRecursively(fs: ScopedFileSystem, folder: string, depth = 0): Promise<ListedFile[]> {
  if (depth > DEEPEST) return [];
  const entries = (await fs.listDir(folder)).filter(({ name }) => !name.startsWith('.'));
  const files = await Promise.all(
    entries.map(async ({ path, name, kind }) =>
      kind === 'directory'
        ? listFilesRecursively(fs, path, depth + 1)
        : [{ path, name, size: (await fs.stat(path)).size }],
    ),
  );
  return files.flat();
}
