// An open code folder of one account: its tree, its texts and its language server, and what concerns several of them. It
// outlives the workbench that shows it.
import { flattenFileTree } from '../../agents/composer/codeReferences';
import { isDesktop } from '../../core/desktopBridge';
import { useCodeEditorGuard } from '../../core/guards/useCodeEditorGuard';
import type { AppServices } from '../../core/services';
import { isPreviewableImage, readImagePreview } from '../assets/imagePreview';
import { explorerSubtreeIds, findExplorerNode } from '../explorer/explorerTree';
import { type MoveResult, ProjectTree } from '../explorer/projectTree';
import { LanguageSession } from '../language/languageSession';
import { codeFilePath, isAbsoluteCodeRoot, pathBaseName, relativeCodePath, separatorOf } from '../model/codePaths';
import type { CodeFolder, ExplorerFileSystem } from '../model/codeServices';
import { engineProfileOf } from '../model/engineProfile';
import type { ExplorerNode } from '../model/explorerNode';
import { Failures } from '../model/failures';
import { isFileDirty, type OpenFile, type TextPlace } from '../model/openFile';
import { Question } from '../model/question';
import type { PatchDirtyChoice } from '../patches/applyAgentPatch';
import { readSourceFile } from '../services/readSourceFile';
import { onTerminalPrompt } from '../terminal/ptyClient';
import { FolderTexts, type TextFiles } from '../texts/folderTexts';
import { KeptTexts } from '../texts/keptTexts';
import { FileImports } from './fileImports';
import { isCodeRootThere, prepareCodeRoot } from './prepareCodeRoot';
import type { WorkbenchLayout } from './workbenchLayout';

type Services = Pick<
  AppServices,
  'projects' | 'scopedFs' | 'codeGraph' | 'languageServer' | 'unsavedWork' | 'fileSystemForRoot'
>;
type NamedFile = Pick<ExplorerNode, 'id' | 'name'>;

const REREAD_AFTER_MS = 150;

export class OpenCodeFolder {
  readonly rootPath: string;
  readonly onDisk: boolean;
  readonly fs: ExplorerFileSystem;
  readonly tree: ProjectTree;
  readonly texts: FolderTexts;
  readonly language: LanguageSession;
  readonly imports = new FileImports(this);
  /** What the explorer says until it works. */
  readonly failures = new Failures();
  /** May a file be overwritten that another program has changed? */
  readonly overwriting = new Question<OpenFile, boolean>(false);
  /** What about the unsaved edits in files that a patch changes? */
  readonly patching = new Question<readonly OpenFile[], PatchDirtyChoice>('cancel');
  #hasRestored = false;
  #rereading: ReturnType<typeof setTimeout> | undefined;

  constructor(
    readonly place: CodeFolder,
    private readonly services: Services,
  ) {
    const { projectId, pluginType, rootPath } = place;
    const { scopedFs, projects, languageServer, unsavedWork, fileSystemForRoot } = services;
    this.rootPath = rootPath;
    this.onDisk = isDesktop() && isAbsoluteCodeRoot(rootPath);
    this.fs = this.#guarded(fileSystemForRoot(rootPath));
    this.tree = new ProjectTree({
      mode: this.onDisk ? 'disk' : 'mock',
      ...{ rootPath, fs: this.fs, profile: engineProfileOf(pluginType), failures: this.failures },
      checkRoot: async () => void (await isCodeRootThere(scopedFs, await projects.getById(projectId), rootPath)),
    });
    const editor = `code:${pluginType}:${rootPath}`;
    this.texts = new FolderTexts({
      files: this.onDisk ? this.#filesOnDisk() : this.#filesInPage(),
      kept: new KeptTexts(unsavedWork, { projectId, editor }, () => this.texts.all()),
      mayOverwrite: (file) => this.overwriting.ask(file),
      onSaved: (id) => {
        this.invalidate([id]);
        void this.tree.reload({ silent: true });
      },
    });
    const { texts, onDisk, prepareRoot } = this;
    this.language = new LanguageSession({ place, onDisk, texts, languageServer, prepareRoot });
  }

  /** Makes sure that the folder is there. */
  readonly prepareRoot = async (): Promise<void> => {
    const { scopedFs, projects } = this.services;
    await prepareCodeRoot(scopedFs, await projects.getById(this.place.projectId), this.rootPath);
  };

  /** A workbench shows the folder. Gives the end of that. */
  show(layout: WorkbenchLayout): () => void {
    const { tree, texts, place } = this;
    const rememberTabs = () => {
      const { files, activeId } = texts.state.getState();
      if (this.#hasRestored) layout.keepTabs({ openFileIds: files.map(({ id }) => id), activeFileId: activeId });
    };
    const lookAgain = () => void tree.reload({ silent: true });
    const key = `${place.projectId}:${place.pluginType}`;
    const guard = useCodeEditorGuard.getState();
    guard.register(key, {
      saveAll: () => texts.saveAll(),
      discardAll: () => texts.discardAll(),
      getDirtyNames: () =>
        texts
          .all()
          .filter(isFileDirty)
          .map(({ name }) => name),
    });
    window.addEventListener('focus', lookAgain);
    const endings = [
      () => guard.unregister(key),
      () => window.removeEventListener('focus', lookAgain),
      texts.subscribe(rememberTabs),
      tree.state.subscribe(({ phase, tree }, before) => {
        if (phase !== before.phase && phase !== 'loading') void this.#restoreTexts(layout).then(rememberTabs);
        // Every new tree may mean changed files; without one they are gone.
        if (tree !== before.tree || phase === 'failed') this.#rereadSoon();
      }),
      this.language.start(),
      ...(this.onDisk ? [onTerminalPrompt(lookAgain)] : []),
    ];
    rememberTabs();
    void tree.reload({ silent: tree.state.getState().phase === 'ready' });
    return () => {
      for (const end of endings) end();
      void layout.flush();
    };
  }

  /** Shows a file in the editor. The explorer says why it can't be read. */
  async open(file: NamedFile, place?: TextPlace): Promise<void> {
    await this.failures.watch('open', () => this.texts.open(file, place)).catch(() => {});
  }

  /** The same for a file that somebody else names. Nothing happens when there is none. */
  async openPath(path: string, place?: TextPlace): Promise<void> {
    const file = await this.findFile(path);
    if (file) await this.open(file, place);
  }

  /** By its path on the disk or from the folder, with "/" on every system. */
  async findFile(path: string): Promise<NamedFile | null> {
    const [known] = flattenFileTree(this.tree.tree).filter((file) => file.path === path);
    if (known) return known.node;
    const id = this.onDisk ? path.replaceAll('/', separatorOf(this.rootPath)) : path;
    return this.tree.findFile(this.onDisk && !isAbsoluteCodeRoot(id) ? codeFilePath(this.rootPath, path) : id);
  }

  /** What people have in a file, by its path with "/". */
  readonly readText = (path: string): Promise<string> => {
    const wanted = path.toLowerCase();
    const open = this.texts.all().find(({ id }) => id.replaceAll('\\', '/').toLowerCase() === wanted);
    return this.texts.read(open ?? { id: path, name: pathBaseName(path) });
  };

  async save(id: string): Promise<void> {
    await this.failures.watch(`save ${id}`, () => this.texts.save(id)).catch(() => {});
  }

  async create(parent: ExplorerNode, name: string, kind: ExplorerNode['kind']): Promise<ExplorerNode> {
    await this.prepareRoot();
    const node = await this.tree.createEntry(parent, name, kind);
    this.invalidate();
    // Whoever makes a file wants to write in it.
    if (kind === 'file') void this.open(node, { line: 1 });
    return node;
  }

  async rename(node: ExplorerNode, name: string): Promise<ExplorerNode> {
    await this.texts.settled();
    const renamed = await this.tree.renameEntry(node, name);
    this.texts.follow(node, renamed);
    this.invalidate();
    return renamed;
  }

  async move(ids: readonly string[], folder: ExplorerNode): Promise<MoveResult> {
    await this.texts.settled();
    const result = await this.tree.moveEntries(ids, folder.id);
    for (const { before, after } of result.moved) this.texts.follow(before, after);
    if (result.moved.length > 0) this.invalidate();
    return result;
  }

  async remove(node: ExplorerNode): Promise<void> {
    await this.texts.settled();
    await this.tree.deleteEntry(node);
    this.texts.close([...explorerSubtreeIds(node), ...this.texts.at(node.id).map(({ id }) => id)]);
    this.invalidate();
  }

  async refresh(): Promise<void> {
    await this.tree.refresh();
    this.invalidate();
  }

  /** Files have changed: these, or nobody knows which. */
  invalidate(ids?: readonly string[]): void {
    const paths = ids?.flatMap((id) => relativeCodePath(this.rootPath, id) ?? []);
    void this.services.codeGraph.invalidate(this.place, paths);
  }

  /** The tabs of the last visit come back once their folder is there; what was left unsaved doesn't wait for it. */
  async #restoreTexts(layout: WorkbenchLayout): Promise<void> {
    if (this.#hasRestored) return;
    const isThere = this.tree.state.getState().phase === 'ready';
    const tabs = (await layout.lastTabs) ?? { openFileIds: [], activeFileId: null };
    const found = isThere ? await Promise.all(tabs.openFileIds.map((id) => this.tree.findFile(id))) : [];
    const files = found.filter((file) => file !== null);
    await this.texts.restore(files, tabs);
    this.#hasRestored ||= isThere;
    this.#rereadSoon();
  }

  #rereadSoon(): void {
    clearTimeout(this.#rereading);
    this.#rereading = setTimeout(() => void this.texts.lookAtFiles().catch(() => {}), REREAD_AFTER_MS);
  }

  /** The same files; whoever writes the file of an engine's project does so beside that engine. */
  #guarded(files: ExplorerFileSystem): ExplorerFileSystem {
    const writeFile = async (path: string, text: string) => {
      const write = () => files.writeFile(path, text);
      if (pathBaseName(path) !== 'project.godot') return write();
      await this.language.writeProjectFile((await files.stat(path)).modifiedAtMs, write);
    };
    return new Proxy(files, {
      get: (_, name) => {
        const own: unknown = Reflect.get(files, name);
        return name === 'writeFile' ? writeFile : typeof own === 'function' ? own.bind(files) : own;
      },
    });
  }

  #filesOnDisk(): TextFiles {
    const { fs } = this;
    const { scopedFs } = this.services;
    return {
      read: async ({ id, name }) =>
        isPreviewableImage(name)
          ? { text: '', previewSrc: await readImagePreview(scopedFs, id, name) }
          : readSourceFile(fs, id),
      write: async (id, text) => {
        // The folder for code may have been deleted, and is made again; the project's own never is.
        await this.prepareRoot();
        await fs.writeFile(id, text);
      },
      exists: (id) => fs.exists(id),
      stateOf: async (id) => {
        const { modifiedAtMs, size } = await fs.stat(id);
        return `${modifiedAtMs}:${size}`;
      },
    };
  }

  /** Without a disk the tree has the texts. */
  #filesInPage(): TextFiles {
    const textOf = (id: string) => findExplorerNode(this.tree.tree, id)?.content ?? '';
    return {
      read: async ({ id }) => ({ text: textOf(id) }),
      write: async (id, text) => this.tree.keepText(id, text),
      exists: async (id) => findExplorerNode(this.tree.tree, id) !== null,
      stateOf: async (id) => textOf(id),
    };
  }
}
