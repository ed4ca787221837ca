import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { safeFileName } from '../../projects/model/files/fileNames';
import { comparablePath } from '../../projects/model/files/paths';
import { TaskChains } from '../../projects/model/files/taskChains';
import { writeNewFile } from '../../projects/results/writeNewFile';
import type { ProjectAsset } from '../model/projectAsset';

function isInsideFolder(path: string, folder: string): boolean {
  const [inner, outer] = [comparablePath(path), `${comparablePath(folder)}/`];
  return inner.startsWith(outer) && !inner.slice(outer.length).split('/').includes('..');
}

/** Copies what a plugin made to where game code finds it, and gives the copy's path. */
async function copyAssetIntoProject(
  fs: ScopedFileSystem,
  asset: ProjectAsset,
  projectRoot: string | null | undefined,
  codeRoot: string,
  folder: string,
): Promise<string> {
  await fs.registerProjectRoot(codeRoot);
  if (projectRoot) await fs.registerProjectRoot(projectRoot);
  const isCodeRoot = comparablePath(folder) === comparablePath(codeRoot);
  if (!isCodeRoot && !isInsideFolder(folder, codeRoot)) {
    throw new Error('Target folder is outside the code project.');
  }
  if (isCodeRoot && !(await fs.exists(folder))) await fs.mkdir(folder);
  if (!(await fs.stat(folder)).isDirectory) throw new Error('Target folder no longer exists.');

  const { localPath, url, code } = asset;
  // Histories are shared with the project, and so untrusted: a path in one never reaches a file outside the project.
  const ownFile =
    localPath && projectRoot && isInsideFolder(localPath, projectRoot) && (await fs.stat(localPath)).isFile
      ? localPath
      : null;
  if (!ownFile && !url && !code) throw new Error('The original asset file is unavailable.');
  return writeNewFile(fs, { folder, name: safeFileName(asset.name, 'asset') }, async (path) => {
    if (ownFile) return fs.copyFile(ownFile, path);
    if (url) return fs.downloadToFile(url, path);
    return fs.writeTextFile(path, code ?? '');
  });
}

const copies = new TaskChains();

/** Copies into one folder run one after another. */
export const queueAssetCopy: typeof copyAssetIntoProject = (fs, asset, projectRoot, codeRoot, folder) =>
  copies.run(comparablePath(folder), () => copyAssetIntoProject(fs, asset, projectRoot, codeRoot, folder));
