import { errorMessage } from '../../../shared/errorMessage';
import { codeFilePath } from '../model/codePaths';
import type { ExplorerFileSystem } from '../model/codeServices';
import { readSourceFile } from '../services/readSourceFile';
import { applyUnifiedPatches, type PatchedFile, type ProposedChange } from './applyUnifiedPatches';
import { patchTarget } from './patchPaths';

interface Folder {
  fs: ExplorerFileSystem;
  rootPath: string;
}

/** Texts by the target of their path; null for no file. */
type Texts = ReadonlyMap<string, string | null>;

/**
 * Makes all changes in the files of a code folder, or none. Everything is known before the first file is written; one that
 * can't be written gives the others their earlier texts back. Gives one result for each change.
 */
export async function patchFolder(
  { fs, rootPath }: Folder,
  changes: readonly ProposedChange[],
  /** The last chance to refuse: it runs right before the first write. */
  beforeWriting: () => Promise<void> = async () => {},
): Promise<PatchedFile[]> {
  const earlier = await readTargets({ fs, rootPath }, changes);
  const files = [...earlier].flatMap(([path, content]) => (content === null ? [] : { path, content }));
  const results = applyUnifiedPatches(changes, files);
  await beforeWriting();
  await new FolderUpdate({ fs, rootPath }, earlier).write(outcomeOf(results));
  return results;
}

async function readTargets({ fs, rootPath }: Folder, changes: readonly ProposedChange[]): Promise<Texts> {
  const texts = new Map<string, string | null>();
  for (const target of new Set(changes.map(({ path }) => patchTarget(path)))) {
    const path = codeFilePath(rootPath, target);
    const { text, readonlyReason } = (await fs.exists(path)) ? await readSourceFile(fs, path) : { text: null };
    if (readonlyReason === 'encoding') throw new Error(`File is not UTF-8 text: ${target}.`);
    if (readonlyReason === 'size') throw new Error(`File is too large to patch: ${target}.`);
    texts.set(target, text);
  }
  return texts;
}

/** What becomes of each file in the end: nobody may find it between two changes. */
function outcomeOf(results: readonly PatchedFile[]): Texts {
  const texts = new Map<string, string | null>();
  for (const { path, content = null } of results) {
    const target = patchTarget(path);
    // The last change says when it is the file's turn.
    texts.delete(target);
    texts.set(target, content);
  }
  return texts;
}

class FolderUpdate {
  private readonly madeFolders: string[] = [];

  constructor(
    private readonly folder: Folder,
    private readonly earlier: Texts,
  ) {}

  async write(texts: Texts): Promise<void> {
    const written: string[] = [];
    for (const [target, text] of texts) {
      if (text === this.earlier.get(target)) continue;
      try {
        await this.put(target, text);
        written.push(target);
      } catch (failure) {
        await this.restore(written, target);
        throw failure;
      }
    }
  }

  private async put(target: string, text: string | null): Promise<void> {
    const { fs, rootPath } = this.folder;
    const path = codeFilePath(rootPath, target);
    if (text === null) return fs.delete(path);
    await this.makeParents(target);
    await fs.writeFile(path, text);
  }

  private async makeParents(target: string): Promise<void> {
    const { fs, rootPath } = this.folder;
    const names = target.split('/').slice(0, -1);
    for (const place of names.keys()) {
      const folder = codeFilePath(rootPath, names.slice(0, place + 1).join('/'));
      if (await fs.exists(folder)) continue;
      await fs.mkdir(folder);
      this.madeFolders.unshift(folder);
    }
  }

  private async restore(written: readonly string[], failed: string): Promise<void> {
    // What can't be written can't be restored either, and so has its earlier text.
    const lost = await this.putBack([...written, failed]);
    await this.removeMadeFolders();
    // A folder may have stood where a file belongs.
    const failures = await this.putBack([...lost.keys()].filter((target) => target !== failed));
    if (failures.size > 0) {
      const reasons = [...failures].map(([target, failure]) => `${target} (${errorMessage(failure)})`);
      throw new Error(`Could not restore ${reasons.join(', ')}.`);
    }
  }

  /** In the order of the patch. Gives the failures: none keeps another file from its text. */
  private async putBack(targets: readonly string[]): Promise<Map<string, unknown>> {
    const failures = new Map<string, unknown>();
    for (const target of targets) {
      await this.put(target, this.earlier.get(target) ?? null).catch((error: unknown) => failures.set(target, error));
    }
    return failures;
  }

  private async removeMadeFolders(): Promise<void> {
    const { fs } = this.folder;
    for (const folder of this.madeFolders) {
      const entries = await fs.listDir(folder).catch(() => null);
      if (entries?.length === 0) await fs.delete(folder).catch(() => {});
    }
  }
}
