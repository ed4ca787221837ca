// The files of a code folder as a tree: reads it, and does to the disk and to the tree what people ask for. It shows nothing
// that the disk has refused.
import { createStore } from 'zustand';
import { errorMessage } from '../../../shared/errorMessage';
import {
  assertExplorerEntryName,
  childPathOf,
  codeFilePath,
  pathBaseName,
  relativeCodePath,
  SKIPPED_PROJECT_DIRS,
} from '../model/codePaths';
import type { ExplorerFileSystem } from '../model/codeServices';
import type { EngineProfile } from '../model/engineProfile';
import type { ExplorerNode } from '../model/explorerNode';
import type { Failures } from '../model/failures';
import {
  findExplorerNode,
  findExplorerParent,
  insertExplorerChild,
  rebaseExplorerNode,
  removeExplorerNode,
  replaceExplorerNode,
  setExplorerFileContent,
  validateExplorerMove,
} from './explorerTree';
import { loadProjectTree } from './loadProjectTree';
import { buildMockProjectTree } from './mockProjectTree';

/** `mock` is a folder that lives in the page only. */
type ProjectTreeMode = 'disk' | 'mock';

interface MovedNode {
  before: ExplorerNode;
  after: ExplorerNode;
}

export interface MoveResult {
  moved: MovedNode[];
  /** The entry's name, ": " and why it stayed. */
  failures: string[];
}

interface ReloadOptions {
  /** The tree stays usable meanwhile. */
  silent?: boolean;
  throwOnError?: boolean;
}

interface ProjectTreeState {
  /** People wait while it is loading. After a failure the tree stays as it was known. */
  phase: 'loading' | 'ready' | 'failed';
  tree: ExplorerNode;
  /** Where new entries and copies go; the code folder itself when it is gone. */
  selectedFolderId: string | null;
}

interface Parts {
  mode: ProjectTreeMode;
  rootPath: string;
  fs: ExplorerFileSystem;
  profile: EngineProfile;
  failures: Failures;
  /** Fails when the folder is gone. One that is still to be made is an empty one. */
  checkRoot(): Promise<void>;
}

const READING = 'read folder';

/** Disks may be case-insensitive: two names that differ only in case are a conflict. */
function findNamed(parent: ExplorerNode, name: string, exceptId?: string): ExplorerNode | undefined {
  const wanted = name.toLowerCase();
  return parent.children?.find((child) => child.id !== exceptId && child.name.toLowerCase() === wanted);
}

export class ProjectTree {
  readonly mode: ProjectTreeMode;
  readonly state;
  private readonly parts: Parts;
  private readonly onDisk: boolean;
  private newestLoad: Promise<unknown> | null = null;
  /** Counts the changes by operations: a folder that was read before one of them is stale. */
  private changes = 0;
  /** Deep or full folders that people have looked into. */
  private readonly opened = new Set<string>();
  private createdInPage = 0;

  constructor(parts: Parts) {
    const { mode, rootPath, profile } = parts;
    this.parts = parts;
    this.mode = mode;
    this.onDisk = mode === 'disk';
    const empty: ExplorerNode = { id: rootPath, name: pathBaseName(rootPath), kind: 'folder', children: [] };
    this.state = createStore<ProjectTreeState>(() => ({
      phase: this.onDisk ? 'loading' : 'ready',
      tree: this.onDisk ? empty : buildMockProjectTree(profile),
      selectedFolderId: null,
    }));
  }

  get tree(): ExplorerNode {
    return this.state.getState().tree;
  }

  async reload({ silent = false, throwOnError = false }: ReloadOptions = {}): Promise<void> {
    if (!this.onDisk) return;
    if (!silent) this.state.setState({ phase: 'loading' });
    const read = async (): Promise<ExplorerNode> => {
      const before = this.changes;
      const { fs, checkRoot } = this.parts;
      await checkRoot();
      const id = await fs.getRoot();
      const root = { id, name: pathBaseName(id), isCodeRoot: true };
      const loaded = await loadProjectTree(fs, root, (folder) => this.opened.has(folder));
      return before === this.changes || this.newestLoad !== load ? loaded : read();
    };
    const load = this.parts.failures.watch(READING, read);
    this.newestLoad = load;
    const isNewest = () => this.newestLoad === load;
    try {
      const tree = await load;
      if (isNewest()) this.state.setState({ phase: 'ready', tree });
    } catch (error) {
      if (isNewest()) this.state.setState({ phase: 'failed' });
      if (throwOnError) throw error;
    } finally {
      // A reload that a newer one has replaced waits for that: its caller wants the present files.
      if (!isNewest()) await this.newestLoad?.catch(() => {});
    }
  }

  /** A reload that fails for its caller too. */
  refresh(): Promise<void> {
    return this.reload({ throwOnError: true });
  }

  /** Reads a folder whole that was too deep or too full for the first look. */
  async openFolder({ id, name }: Pick<ExplorerNode, 'id' | 'name'>): Promise<void> {
    if (!this.onDisk) return;
    this.opened.add(id);
    const folder = await loadProjectTree(this.parts.fs, { id, name }, (path) => this.opened.has(path));
    this.change((tree) => replaceExplorerNode(tree, folder));
  }

  /** A file by its path, also where the tree doesn't reach. null when there is none, and in skipped folders. */
  async findFile(path: string): Promise<Pick<ExplorerNode, 'id' | 'name'> | null> {
    const known = findExplorerNode(this.tree, path);
    if (known) return known.kind === 'file' ? known : null;
    const { rootPath, fs } = this.parts;
    const names = relativeCodePath(rootPath, path)?.split('/');
    const isOutside = !names || names.some((name) => SKIPPED_PROJECT_DIRS.has(name) || /^\.{0,2}$/.test(name));
    if (!this.onDisk || isOutside) return null;
    const { isFile } = await fs.stat(path).catch(() => ({ isFile: false }));
    return isFile ? { id: path, name: pathBaseName(path) } : null;
  }

  async createEntry({ id: parentId }: ExplorerNode, name: string, kind: ExplorerNode['kind']): Promise<ExplorerNode> {
    const parent = findExplorerNode(this.tree, parentId);
    if (parent?.kind !== 'folder') throw new Error('ENOENT');
    await this.assertFreeName(parent, name);
    const id = this.onDisk ? childPathOf(parentId, name) : this.nextId();
    if (this.onDisk) await this.parts.fs.createEntry(id, kind);
    const node: ExplorerNode = { id, name, kind, ...(kind === 'folder' ? { children: [] } : { content: '' }) };
    this.put(node, parentId);
    return node;
  }

  async renameEntry(node: ExplorerNode, name: string): Promise<ExplorerNode> {
    if (node.id === this.tree.id) throw new Error('INVALID_DESTINATION');
    const parent = findExplorerParent(this.tree, node.id);
    if (!parent) throw new Error('ENOENT');
    await this.assertFreeName(parent, name, node.id);
    if (name === node.name) return node;
    const renamed = this.onDisk ? rebaseExplorerNode(node, childPathOf(parent.id, name), name) : { ...node, name };
    if (this.onDisk) await this.parts.fs.renameEntry(node.id, renamed.id);
    this.put(renamed, parent.id, node.id);
    return renamed;
  }

  async moveEntries(ids: readonly string[], destinationId: string): Promise<MoveResult> {
    const result: MoveResult = { moved: [], failures: [] };
    for (const before of validateExplorerMove(this.tree, ids, destinationId)) {
      const after = this.onDisk ? rebaseExplorerNode(before, childPathOf(destinationId, before.name)) : before;
      try {
        if (this.onDisk) await this.parts.fs.renameEntry(before.id, after.id);
        this.put(after, destinationId, before.id);
        result.moved.push({ before, after });
      } catch (cause) {
        result.failures.push(`${before.name}: ${errorMessage(cause)}`);
      }
    }
    return result;
  }

  async deleteEntry(node: ExplorerNode): Promise<void> {
    if (node.id === this.parts.rootPath || node.id === this.tree.id) {
      throw new Error('Cannot delete the workspace root');
    }
    if (this.onDisk) await this.parts.fs.delete(node.id);
    this.change((tree) => removeExplorerNode(tree, node.id));
  }

  /** Without a disk the tree keeps the texts. */
  keepText(id: string, content: string): void {
    this.change((tree) => setExplorerFileContent(tree, id, content));
  }

  select(selectedFolderId: string): void {
    this.state.setState({ selectedFolderId });
  }

  /** Adds a node, or replaces it when a reload has found it already. `earlierId` is its id before a move. */
  put(node: ExplorerNode, parentId: string, earlierId = node.id): void {
    const placeOf = (id: string) => {
      const below = relativeCodePath(earlierId, id);
      return id === earlierId ? node.id : below === null ? id : codeFilePath(node.id, below);
    };
    for (const id of [...this.opened]) this.opened.add(placeOf(id));
    this.state.setState(({ selectedFolderId: id }) => ({ selectedFolderId: id && placeOf(id) }));
    this.change((tree) =>
      insertExplorerChild(removeExplorerNode(removeExplorerNode(tree, earlierId), node.id), parentId, node),
    );
  }

  private async assertFreeName(parent: ExplorerNode, name: string, exceptId?: string): Promise<void> {
    assertExplorerEntryName(name);
    const taken = findNamed(parent, name, exceptId);
    if (!taken) return;
    if (!this.onDisk || (await this.parts.fs.exists(taken.id))) throw new Error('NAME_CONFLICT');
    // The tree is stale: another program has deleted the entry.
    this.change((tree) => removeExplorerNode(tree, taken.id));
  }

  private change(change: (tree: ExplorerNode) => ExplorerNode): void {
    this.changes += 1;
    this.state.setState(({ tree }) => ({ tree: change(tree) }));
  }

  private nextId(): string {
    this.createdInPage += 1;
    return `mk_${this.createdInPage}`;
  }
}
