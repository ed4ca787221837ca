import { useRef, useState } from 'react';
import type { AgentPatch } from '../../agents/codeAgent/agentPatch';
import type { ChatEdit, ChatMessage } from '../../agents/sessions/chatMessage';
import { useServices } from '../../core/services';
import { findExplorerNode } from '../explorer/explorerTree';
import type { ProjectTree } from '../explorer/useProjectTree';
import { codeFilePath, relativeCodePath } from '../model/codePaths';
import type { CodeFolder } from '../model/codeServices';
import { type DiffReview, isFileDirty, type OpenFile } from '../model/openFile';
import { applyUnifiedPatches } from '../patches/applyUnifiedPatches';
import { patchFolder } from '../patches/patchFolder';
import { normalizePatchPath, patchTarget } from '../patches/patchPaths';
import type { CodeFiles } from './useCodeFiles';
import type { OpenFiles } from './useOpenFiles';

export type PatchDirtyChoice = 'save' | 'discard' | 'cancel';

const UNSAVED = 'Agent patch cancelled because target files have unsaved changes.';
const ACTIONS: Readonly<Record<string, ChatEdit['action']>> = { create: 'created', delete: 'deleted' };

/** The texts of unsaved tabs, as they lie over the files. */
export const unsavedTexts = (rootPath: string, files: readonly OpenFile[]) =>
  files.filter(isFileDirty).flatMap(({ id, content }) => {
    const path = relativeCodePath(rootPath, id);
    return path === null ? [] : [{ path, content }];
  });

/** A text with the same changes as its file; nothing when they don't fit any more. */
function patchedText(changes: AgentPatch['changes'], content: string): string | undefined {
  try {
    return applyUnifiedPatches(changes, [{ path: changes[0]?.path ?? '', content }]).at(-1)?.content;
  } catch {
    return undefined;
  }
}

interface Options {
  folder: CodeFolder;
  tree: ProjectTree;
  tabs: OpenFiles;
  files: CodeFiles;
  /** Which of the patch's files have unsaved edits: what about them? */
  askAboutUnsaved(files: readonly OpenFile[]): Promise<PatchDirtyChoice>;
}

/** Shows and makes the changes that people have approved. */
export function useAgentPatches({ folder, tree, tabs, files, askAboutUnsaved }: Options) {
  const { codeGraph } = useServices();
  const { rootPath } = folder;
  const [review, setReview] = useState<DiffReview | null>(null);
  const newestReview = useRef(0);

  const fileIdOf = (path: string) => codeFilePath(rootPath, patchTarget(path));

  const applyPatch = async (patch: AgentPatch): Promise<ChatEdit[]> => {
    if (!files.onDisk) throw new Error('Agent patches require a local project folder.');
    const targets = new Set(patch.changes.map(({ path }) => fileIdOf(path)));
    const openTargets = () => tabs.latest().filter(({ id }) => targets.has(id));

    // Before anything is saved: the agent knew the unsaved texts, and saving changes only where they lie.
    const { baseGraphVersion: graphVersion } = patch;
    const overlays = unsavedTexts(rootPath, tabs.latest());
    if (graphVersion > 0 && !(await codeGraph.isCurrent({ ...folder, graphVersion, overlays }))) {
      throw new Error('The project changed after this patch was generated.');
    }

    const unsaved = openTargets().filter(isFileDirty);
    if (unsaved.length > 0) {
      const choice = await askAboutUnsaved(unsaved);
      if (choice === 'cancel') throw new Error(UNSAVED);
      for (const { id } of unsaved) {
        if (choice === 'save') await files.save(id);
        else files.revert(id);
      }
    }

    const known = new Map(openTargets().map(({ id, content }) => [id, content]));
    const results = await patchFolder({ fs: files.fs, rootPath }, patch.changes, () => {
      const wasTypedIn = openTargets().some((file) => isFileDirty(file) || known.get(file.id) !== file.content);
      if (wasTypedIn) throw new Error(UNSAVED);
    });

    const contents = new Map(results.map(({ path, content }) => [fileIdOf(path), content]));
    for (const [fileId, content] of contents) {
      const changes = patch.changes.filter(({ path }) => fileIdOf(path) === fileId);
      // What was typed while it was written stays.
      files.texts.fileWritten(fileId, content, (typed) => patchedText(changes, typed));
    }
    const edits = results.map(({ path, operation }) => ({
      fileId: fileIdOf(path),
      path,
      action: ACTIONS[operation] ?? ('edited' as const),
    }));
    files.invalidate(edits.map(({ fileId }) => fileId));
    return edits;
  };

  const closeReview = () => {
    newestReview.current += 1;
    setReview(null);
  };

  const reviewPatchChange = async (messages: readonly ChatMessage[], messageId: string, index: number) => {
    newestReview.current += 1;
    const own = newestReview.current;
    const message = messages.find(({ id }) => id === messageId);
    const change = message?.kind === 'patchApproval' ? message.patch?.changes[index] : undefined;
    if (!change?.unifiedDiff) return;
    const compare = async (): Promise<DiffReview> => {
      const path = normalizePatchPath(change.path);
      const fileId = fileIdOf(path);
      const node = findExplorerNode(tree.tree, fileId);
      const saved = change.operation === 'create' || !node ? '' : (await tree.loadFileContent(node)).text;
      const compareWith = (original: string): DiffReview => {
        const existing = change.operation === 'create' ? [] : [{ path, content: original }];
        const [result] = applyUnifiedPatches([change], existing);
        return { path: change.path, original, modified: result?.content ?? '' };
      };
      try {
        return compareWith(saved);
      } catch (error) {
        // The agent may have built on what isn't saved yet.
        const tab = tabs.find(fileId);
        if (!tab || !isFileDirty(tab)) throw error;
        return compareWith(tab.content);
      }
    };
    const shown = await compare().catch(
      (error: Error): DiffReview => ({ path: change.path, original: '', modified: '', error: error.message }),
    );
    if (own === newestReview.current) setReview(shown);
  };

  return { applyPatch, review, setReview, closeReview, reviewPatchChange };
}
