// Changes of the code agent on their way into files: `parseUnifiedDiff` reads them, `applyUnifiedPatches` fits them into the
// present texts, and `patchFolder` writes all or none, with a journal for the next start.
import type { AgentPatch } from '../../agents/codeAgent/agentPatch';
import type { ChatEdit } from '../../agents/sessions/chatMessage';
import { failureText } from '../../ui';
import { codeFilePath, isAbsoluteCodeRoot, relativeCodePath } from '../model/codePaths';
import type { CodeFolder, CodeGraph, ExplorerFileSystem } from '../model/codeServices';
import { isFileDirty, type OpenFile } from '../model/openFile';
import type { OpenTexts } from '../model/openTexts';
import { type PatchApproval, PatchConflict, PatchWithheld } from '../model/sourceBundle';
import type { ProposedChange } from './applyUnifiedPatches';
import { assertAllFit } from './assertAllFit';
import type { GivenTexts } from './givenTexts';
import { HalfPatchedError, patchFolder } from './patchFolder';
import type { PatchJournal } from './patchJournal';
import { patchTarget } from './patchPaths';
import { ChangedSinceError } from './unifiedPatchError';

export type PatchDirtyChoice = 'save' | 'discard' | 'cancel';

interface PatchedFolder {
  folder: CodeFolder;
  fs: ExplorerFileSystem;
  texts: OpenTexts;
  journal: PatchJournal;
  given: GivenTexts;
  codeGraph: Pick<CodeGraph, 'findChanged' | 'invalidate'>;
  /** Asks what becomes of the unsaved edits in these files of the patch. */
  askAboutUnsaved(files: readonly OpenFile[]): Promise<PatchDirtyChoice>;
}

const MADE_FOR_EDITS = 'This change was made for your unsaved edits. Nothing was discarded: save them with it.';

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

/** A change that doesn't fit a saved text was made for the edits in it, which are still there: people can approve it again. */
function besideEdits(failure: unknown, isForEdits: (place: number) => boolean): unknown {
  if (!(failure instanceof PatchConflict)) return failure;
  const reasons = new Map([...failure.reasons].filter(([place]) => !isForEdits(place)));
  return reasons.size > 0 ? new PatchConflict(reasons) : new PatchWithheld(MADE_FOR_EDITS);
}

/** Makes the changes that people have approved in the files and in the texts that are open. */
export async function applyAgentPatch(
  { folder, fs, texts, journal, given, codeGraph, askAboutUnsaved }: PatchedFolder,
  { baseGraphVersion: graphVersion, changes: proposed }: AgentPatch,
  approval?: PatchApproval,
): Promise<ChatEdit[]> {
  const { rootPath } = folder;
  if (!isAbsoluteCodeRoot(rootPath)) throw new Error('Agent patches require a local project folder.');
  const fileIdOf = (path: string) => codeFilePath(rootPath, patchTarget(path));
  const fileIds: string[] = [];
  await assertAllFit(proposed, ({ path }) => fileIds.push(fileIdOf(path)));
  const changes: readonly ProposedChange[] = approval ? await given.withBases(proposed, approval.proposedAt) : proposed;
  const openTargets = () => texts.all().filter(({ id }) => fileIds.includes(id));

  // Only changes with a known base can be merged with what another program has written since. Asked before anything is saved:
  // the agent knew the unsaved texts, and saving changes only where they lie.
  const changed = await codeGraph.findChanged({
    ...folder,
    graphVersion,
    paths: changes.flatMap(({ path, base }) => (base === undefined ? patchTarget(path) : [])),
    overlays: unsavedTexts(rootPath, texts),
  });
  await assertAllFit(changes, ({ path }) => {
    if (changed.includes(patchTarget(path))) throw new ChangedSinceError();
  });

  const unsaved = openTargets().filter(isFileDirty);
  const choice = unsaved.length > 0 ? await askAboutUnsaved(unsaved) : 'save';
  if (choice === 'cancel') throw new PatchWithheld();
  if (choice === 'save') {
    for (const { id, name } of unsaved) {
      await texts.save(id).catch((error: unknown) => {
        throw new PatchWithheld(`${name}: ${failureText(error)}`);
      });
    }
  }
  const isToDiscard = (id: string) => choice === 'discard' && unsaved.some((file) => file.id === id);
  const discarded = new Map<string, string>();

  const results = await texts.whileNothingIsWritten(async () => {
    // Rolls back an interrupted patch first: the journal has room for one.
    await journal.takeBack({ fs, rootPath });
    const results = await patchFolder({ fs, rootPath }, changes, async (update) => {
      await journal.begin({ ...update, card: approval?.card ?? null });
      await approval?.beforeWriting();
      // Edits are discarded only once the whole patch fits.
      for (const { id, content, savedContent } of openTargets().filter(({ id }) => isToDiscard(id))) {
        discarded.set(id, content);
        texts.change(id, savedContent);
      }
    }).catch(async (error: unknown) => {
      if (!(error instanceof HalfPatchedError)) await journal.end();
      // The patch has failed: the edits that were discarded for it come back.
      for (const [id, content] of discarded) {
        const file = texts.find(id);
        if (file && !isFileDirty(file)) texts.change(id, content);
      }
      throw besideEdits(error, (place) => isToDiscard(fileIds[place] ?? ''));
    });
    await journal.end();
    const contents = new Map(results.map(({ path, content }) => [fileIdOf(path), content]));
    // With all that people have typed since they approved it.
    for (const [fileId, content] of contents) texts.fileWritten(fileId, content);
    return results;
  });
  if (approval) given.addMade(changes, approval.proposedAt);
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
