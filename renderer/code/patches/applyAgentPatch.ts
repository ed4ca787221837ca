import type { AgentPatch } from '../../agents/codeAgent/agentPatch';
import type { ChatEdit } from '../../agents/sessions/chatMessage';
import { codeFilePath, isAbsoluteCodeRoot, relativeCodePath } from '../model/codePaths';
import type { CodeFolder, CodeGraph, ExplorerFileSystem } from '../model/codeServices';
import { isFileDirty, type OpenFile } from '../model/openFile';
import type { OpenTexts } from '../model/openTexts';
import { type PatchApproval, PatchWithheld } from '../model/sourceBundle';
import { keepLineEnds } from '../texts/lineEnds';
import { applyUnifiedPatches } from './applyUnifiedPatches';
import { HalfPatchedError, patchFolder } from './patchFolder';
import type { PatchJournal } from './patchJournal';
import { patchTarget } from './patchPaths';

export type PatchDirtyChoice = 'save' | 'discard' | 'cancel';

interface PatchedFolder {
  folder: CodeFolder;
  fs: ExplorerFileSystem;
  texts: OpenTexts;
  journal: PatchJournal;
  codeGraph: Pick<CodeGraph, 'isCurrent' | 'invalidate'>;
  /** Which of the patch's files have unsaved edits: what about them? */
  askAboutUnsaved(files: readonly OpenFile[]): Promise<PatchDirtyChoice>;
}

const ACTIONS: Readonly<Record<string, ChatEdit['action']>> = { create: 'created', delete: 'deleted' };

/** The texts that aren't saved, as they lie over the files. */
export const unsavedTexts = (rootPath: string, texts: Pick<OpenTexts, 'all'>) =>
  texts
    .all()
    .filter(isFileDirty)
    .flatMap(({ id, content }) => {
      const path = relativeCodePath(rootPath, id);
      return path === null ? [] : [{ path, content }];
    });

/** A text with the same changes as its file; nothing when they don't fit any more. */
function patchedText(changes: AgentPatch['changes'], content: string): string | undefined {
  try {
    const patched = applyUnifiedPatches(changes, [{ path: changes[0]?.path ?? '', content }]).at(-1)?.content;
    return patched && keepLineEnds(content, patched);
  } catch {
    return undefined;
  }
}

/** Makes the changes that people have approved in the files and in the texts that are open. */
export async function applyAgentPatch(
  { folder, fs, texts, journal, codeGraph, askAboutUnsaved }: PatchedFolder,
  { baseGraphVersion: graphVersion, changes }: AgentPatch,
  approval?: PatchApproval,
): Promise<ChatEdit[]> {
  const { rootPath } = folder;
  if (!isAbsoluteCodeRoot(rootPath)) throw new Error('Agent patches require a local project folder.');
  const fileIdOf = (path: string) => codeFilePath(rootPath, patchTarget(path));
  const targets = new Set(changes.map(({ path }) => fileIdOf(path)));
  const openTargets = () => texts.all().filter(({ id }) => targets.has(id));

  // Before anything is saved: the agent knew the unsaved texts, and saving changes only where they lie.
  const overlays = unsavedTexts(rootPath, texts);
  if (graphVersion > 0 && !(await codeGraph.isCurrent({ ...folder, graphVersion, overlays }))) {
    throw new Error('The project changed after this patch was generated.');
  }

  const unsaved = openTargets().filter(isFileDirty);
  if (unsaved.length > 0) {
    const choice = await askAboutUnsaved(unsaved);
    if (choice === 'cancel') throw new PatchWithheld();
    for (const { id, savedContent } of unsaved) {
      if (choice === 'save') await texts.save(id);
      else texts.change(id, savedContent);
    }
  }

  const known = new Map(openTargets().map(({ id, content }) => [id, content]));
  const results = await texts.whileNothingIsWritten(async () => {
    // Its place is needed for this one.
    await journal.takeBack({ fs, rootPath });
    const results = await patchFolder({ fs, rootPath }, changes, async (update) => {
      await journal.begin({ ...update, card: approval?.card ?? null });
      await approval?.beforeWriting();
      const wasTypedIn = openTargets().some((file) => isFileDirty(file) || known.get(file.id) !== file.content);
      if (wasTypedIn) throw new PatchWithheld();
    }).catch(async (error: unknown) => {
      if (!(error instanceof HalfPatchedError)) await journal.end();
      throw error;
    });
    await journal.end();
    const contents = new Map(results.map(({ path, content }) => [fileIdOf(path), content]));
    for (const [fileId, content] of contents) {
      const own = changes.filter(({ path }) => fileIdOf(path) === fileId);
      // What was typed while it was written stays.
      texts.fileWritten(fileId, content, (typed) => patchedText(own, typed));
    }
    return results;
  });
  void codeGraph.invalidate(
    folder,
    results.map(({ path }) => patchTarget(path)),
  );
  return results.map(({ path, operation }) => ({
    fileId: fileIdOf(path),
    path,
    action: ACTIONS[operation] ?? 'edited',
  }));
}
