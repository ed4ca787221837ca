// Where the texts of a code folder lie: on the disk, or without one in the tree.
import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { isPreviewableImage, readImagePreview } from '../assets/imagePreview';
import { findExplorerNode } from '../explorer/explorerTree';
import type { ProjectTree } from '../explorer/projectTree';
import type { LanguageSession } from '../language/languageSession';
import { pathBaseName } from '../model/codePaths';
import type { ExplorerFileSystem } from '../model/codeServices';
import { readSourceFile } from '../services/readSourceFile';
import type { TextFiles } from '../texts/folderTexts';
import { binaryTypeOf } from './sourceFileTypes';

/** Beside those of `binaryTypeOf`, which agents get: what else lies in the folders of games. */
const OTHER_BINARIES = /\.(ttf|otf|woff2?|res|scn|ctex|pck|dll|so|dylib|exe|zip|blend|psd|kra|aseprite|mp4|ogv|webm)$/i;

/** Pictures without a preview open as texts all the same. */
function holdsNoText(name: string): boolean {
  const type = binaryTypeOf(name);
  return type === null ? OTHER_BINARIES.test(name) : !type.startsWith('image/');
}

export const textsOnDisk = (
  fs: ExplorerFileSystem,
  pictures: Pick<ScopedFileSystem, 'stat' | 'readFileBase64'>,
  prepareRoot: () => Promise<void>,
): TextFiles => ({
  read: async ({ id, name }) => {
    if (isPreviewableImage(name)) return { text: '', previewSrc: await readImagePreview(pictures, id, name) };
    return holdsNoText(name) ? { text: '', readonlyReason: 'type' } : readSourceFile(fs, id);
  },
  write: async (id, text) => {
    // The folder for code may have been deleted, and is made again; the project's own never is.
    await prepareRoot();
    await fs.writeFile(id, text);
  },
  exists: (id) => fs.exists(id),
  stateOf: async (id) => {
    const { modifiedAtMs, size } = await fs.stat(id);
    return `${modifiedAtMs}:${size}`;
  },
});

export function textsInTree(tree: ProjectTree): TextFiles {
  const textOf = (id: string) => findExplorerNode(tree.tree, id)?.content ?? '';
  return {
    read: async ({ id }) => ({ text: textOf(id) }),
    write: async (id, text) => tree.keepText(id, text),
    exists: async (id) => findExplorerNode(tree.tree, id) !== null,
    stateOf: async (id) => textOf(id),
  };
}

/** The same file system, but `project.godot` is written in turn with the engine, which writes it too. */
export function besideEngines(fs: ExplorerFileSystem, language: () => LanguageSession): ExplorerFileSystem {
  const writeFile = async (path: string, text: string) => {
    const write = () => fs.writeFile(path, text);
    if (pathBaseName(path) !== 'project.godot') return write();
    await language().writeProjectFile((await fs.stat(path)).modifiedAtMs, write);
  };
  return new Proxy(fs, {
    get: (_, name) => {
      const own: unknown = Reflect.get(fs, name);
      return name === 'writeFile' ? writeFile : typeof own === 'function' ? own.bind(fs) : own;
    },
  });
}
