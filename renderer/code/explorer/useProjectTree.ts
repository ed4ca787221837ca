// The files of a code folder: reads their tree, and does to the disk and to the tree what the explorer asks for.
import { type SetStateAction, useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { errorMessage } from '../../../shared/errorMessage';
import { isDesktop } from '../../core/desktopBridge';
import { useServices } from '../../core/services';
import { assertExplorerEntryName, childPathOf, isAbsoluteCodeRoot, pathBaseName } from '../model/codePaths';
import type { EngineProfile } from '../model/engineProfile';
import type { ExplorerNode } from '../model/explorerNode';
import { readSourceFile, type SourceFile } from '../services/readSourceFile';
import {
  findExplorerNode,
  findExplorerParent,
  insertExplorerChild,
  rebaseExplorerNode,
  removeExplorerNode,
  validateExplorerMove,
} from './explorerTree';
import { loadProjectTree } from './loadProjectTree';
import { buildMockProjectTree } from './mockProjectTree';

/** `mock` is a folder that lives in the page only. */
export type ProjectTreeMode = 'disk' | 'mock';

export interface MovedNode {
  before: ExplorerNode;
  after: ExplorerNode;
}

export interface MoveResult {
  moved: MovedNode[];
  /** The entry's name, ": " and why it stayed. */
  failures: string[];
}

export interface ReloadOptions {
  /** The tree stays usable meanwhile. */
  silent?: boolean;
  throwOnError?: boolean;
}

export interface ProjectTree {
  /** False while the folder is being read for people to wait for. */
  ready: boolean;
  mode: ProjectTreeMode;
  tree: ExplorerNode;
  /** Why the last load, read or save failed. */
  error: string | null;
  setTree(next: SetStateAction<ExplorerNode>): void;
  loadFileContent(node: ExplorerNode): Promise<SourceFile>;
  saveFile(path: string, text: string): Promise<void>;
  createEntry(parent: ExplorerNode, name: string, kind: ExplorerNode['kind']): Promise<ExplorerNode>;
  renameEntry(node: ExplorerNode, name: string): Promise<ExplorerNode>;
  moveEntries(ids: readonly string[], destinationId: string): Promise<MoveResult>;
  deleteEntry(node: ExplorerNode): Promise<void>;
  reload(options?: ReloadOptions): Promise<void>;
  /** A reload that fails for its caller too. */
  refresh(): Promise<void>;
}

const emptyRoot = (root: string): ExplorerNode => ({
  ...{ id: root, name: pathBaseName(root), kind: 'folder' },
  children: [],
});

/** The disk tells upper from lower case in its own way: two names that differ in nothing else are a conflict. */
function assertFreeName(parent: ExplorerNode, name: string, exceptId?: string): void {
  assertExplorerEntryName(name);
  const wanted = name.toLowerCase();
  if (parent.children?.some((child) => child.id !== exceptId && child.name.toLowerCase() === wanted)) {
    throw new Error('NAME_CONFLICT');
  }
}

export function useProjectTree(codeRoot: string, profile: EngineProfile): ProjectTree {
  const { fileSystemForRoot } = useServices();
  const mode: ProjectTreeMode = isDesktop() && isAbsoluteCodeRoot(codeRoot) ? 'disk' : 'mock';
  const fs = useMemo(() => fileSystemForRoot(codeRoot), [fileSystemForRoot, codeRoot]);
  const [ready, setReady] = useState(mode === 'mock');
  const [error, setError] = useState<string | null>(null);
  const [tree, showTree] = useState(() => (mode === 'disk' ? emptyRoot(codeRoot) : buildMockProjectTree(profile)));

  /** The newest tree: operations that follow each other don't wait for the screen. */
  const latest = useRef(tree);
  const newestLoad = useRef<Promise<unknown> | null>(null);
  /** Counts what the operations changed: a folder that was read before such a change is old news. */
  const changes = useRef(0);
  const readFailure = useRef<{ path: string; message: string } | null>(null);
  const createdInPage = useRef(0);

  const setTree = useCallback((next: SetStateAction<ExplorerNode>) => {
    latest.current = typeof next === 'function' ? next(latest.current) : next;
    showTree(latest.current);
  }, []);

  const changeTree = useCallback(
    (change: (tree: ExplorerNode) => ExplorerNode) => {
      changes.current += 1;
      setTree(change);
    },
    [setTree],
  );

  const reload = useCallback(
    async ({ silent = false, throwOnError = false }: ReloadOptions = {}) => {
      if (mode === 'mock') return;
      if (!silent) setReady(false);
      setError(null);
      const read = async (): Promise<ExplorerNode> => {
        const before = changes.current;
        const root = await fs.getRoot();
        const loaded = await loadProjectTree(fs, root, pathBaseName(root));
        return before === changes.current || newestLoad.current !== load ? loaded : read();
      };
      const load = read();
      newestLoad.current = load;
      let failure: unknown;
      await load.then(
        (loaded) => {
          if (newestLoad.current === load) setTree(loaded);
        },
        (cause: unknown) => {
          failure = cause;
          if (newestLoad.current === load) setError(errorMessage(cause));
        },
      );
      if (newestLoad.current === load) setReady(true);
      // Whoever waits for a reload wants to see the files as they are now.
      else await newestLoad.current?.catch(() => {});
      if (failure !== undefined && throwOnError) throw failure;
    },
    [mode, fs, setTree],
  );

  useEffect(() => {
    readFailure.current = null;
    if (mode === 'disk') {
      void reload();
      return;
    }
    newestLoad.current = null;
    setError(null);
    setTree(buildMockProjectTree(profile));
    setReady(true);
  }, [mode, reload, profile, setTree]);

  // Other programs change the folder while people are there.
  useEffect(() => {
    if (mode === 'mock') return;
    const lookAgain = () => void reload({ silent: true });
    window.addEventListener('focus', lookAgain);
    return () => window.removeEventListener('focus', lookAgain);
  }, [mode, reload]);

  const operations = useMemo(() => {
    const onDisk = mode === 'disk';
    return {
      loadFileContent: async (node: ExplorerNode): Promise<SourceFile> => {
        if (node.kind === 'folder') return { text: '' };
        if (!onDisk) return { text: findExplorerNode(latest.current, node.id)?.content ?? node.content ?? '' };
        try {
          const file = await readSourceFile(fs, node.id);
          const earlier = readFailure.current;
          if (earlier?.path === node.id) {
            readFailure.current = null;
            setError((shown) => (shown === earlier.message ? null : shown));
          }
          return file;
        } catch (cause) {
          readFailure.current = { path: node.id, message: errorMessage(cause) };
          setError(errorMessage(cause));
          throw cause;
        }
      },

      saveFile: async (path: string, text: string) => {
        if (!onDisk) return;
        try {
          await fs.writeFile(path, text);
        } catch (cause) {
          setError(errorMessage(cause));
          throw cause;
        }
      },

      createEntry: async ({ id: parentId }: ExplorerNode, name: string, kind: ExplorerNode['kind']) => {
        const parent = findExplorerNode(latest.current, parentId);
        if (parent?.kind !== 'folder') throw new Error('ENOENT');
        assertFreeName(parent, name);
        if (!onDisk) createdInPage.current += 1;
        const id = onDisk ? childPathOf(parentId, name) : `mk_${createdInPage.current}`;
        if (onDisk) await fs.createEntry(id, kind);
        const node: ExplorerNode = { id, name, kind, ...(kind === 'folder' ? { children: [] } : { content: '' }) };
        // A reload may have found it already.
        changeTree((tree) => insertExplorerChild(removeExplorerNode(tree, id), parentId, node));
        return node;
      },

      renameEntry: async (node: ExplorerNode, name: string) => {
        if (node.id === latest.current.id) throw new Error('INVALID_DESTINATION');
        const parent = findExplorerParent(latest.current, node.id);
        if (!parent) throw new Error('ENOENT');
        assertFreeName(parent, name, node.id);
        if (name === node.name) return node;
        const renamed = onDisk ? rebaseExplorerNode(node, childPathOf(parent.id, name), name) : { ...node, name };
        if (onDisk) await fs.renameEntry(node.id, renamed.id);
        changeTree((tree) =>
          insertExplorerChild(removeExplorerNode(removeExplorerNode(tree, node.id), renamed.id), parent.id, renamed),
        );
        return renamed;
      },

      moveEntries: async (ids: readonly string[], destinationId: string) => {
        const result: MoveResult = { moved: [], failures: [] };
        for (const before of validateExplorerMove(latest.current, ids, destinationId)) {
          const after = onDisk ? rebaseExplorerNode(before, childPathOf(destinationId, before.name)) : before;
          try {
            if (onDisk) await fs.renameEntry(before.id, after.id);
            changeTree((tree) =>
              insertExplorerChild(
                removeExplorerNode(removeExplorerNode(tree, before.id), after.id),
                destinationId,
                after,
              ),
            );
            result.moved.push({ before, after });
          } catch (cause) {
            result.failures.push(`${before.name}: ${errorMessage(cause)}`);
          }
        }
        return result;
      },

      deleteEntry: async (node: ExplorerNode) => {
        if (node.id === codeRoot || node.id === latest.current.id) {
          throw new Error('Cannot delete the workspace root');
        }
        if (onDisk) await fs.delete(node.id);
        changeTree((tree) => removeExplorerNode(tree, node.id));
      },

      refresh: () => reload({ throwOnError: true }),
    };
  }, [mode, fs, codeRoot, reload, changeTree]);

  return { ready, mode, tree, error, setTree, reload, ...operations };
}
