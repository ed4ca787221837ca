import { z } from 'zod';
import { errorMessage } from '../../../shared/errorMessage';
import { plainRefusal } from '../../../shared/systemRefusal';
import { codeFilePath } from '../model/codePaths';
import type { ExplorerFileSystem } from '../model/codeServices';
import { decodeSource, MAX_SOURCE_BYTES } from '../services/readSourceFile';
import { keepLineEnds } from '../texts/lineEnds';
import { applyNextPatch, type PatchedFile, type ProposedChange } from './applyUnifiedPatches';
import { assertAllFit } from './assertAllFit';
import { patchTarget } from './patchPaths';
import { ChangedSinceError, UnifiedPatchError } from './unifiedPatchError';

interface Folder {
  fs: ExplorerFileSystem;
  rootPath: string;
}

/** Texts by the target of their path; null for no file. */
type Texts = ReadonlyMap<string, string | null>;

/** What a patch makes of a folder, by targets, in the order in which it is written. */
export const FolderUpdate = z.object({
  files: z.array(z.object({ target: z.string(), earlier: z.string().nullable(), patched: z.string().nullable() })),
  /** The inner ones first. */
  newFolders: z.array(z.string()),
});
export type FolderUpdate = z.infer<typeof FolderUpdate>;

/** The rollback has failed: some files hold the patch's text, others their own. */
export class HalfPatchedError extends Error {
  override readonly name = 'HalfPatchedError';
  /** It may pass: the next patch rolls back first. */
  readonly code = 'HALF_PATCHED';
}

/**
 * Patches the files of a code folder atomically: all changes or none. Everything is known before the first file is
 * written; when one can't be written, or another program has written it meanwhile, the others get their earlier texts
 * back. Gives one result for each change.
 */
export async function patchFolder(
  folder: Folder,
  changes: readonly ProposedChange[],
  /** The last chance to refuse: it runs right before the first write. */
  beforeWriting: (update: FolderUpdate) => Promise<void> = async () => {},
): Promise<PatchedFile[]> {
  const earlier = new Map<string, string | null>();
  const texts = new Map<string, string>();
  const results: PatchedFile[] = [];
  await assertAllFit(changes, async (change) => {
    const target = patchTarget(change.path);
    if (!earlier.has(target)) {
      const text = await readTarget(folder, target);
      earlier.set(target, text);
      if (text !== null) texts.set(target, text);
    }
    const result = applyNextPatch(change, texts);
    const before = earlier.get(target);
    results.push(before && result.content ? { ...result, content: keepLineEnds(before, result.content) } : result);
  });
  const update = await planUpdate(folder, earlier, outcomeOf(results));
  await beforeWriting(update);
  try {
    for (const file of update.files) {
      // Another program may have written it since it was read.
      if (!(await holds(folder, file.target, file.earlier))) {
        await assertAllFit(changes, ({ path }) => {
          if (patchTarget(path) === file.target) throw new ChangedSinceError();
        });
      }
      await put(folder, file.target, file.patched);
    }
  } catch (failure) {
    await takeBackUpdate(folder, update);
    throw failure;
  }
  return results;
}

/** Rolls an update back: files get their earlier texts, if they still hold what the patch has put there. */
export async function takeBackUpdate(folder: Folder, { files, newFolders }: FolderUpdate): Promise<void> {
  const failures: string[] = [];
  // A file may stand where the patch has had a folder, or the other way round: the last change goes first.
  for (const { target, earlier, patched } of files.toReversed()) {
    try {
      if (await holds(folder, target, patched)) await put(folder, target, earlier);
    } catch (failure) {
      // The rollback goes on with the other files.
      failures.unshift(`${target} (${plainRefusal(errorMessage(failure))})`);
    }
    await removeEmpty(folder, newFolders);
  }
  if (failures.length > 0) throw new HalfPatchedError(`Could not restore ${failures.join(', ')}.`);
}

async function readTarget({ fs, rootPath }: Folder, target: string): Promise<string | null> {
  const path = codeFilePath(rootPath, target);
  const { exists, size } = await fs.stat(path);
  if (!exists) return null;
  if (size > MAX_SOURCE_BYTES) throw new UnifiedPatchError(`File is too large to patch: ${target}.`);
  const { text, readonlyReason } = decodeSource(await fs.readBytes(path));
  if (readonlyReason) throw new UnifiedPatchError(`File is not UTF-8 text: ${target}.`);
  return text;
}

async function holds(folder: Folder, target: string, text: string | null): Promise<boolean> {
  try {
    return (await readTarget(folder, target)) === text;
  } catch (error) {
    // A file that is no text any more has changed.
    if (error instanceof UnifiedPatchError) return false;
    throw error;
  }
}

/** The final text of each file: the states between two changes are never written. */
function outcomeOf(results: readonly PatchedFile[]): Texts {
  const texts = new Map<string, string | null>();
  for (const { path, content = null } of results) {
    const target = patchTarget(path);
    // A file is written in the place of its last change.
    texts.delete(target);
    texts.set(target, content);
  }
  return texts;
}

async function planUpdate({ fs, rootPath }: Folder, earlier: Texts, outcome: Texts): Promise<FolderUpdate> {
  const files = [...outcome].flatMap(([target, patched]) => {
    const before = earlier.get(target) ?? null;
    return patched === before ? [] : { target, earlier: before, patched };
  });
  const parents = new Set(files.flatMap(({ target, patched }) => (patched === null ? [] : parentsOf(target))));
  const newFolders: string[] = [];
  for (const parent of parents) {
    // A file that the patch deletes may have had the folder's name.
    if (outcome.get(parent) === null || !(await fs.exists(codeFilePath(rootPath, parent)))) newFolders.push(parent);
  }
  return { files, newFolders: newFolders.sort((one, other) => other.length - one.length) };
}

/** The outer ones first. */
function parentsOf(target: string): string[] {
  const names = target.split('/').slice(0, -1);
  return names.map((_, place) => names.slice(0, place + 1).join('/'));
}

async function put({ fs, rootPath }: Folder, target: string, text: string | null): Promise<void> {
  const path = codeFilePath(rootPath, target);
  if (text === null) return fs.delete(path);
  for (const parent of parentsOf(target)) {
    const folder = codeFilePath(rootPath, parent);
    if (!(await fs.exists(folder))) await fs.mkdir(folder);
  }
  await fs.writeFile(path, text);
}

async function removeEmpty({ fs, rootPath }: Folder, folders: readonly string[]): Promise<void> {
  for (const folder of folders.map((target) => codeFilePath(rootPath, target))) {
    const isEmpty = async () => !(await fs.stat(folder)).isFile && (await fs.listDir(folder)).length === 0;
    if (await isEmpty().catch(() => false)) await fs.delete(folder).catch(() => {});
  }
}
