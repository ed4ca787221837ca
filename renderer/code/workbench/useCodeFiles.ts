// Opens, saves, renames and closes the files of the code folder, and keeps their tabs and the disk in step.
import { useCallback, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { useServices } from '../../core/services';
import { isPreviewableImage, readImagePreview } from '../assets/imagePreview';
import { explorerSubtreeIds, findExplorerNode, setExplorerFileContent } from '../explorer/explorerTree';
import type { ProjectTree } from '../explorer/useProjectTree';
import type { WorkbenchLayout } from '../folder/useWorkbenchLayout';
import type { LanguageServerSession } from '../language/useLanguageServerSession';
import { codeFilePath, relativeCodePath } from '../model/codePaths';
import type { CodeFolder } from '../model/codeServices';
import type { ExplorerNode } from '../model/explorerNode';
import { isFileDirty, type OpenFile } from '../model/openFile';
import type { OpenTexts } from '../model/openTexts';
import { readSourceFile, type SourceFile } from '../services/readSourceFile';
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
  /** The state in which each file was last read: as long as it has that one, nobody reads it again. */
  const lastRead = useRef(new Map<string, { state: string; text: string }>());
  /** Two saves of one file run one after the other. */
  const saves = useRef(new Map<string, Promise<unknown>>());

  const invalidate = (ids?: readonly string[]) => {
    const paths = ids?.flatMap((id) => relativeCodePath(rootPath, id) ?? []);
    void codeGraph.invalidate(folder, paths);
  };

  const stateOf = async (id: string) => {
    const { modifiedAtMs, size } = await fs.stat(id);
    return `${modifiedAtMs}:${size}`;
  };
  const readWith = async (id: string, read: () => Promise<SourceFile>): Promise<SourceFile> => {
    const state = await stateOf(id);
    const file = await read();
    lastRead.current.set(id, { state, text: file.text });
    return file;
  };
  /** null when the file holds what its tab last read or saved. */
  const readIfChanged = async ({ id, savedContent }: OpenFile): Promise<SourceFile | null> => {
    const last = lastRead.current.get(id);
    if (last?.text === savedContent && last.state === (await stateOf(id))) return null;
    return readWith(id, () => readSourceFile(fs, id));
  };

  const readTab = async (node: Pick<ExplorerNode, 'id' | 'name'>): Promise<OpenFile> => {
    const { id, name } = node;
    if (onDisk && isPreviewableImage(name)) {
      return { id, name, content: '', savedContent: '', previewSrc: await readImagePreview(scopedFs, id, name) };
    }
    const read = () => tree.loadFileContent({ ...node, kind: 'file' });
    const { text, readonlyReason } = await (onDisk ? readWith(id, read) : read());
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
      if (!file || file.readonlyReason || file.previewSrc !== undefined) return undefined;
      const text = file.content;
      const isThere = !onDisk || (await fs.exists(id));
      // A file that is gone comes back from its tab.
      if (!isFileDirty(file) && isThere) return undefined;
      if (onDisk) {
        const now = isThere ? await readIfChanged(file) : null;
        const wasChanged =
          now !== null && (now.readonlyReason || (now.text !== file.savedContent && now.text !== text));
        if (wasChanged && !(await mayOverwrite(file))) throw new Error(`${file.name} was changed by another program.`);
        await tree.saveFile(id, text);
        invalidate([id]);
        void tree.reload({ silent: true });
      }
      tabs.update(id, { savedContent: text });
      setFailure(null);
      return text;
    };
    const earlier = saves.current.get(id) ?? Promise.resolve();
    const saving = earlier.then(write, write);
    saves.current.set(id, saving);
    return saving;
  };

  /** Nothing moves or goes while it is being written: it would come back under its old name. */
  const settled = async () => {
    await Promise.allSettled(saves.current.values());
  };

  const saveAll = async () => {
    for (const { id } of tabs.latest().filter(isFileDirty)) {
      const written = await save(id);
      if (written !== undefined && tabs.find(id)?.content !== written) throw new Error(CHANGED_WHILE_SAVING);
    }
    // The first ones may have been edited while the others were written.
    if (tabs.latest().some(isFileDirty)) throw new Error(CHANGED_WHILE_SAVING);
  };

  const tellOthers = (id: string, readText: () => string) => {
    if (!onDisk) tree.setTree((now) => setExplorerFileContent(now, id, readText()));
    language.notifyDidChange(id, readText);
  };
  const type = (editedId: string, readText: () => string) => {
    const id = tabs.type(editedId, readText);
    if (id !== null) tellOthers(id, readText);
  };
  const change = (id: string, content: string) => {
    tabs.update(id, { content });
    tellOthers(id, () => content);
  };
  const revert = (id: string) => {
    const file = tabs.find(id);
    if (file && isFileDirty(file)) change(id, file.savedContent);
  };

  const close = (ids: readonly string[]) => {
    for (const id of ids) if (tabs.find(id)) language.notifyDidClose(id);
    tabs.remove(new Set(ids));
  };

  const fileWritten: OpenTexts['fileWritten'] = (id, text, rebase) => {
    const file = tabs.find(id);
    if (!file || (isFileDirty(file) && file.savedContent === text)) return;
    if (text === undefined) {
      if (!isFileDirty(file)) close([id]);
      return;
    }
    const content = isFileDirty(file) ? rebase?.(file.content) : text;
    // Else the next save finds another text in the file, and asks.
    if (content === undefined) return;
    change(id, content);
    tabs.update(id, { savedContent: text });
  };
  const latest = useLatest(() => ({ change, save, fileWritten }));
  const texts = useMemo<OpenTexts>(
    () => ({
      all: tabs.latest,
      find: tabs.find,
      change: (...change) => latest().change(...change),
      save: (id) => latest().save(id),
      fileWritten: (...written) => latest().fileWritten(...written),
      subscribe: tabs.subscribe,
    }),
    [tabs.latest, tabs.find, tabs.subscribe, latest],
  );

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
    // Also what the tree doesn't show, because another program made it or it lies too deep.
    const placeOf = ({ id, name }: Pick<OpenFile, 'id' | 'name'>) => {
      const below = onDisk ? relativeCodePath(before.id, id) : null;
      return moved.get(id) ?? (below === null ? undefined : { id: codeFilePath(after.id, below), name });
    };
    const affected = tabs.latest().flatMap((file) => {
      const place = placeOf(file);
      return place ? [{ file, place }] : [];
    });
    const places = new Map(affected.map(({ file, place }) => [file.id, place]));
    tabs.change(({ files, activeId }) => ({
      files: files.map((file) => {
        const place = places.get(file.id);
        return place ? { ...file, id: place.id, name: place.name, formerId: file.id } : file;
      }),
      activeId: (activeId && places.get(activeId)?.id) ?? activeId,
    }));
    for (const { file, place } of affected) {
      if (place.id === file.id || file.previewSrc !== undefined) continue;
      language.notifyDidClose(file.id);
      language.notifyDidOpen(place.id, file.content);
    }
    return moved;
  };

  const removeNode = async (node: ExplorerNode) => {
    await settled();
    await tree.deleteEntry(node);
    const below = tabs.latest().filter(({ id }) => onDisk && relativeCodePath(node.id, id) !== null);
    close([...explorerSubtreeIds(node), ...below.map(({ id }) => id)]);
    invalidate();
  };

  return {
    texts,
    fs,
    onDisk,
    failure,
    setFailure,
    invalidate,
    readTab,
    readIfChanged,
    open,
    save,
    saveAll,
    type,
    change,
    revert,
    discardAll: () => {
      for (const { id } of tabs.latest()) revert(id);
    },
    close,
    settled,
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
  { readIfChanged, onDisk }: Pick<CodeFiles, 'readIfChanged' | 'onDisk'>,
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
      // One that can't be read keeps no other from being looked at.
      const file = await readIfChanged(before).catch(() => null);
      if (!isCurrent()) return;
      const now = tabs.find(id);
      if (!file || now !== before) continue;
      const { text, readonlyReason } = file;
      if (text === now.content && readonlyReason === now.readonlyReason) continue;
      tabs.update(id, { content: text, savedContent: text, readonlyReason });
      language.notifyDidChange(id, () => text);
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
