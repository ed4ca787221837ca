// Opens, saves, renames and closes the files of the code folder, and keeps their tabs and the disk in step.
import { useCallback, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { useServices } from '../../core/services';
import { isPreviewableImage, readImagePreview } from '../assets/imagePreview';
import { explorerSubtreeIds, findExplorerNode, setExplorerFileContent } from '../explorer/explorerTree';
import type { ProjectTree } from '../explorer/useProjectTree';
import type { WorkbenchLayout } from '../folder/useWorkbenchLayout';
import type { LanguageServerSession } from '../language/useLanguageServerSession';
import { relativeCodePath } from '../model/codePaths';
import type { CodeFolder } from '../model/codeServices';
import type { ExplorerNode } from '../model/explorerNode';
import { isFileDirty, type OpenFile } from '../model/openFile';
import { readSourceFile } from '../services/readSourceFile';
import type { OpenFiles } from './useOpenFiles';

const CHANGED_WHILE_SAVING = 'The file changed while saving. Save the latest edits before continuing.';
const REREAD_AFTER_MS = 150;

interface Options {
  folder: CodeFolder;
  tree: ProjectTree;
  tabs: OpenFiles;
  language: Pick<LanguageServerSession, 'notifyDidOpen' | 'notifyDidChange' | 'notifyDidClose'>;
  /** Asked when another program has changed the file that is about to be saved. */
  mayOverwrite(file: OpenFile): Promise<boolean>;
}

export function useCodeFiles({ folder, tree, tabs, language, mayOverwrite }: Options) {
  const { codeGraph, scopedFs, fileSystemForRoot } = useServices();
  const { rootPath } = folder;
  const onDisk = tree.mode === 'disk';
  const fs = useMemo(() => fileSystemForRoot(rootPath), [fileSystemForRoot, rootPath]);
  const [failure, setFailure] = useState<string | null>(null);
  /** Two saves of one file run one after the other. */
  const saves = useRef(new Map<string, Promise<unknown>>());

  const invalidate = (ids?: readonly string[]) => {
    const paths = ids?.flatMap((id) => relativeCodePath(rootPath, id) ?? []);
    void codeGraph.invalidate(folder, paths);
  };

  const readTab = async (node: Pick<ExplorerNode, 'id' | 'name'>): Promise<OpenFile> => {
    const { id, name } = node;
    if (onDisk && isPreviewableImage(name)) {
      return { id, name, content: '', savedContent: '', previewSrc: await readImagePreview(scopedFs, id, name) };
    }
    const { text, readonlyReason } = await tree.loadFileContent({ ...node, kind: 'file' });
    return { id, name, content: text, savedContent: text, ...(readonlyReason && { readonlyReason }) };
  };

  const open = async (node: ExplorerNode) => {
    if (node.kind === 'folder') return;
    const before = tabs.latestActiveId();
    tabs.activate(node.id);
    if (tabs.find(node.id)) return;
    try {
      setFailure(null);
      const file = await readTab(node);
      tabs.add(file);
      if (file.previewSrc === undefined) language.notifyDidOpen(node.id, file.content);
    } catch (error) {
      setFailure(error instanceof Error ? error.message : String(error));
      if (tabs.latestActiveId() === node.id && !tabs.find(node.id)) tabs.activate(before);
    }
  };

  /** Gives the text that was written; nothing when there was nothing to save. */
  const save = (id: string): Promise<string | undefined> => {
    const write = async () => {
      const file = tabs.find(id);
      if (!file || !isFileDirty(file) || file.readonlyReason) return undefined;
      const text = file.content;
      if (onDisk) {
        const now = (await fs.exists(id)) ? await readSourceFile(fs, id) : null;
        const wasChanged = now !== null && now.text !== file.savedContent && now.text !== text;
        if (wasChanged && !(await mayOverwrite(file))) throw new Error(`${file.name} was changed by another program.`);
        await tree.saveFile(id, text);
        invalidate([id]);
        void tree.reload({ silent: true });
      }
      tabs.update(id, { savedContent: text });
      return text;
    };
    const earlier = saves.current.get(id) ?? Promise.resolve();
    const saving = earlier.then(write, write);
    saves.current.set(id, saving);
    return saving;
  };

  const saveAll = async () => {
    for (const { id } of tabs.latest().filter(isFileDirty)) {
      const written = await save(id);
      if (written !== undefined && tabs.find(id)?.content !== written) throw new Error(CHANGED_WHILE_SAVING);
    }
  };

  const change = (id: string, text: string) => {
    tabs.update(id, { content: text });
    if (!onDisk) tree.setTree((now) => setExplorerFileContent(now, id, text));
    language.notifyDidChange(id, text);
  };
  const revert = (id: string) => {
    const file = tabs.find(id);
    if (file && isFileDirty(file)) change(id, file.savedContent);
  };

  const close = (ids: readonly string[]) => {
    for (const id of ids) if (tabs.find(id)) language.notifyDidClose(id);
    tabs.remove(new Set(ids));
  };

  /** The tabs below a node that moved go with it. */
  const follow = (before: ExplorerNode, after: ExplorerNode) => {
    const moved = new Map<string, ExplorerNode>();
    const pair = (old: ExplorerNode, now: ExplorerNode) => {
      moved.set(old.id, now);
      old.children?.forEach((child, index) => {
        const next = now.children?.[index];
        if (next) pair(child, next);
      });
    };
    pair(before, after);
    const affected = tabs.latest().filter(({ id }) => moved.has(id));
    tabs.change(({ files, activeId }) => ({
      files: files.map((file) => {
        const node = moved.get(file.id);
        return node ? { ...file, id: node.id, name: node.name } : file;
      }),
      activeId: (activeId && moved.get(activeId)?.id) ?? activeId,
    }));
    for (const { id, content, previewSrc } of affected) {
      const node = moved.get(id);
      if (!node || node.id === id || previewSrc !== undefined) continue;
      language.notifyDidClose(id);
      language.notifyDidOpen(node.id, content);
    }
    return moved;
  };

  const removeNode = async (node: ExplorerNode) => {
    await tree.deleteEntry(node);
    close(explorerSubtreeIds(node));
    invalidate();
  };

  return {
    fs,
    onDisk,
    failure,
    setFailure,
    invalidate,
    readTab,
    open,
    save,
    saveAll,
    change,
    revert,
    discardAll: () => {
      for (const { id } of tabs.latest()) revert(id);
    },
    close,
    follow,
    removeNode,
  };
}

export type CodeFiles = ReturnType<typeof useCodeFiles>;

/** Opens the tabs of the last visit once the folder is there; what was opened or typed meanwhile stays. */
export function useRestoredTabs(
  tree: ProjectTree,
  rootPath: string,
  layout: Pick<WorkbenchLayout, 'pendingRestore' | 'finishRestore'>,
  tabs: OpenFiles,
  files: Pick<CodeFiles, 'readTab' | 'onDisk'>,
  language: Pick<LanguageServerSession, 'notifyDidOpen'>,
): void {
  const { pendingRestore } = layout;
  const isThere = files.onDisk && tree.ready && tree.error === null && tree.tree.id === rootPath;
  const restore = useEffectEvent(async (isCurrent: () => boolean) => {
    if (!pendingRestore) return;
    const restored: OpenFile[] = [];
    for (const id of pendingRestore.openFileIds) {
      const node = findExplorerNode(tree.tree, id);
      const file = node?.kind === 'file' ? await files.readTab(node).catch(() => null) : null;
      if (!isCurrent()) return;
      if (file) restored.push(file);
    }
    const opened = new Set(tabs.latest().map(({ id }) => id));
    tabs.change(({ files: now, activeId }) => {
      const known = new Map(now.map((file) => [file.id, file]));
      const merged = [
        ...restored.map((file) => known.get(file.id) ?? file),
        ...now.filter(({ id }) => !restored.some((file) => file.id === id)),
      ];
      const stored = merged.find(({ id }) => id === pendingRestore.activeFileId) ?? restored.at(-1);
      return { files: merged, activeId: activeId ?? stored?.id ?? null };
    });
    for (const { id, content, previewSrc } of restored) {
      if (!opened.has(id) && previewSrc === undefined) language.notifyDidOpen(id, content);
    }
    layout.finishRestore();
  });
  useEffect(() => {
    if (!isThere || !pendingRestore) return;
    let current = true;
    void restore(() => current);
    return () => {
      current = false;
    };
  }, [isThere, pendingRestore]);
}

/** Texts without edits follow their files, whoever changes them; answers which tabs have lost theirs. */
export function useFilesOnDisk(
  tree: ProjectTree,
  tabs: OpenFiles,
  { fs, onDisk }: Pick<CodeFiles, 'fs' | 'onDisk'>,
  language: Pick<LanguageServerSession, 'notifyDidChange'>,
  scopedFs: Pick<ScopedFileSystem, 'exists'>,
): ReadonlySet<string> {
  const [missing, setMissing] = useState<ReadonlySet<string>>(new Set());
  const ids = tabs.files.map(({ id }) => id).join('\n');
  const look = useEffectEvent(async (isCurrent: () => boolean) => {
    const gone = new Set<string>();
    for (const { id, previewSrc } of tabs.latest()) {
      if (!(await scopedFs.exists(id))) {
        gone.add(id);
        continue;
      }
      const before = tabs.find(id);
      if (!before || previewSrc !== undefined || isFileDirty(before)) continue;
      const { text, readonlyReason } = await readSourceFile(fs, id);
      if (!isCurrent()) return;
      const now = tabs.find(id);
      if (now !== before || text === now.content) continue;
      tabs.update(id, { content: text, savedContent: text, readonlyReason });
      language.notifyDidChange(id, text);
    }
    if (isCurrent()) setMissing(gone);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: every new tree may mean changed files.
  useEffect(() => {
    if (!onDisk || !tree.ready) return;
    let current = true;
    const timer = setTimeout(() => void look(() => current).catch(() => {}), REREAD_AFTER_MS);
    return () => {
      current = false;
      clearTimeout(timer);
    };
  }, [onDisk, tree.ready, tree.tree, ids]);
  return missing;
}

/** A function that stays the same and always does what the latest render meant. */
export function useLatest<Args extends unknown[], Result>(action: (...args: Args) => Result) {
  const held = useRef(action);
  held.current = action;
  return useCallback((...args: Args) => held.current(...args), []);
}
