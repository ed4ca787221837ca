// An open code folder of one account: its tree, its texts and its language server, and what concerns several of them. It
// outlives the workbench that shows it.
import { flattenFileTree } from '../../agents/composer/codeReferences';
import { isDesktop } from '../../core/desktopBridge';
import { useCodeEditorGuard } from '../../core/guards/useCodeEditorGuard';
import type { AppServices } from '../../core/services';
import type { UnreadAnswer } from '../../core/unsavedCopy';
import { explorerSubtreeIds } from '../explorer/explorerTree';
import { type MoveResult, ProjectTree } from '../explorer/projectTree';
import { LanguageSession } from '../language/languageSession';
import { codeFilePath, isAbsoluteCodeRoot, pathBaseName, relativeCodePath, separatorOf } from '../model/codePaths';
import type { CodeFolder, ExplorerFileSystem } from '../model/codeServices';
import { engineProfileOf } from '../model/engineProfile';
import type { ExplorerNode } from '../model/explorerNode';
import { Failures } from '../model/failures';
import type { OpenFile, TextPlace } from '../model/openFile';
import { Question } from '../model/question';
import type { PatchCard } from '../model/sourceBundle';
import type { PatchDirtyChoice } from '../patches/applyAgentPatch';
import { GivenTexts } from '../patches/givenTexts';
import { PatchJournal } from '../patches/patchJournal';
import { onTerminalPrompt } from '../terminal/ptyClient';
import { PtySessions } from '../terminal/ptySessions';
import { FolderTexts } from '../texts/folderTexts';
import { KeptTexts } from '../texts/keptTexts';
import { FileImports } from './fileImports';
import { isCodeRootThere, prepareCodeRoot } from './prepareCodeRoot';
import { besideEngines, textsInTree, textsOnDisk } from './textFiles';
import type { WorkbenchLayout } from './workbenchLayout';

type Services = Pick<
  AppServices,
  'projects' | 'scopedFs' | 'codeGraph' | 'languageServer' | 'unsavedWork' | 'fileSystemForRoot'
>;
type NamedFile = Pick<ExplorerNode, 'id' | 'name'>;

export interface OpenFolderPlace extends CodeFolder {
  /** Stays the same when the folder moves together with its project. */
  rootName: string;
}

const REREAD_AFTER_MS = 150;
/** Language servers write Windows paths in another case. Other systems may have case-sensitive disks. */
function comparable(path: string): string {
  const written = path.replaceAll('\\', '/');
  return /^([a-z]:|\/\/)/i.test(written) ? written.toLowerCase() : written;
}

export class OpenCodeFolder {
  readonly rootPath: string;
  readonly onDisk: boolean;
  readonly fs: ExplorerFileSystem;
  readonly tree: ProjectTree;
  readonly texts: FolderTexts;
  readonly language: LanguageSession;
  readonly terminals: PtySessions;
  readonly imports = new FileImports(this);
  readonly journal: PatchJournal;
  readonly given: GivenTexts;
  /** Shown in the explorer until the same thing works. */
  readonly failures = new Failures();
  /** Why texts could not be saved, by their ids. */
  readonly saving = new Failures();
  /** May a file be overwritten that another program has changed? */
  readonly overwriting = new Question<OpenFile, boolean>(false);
  /** What about the unsaved edits in files that a patch changes? */
  readonly patching = new Question<readonly OpenFile[], PatchDirtyChoice>('cancel');
  /** What about unsaved texts of the last run that can't be read, for this reason? */
  readonly unread = new Question<unknown, UnreadAnswer | 'later'>('later');
  private unsaved: ReadonlySet<string> = new Set();
  private hasRestored = false;
  /** Its folder could not be read the last time. */
  private isAway = false;
  private rereading: ReturnType<typeof setTimeout> | undefined;

  constructor(
    readonly place: OpenFolderPlace,
    private readonly services: Services,
  ) {
    const { projectId, pluginType, rootPath, rootName } = place;
    const { scopedFs, languageServer, unsavedWork, fileSystemForRoot } = services;
    this.rootPath = rootPath;
    this.onDisk = isDesktop() && isAbsoluteCodeRoot(rootPath);
    this.fs = besideEngines(fileSystemForRoot(rootPath), () => this.language);
    this.tree = new ProjectTree({
      mode: this.onDisk ? 'disk' : 'mock',
      rootPath,
      fs: this.fs,
      profile: engineProfileOf(pluginType),
      failures: this.failures,
      checkRoot: this.checkRoot,
    });
    const editor = `code:${pluginType}:${rootName}`;
    this.journal = new PatchJournal(unsavedWork, { projectId, editor: `patch of ${editor}` });
    this.given = new GivenTexts(unsavedWork, { projectId, editor: `agent of ${editor}` });
    this.texts = new FolderTexts({
      files: this.onDisk ? textsOnDisk(this.fs, scopedFs, this.prepareRoot) : textsInTree(this.tree),
      kept: new KeptTexts(unsavedWork, { projectId, editor }, rootPath, () => this.texts.all()),
      mayOverwrite: (file) => this.overwriting.ask(file),
      askAboutUnread: async (error) => {
        const answer = await this.unread.ask(error);
        if (answer === 'later') throw error;
        return answer;
      },
      onSaved: (id) => {
        this.invalidate([id]);
        void this.tree.reload({ silent: true });
      },
    });
    this.texts.state.subscribe(({ activeId }, before) => {
      this.followUnsaved();
      // Another program may have changed its file while something else was shown.
      if (activeId !== before.activeId) this.rereadSoon();
    });
    const { texts, onDisk, prepareRoot } = this;
    this.terminals = new PtySessions(rootPath, prepareRoot);
    this.language = new LanguageSession({ place, onDisk, texts, languageServer, prepareRoot });
  }

  /** Makes sure that the folder exists. */
  readonly prepareRoot = async (): Promise<void> => {
    const { scopedFs, projects } = this.services;
    await prepareCodeRoot(scopedFs, await projects.getById(this.place.projectId), this.rootPath);
  };

  /** Fails when the folder is gone. One that is still to be made counts as there. */
  private readonly checkRoot = async (): Promise<void> => {
    const { scopedFs, projects } = this.services;
    await isCodeRootThere(scopedFs, await projects.getById(this.place.projectId), this.rootPath);
  };

  /** To be called by a workbench that shows the folder. Returns the cleanup. */
  show(layout: WorkbenchLayout): () => void {
    const { tree, texts } = this;
    const rememberTabs = () => {
      const { files, activeId } = texts.state.getState();
      if (this.hasRestored) layout.keepTabs({ openFileIds: files.map(({ id }) => id), activeFileId: activeId });
    };
    // Fails when the screen was closed before people had answered what becomes of the texts: the next screen asks again.
    const restore = () => void this.restoreTexts(layout).then(rememberTabs, () => {});
    const lookAgain = () => void tree.reload({ silent: true });
    window.addEventListener('focus', lookAgain);
    const endings = [
      () => window.removeEventListener('focus', lookAgain),
      this.askBeforeLeaving(),
      texts.state.subscribe(rememberTabs),
      tree.state.subscribe(({ phase, tree }, before) => {
        if (phase !== before.phase && phase !== 'loading') restore();
        if (phase === 'failed') this.isAway = true;
        if (phase === 'ready' && this.isAway) this.goOn();
        // Every new tree may mean changed files; without one they are gone.
        if (tree !== before.tree || phase === 'failed') this.rereadSoon();
      }),
      this.language.start(),
      ...(this.onDisk ? [onTerminalPrompt(lookAgain)] : []),
    ];
    this.takeBackPatch().catch((error: unknown) =>
      console.warn('Could not take back a patch that was cut off.', error),
    );
    rememberTabs();
    const isReady = tree.state.getState().phase === 'ready';
    if (isReady) restore();
    void tree.reload({ silent: isReady });
    return () => {
      for (const end of endings) end();
      void layout.flush();
    };
  }

  /** Shows a file in the editor. The explorer says why it can't be read. */
  async open(file: NamedFile, place?: TextPlace): Promise<void> {
    await this.failures.watch('open', () => this.texts.open(file, place)).catch(() => {});
  }

  /** The same by a path. Nothing happens when there is no such file. */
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
    const wanted = comparable(path);
    const open = this.texts.all().find(({ id }) => comparable(id) === wanted);
    return this.texts.read(open ?? { id: path, name: pathBaseName(path) });
  };

  async save(id: string): Promise<void> {
    await this.saving.watch(id, () => this.texts.save(id)).catch(() => {});
  }

  async create(parent: ExplorerNode, name: string, kind: ExplorerNode['kind']): Promise<ExplorerNode> {
    await this.prepareRoot();
    const node = await this.tree.createEntry(parent, name, kind);
    this.invalidate();
    if (kind === 'file') void this.open(node);
    return node;
  }

  async rename(node: ExplorerNode, name: string): Promise<ExplorerNode> {
    const renamed = await this.texts.whileNothingIsWritten(async () => {
      const after = await this.tree.renameEntry(node, name);
      this.texts.follow(node, after);
      return after;
    });
    this.invalidate();
    return renamed;
  }

  async move(ids: readonly string[], folder: ExplorerNode): Promise<MoveResult> {
    const result = await this.texts.whileNothingIsWritten(async () => {
      const { moved, failures } = await this.tree.moveEntries(ids, folder.id);
      for (const { before, after } of moved) this.texts.follow(before, after);
      return { moved, failures };
    });
    if (result.moved.length > 0) this.invalidate();
    return result;
  }

  async remove(node: ExplorerNode): Promise<void> {
    await this.texts.whileNothingIsWritten(async () => {
      await this.tree.deleteEntry(node);
      this.texts.close([...explorerSubtreeIds(node), ...this.texts.at(node.id).map(({ id }) => id)]);
    });
    this.invalidate();
  }

  /**
   * Rolls back a patch that was interrupted. `reopen` lets people decide on it again, and answers whether that is
   * saved: until then the journal keeps the patch's card.
   */
  async takeBackPatch(reopen: (card: PatchCard) => Promise<boolean> = async () => false): Promise<void> {
    if (!this.onDisk) return;
    await this.texts.whileNothingIsWritten(async () => {
      const card = await this.journal.takeBack(this);
      if (card && (await reopen(card))) await this.journal.end();
    });
    this.rereadSoon();
  }

  async refresh(): Promise<void> {
    await this.tree.refresh();
    this.invalidate();
  }

  /** These files have changed; without ids, any may have. */
  invalidate(ids?: readonly string[]): void {
    const paths = ids?.flatMap((id) => relativeCodePath(this.rootPath, id) ?? []);
    void this.services.codeGraph.invalidate(this.place, paths);
  }

  private askBeforeLeaving(): () => void {
    const { texts, place } = this;
    const key = `${place.projectId}:${place.pluginType}`;
    const { register, unregister } = useCodeEditorGuard.getState();
    register(key, {
      saveAll: () => texts.saveAll(),
      discardAll: () => void this.discardUnsaved(),
      getDirtyNames: () => texts.unsaved().map(({ name }) => name),
    });
    return () => unregister(key);
  }

  /** For people who leave: nothing is unsaved afterwards. While the folder's drive is unplugged, the edits are kept for its return. */
  private async discardUnsaved(): Promise<void> {
    const isThere = this.checkRoot().then(
      () => true,
      () => false,
    );
    await this.texts.discardIn(isThere);
    if (!(await isThere)) this.hasRestored = false;
  }

  /** The folder is back: clears the failures that came of its absence. */
  private goOn(): void {
    this.isAway = false;
    this.terminals.goOn();
    for (const id of this.saving.state.getState().keys()) this.saving.forget(id);
  }

  private followUnsaved(): void {
    const unsaved = new Set(this.texts.unsaved().map(({ id }) => id));
    // Another program may have changed the file of a text whose edits are undone.
    if ([...this.unsaved].some((id) => !unsaved.has(id))) this.rereadSoon();
    this.unsaved = unsaved;
    // A failed save is obsolete once the text is closed, or saved in another way.
    for (const id of this.saving.state.getState().keys()) if (!unsaved.has(id)) this.saving.forget(id);
  }

  /** The tabs of the last visit come back once their folder is there; what was left unsaved comes back without it. */
  private async restoreTexts(layout: WorkbenchLayout): Promise<void> {
    if (this.hasRestored) return;
    const isThere = this.tree.state.getState().phase === 'ready';
    const tabs = (await layout.lastTabs) ?? { openFileIds: [], activeFileId: null };
    const found = isThere ? await Promise.all(tabs.openFileIds.map((id) => this.tree.findFile(id))) : [];
    const files = found.filter((file) => file !== null);
    await this.texts.restore(files, tabs);
    this.hasRestored ||= isThere;
    this.rereadSoon();
  }

  private rereadSoon(): void {
    clearTimeout(this.rereading);
    this.rereading = setTimeout(() => void this.texts.lookAtFiles().catch(() => {}), REREAD_AFTER_MS);
  }
}
