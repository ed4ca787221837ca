// The language server of an open code folder: finds the one for the file in the editor, tells it of the open texts and keeps
// what it finds in them.
import type { WorkspaceEdit } from 'vscode-languageserver-protocol';
import { createStore } from 'zustand';
import type { LanguageServerStartResult } from '../../../shared/bridge';
import { errorMessage } from '../../../shared/errorMessage';
import { isDesktop } from '../../core/desktopBridge';
import type { CodeDiagnostic } from '../model/codeDiagnostic';
import type { CodeFolder, LanguageServerService } from '../model/codeServices';
import type { FolderTexts } from '../texts/folderTexts';
import type { LanguageServerClient } from './languageServerClient';

const NOTICES: Record<NonNullable<LanguageServerStartResult['reason']>, string> = {
  builtin: 'Showing built-in editor diagnostics where available.',
  'unsupported-language': 'No language server is available for this file type. Syntax highlighting is still available.',
  'missing-project':
    'No matching project configuration was found for this file. Open its project folder to enable language diagnostics.',
  'no-project': 'Open a source file to detect its language and available diagnostics.',
  'multiple-projects': 'Multiple projects detected. Open a source file to select its language server.',
};
const NO_LOCAL_FOLDER =
  'Diagnostics need a local project folder. Link this ProjectPluginContext to an existing folder to enable LSP.';

interface LanguageSessionState {
  /** False while a server starts. */
  ready: boolean;
  notice?: string;
  error?: string;
  /** The server could not be used. */
  degraded: boolean;
  diagnostics: readonly CodeDiagnostic[];
  /** A change that the server proposes and the user has to look at. */
  pendingEdit: WorkspaceEdit | null;
}

interface Parts {
  place: CodeFolder;
  onDisk: boolean;
  texts: Pick<FolderTexts, 'state' | 'all'>;
  languageServer: LanguageServerService;
  prepareRoot(): Promise<void>;
}

interface Server {
  url: string;
  client: LanguageServerClient;
  languageId: string;
  /** Lower case, with "/". */
  folder: string;
}

const IDLE: LanguageSessionState = {
  ready: false,
  degraded: false,
  notice: undefined,
  error: undefined,
  diagnostics: [],
  pendingEdit: null,
};

const fileEnding = (languageId: string) => (languageId === 'csharp' ? '.cs' : '.gd');
const serverLanguageFor = (serverId: string) => (serverId === 'csharp' ? 'csharp' : 'gdscript');
const comparable = (path: string) => path.replaceAll('\\', '/').toLowerCase();

export class LanguageSession {
  readonly state = createStore<LanguageSessionState>(() => IDLE);
  private server: Server | null = null;
  private isOpen = false;
  /** Identifies the latest search for a server: older ones are stale. */
  private search: object | null = null;
  /** When the engine that runs, or may be starting, was asked to start. */
  private startedAt = 0;

  constructor(private readonly parts: Parts) {}

  /** To be called by a workbench that opens. Returns the cleanup, which ends the server. */
  start(): () => void {
    const { onDisk, texts } = this.parts;
    if (!onDisk) {
      const why = isDesktop() ? { degraded: true, error: NO_LOCAL_FOLDER } : { notice: NOTICES.builtin };
      this.state.setState({ ...IDLE, ready: true, ...why });
      return () => {};
    }
    this.isOpen = true;
    // A server that is left over from before a reload doesn't know this page.
    void this.startAnew(async () => {});
    const unsubscribe = texts.state.subscribe(({ activeId }, before) => {
      this.tellTexts();
      // Without a file the server has nothing to change to.
      if (activeId !== null && activeId !== before.activeId) void this.find();
    });
    return () => {
      unsubscribe();
      this.isOpen = false;
      void this.end();
    };
  }

  clearEdit(): void {
    this.state.setState({ pendingEdit: null });
  }

  /**
   * Writes the file of an engine's project without a race: at the end of its start an engine writes back what it read
   * at the beginning, over any save in between. So a start that isn't over is aborted, and repeated afterwards.
   */
  async writeProjectFile(writtenAt: number, write: () => Promise<void>): Promise<void> {
    const isStarting = this.isOpen && this.server?.languageId !== 'csharp' && writtenAt <= this.startedAt;
    await (isStarting ? this.startAnew(write) : write());
  }

  private async startAnew(inBetween: () => Promise<void>): Promise<void> {
    await this.end();
    try {
      await inBetween();
    } finally {
      if (this.isOpen) void this.find();
    }
  }

  /** The host keeps the server that runs as long as no file of another engine project is active. */
  private async find(): Promise<void> {
    const search = {};
    this.search = search;
    const earlierStart = this.startedAt;
    this.startedAt = Date.now();
    const { place, languageServer, prepareRoot, texts } = this.parts;
    const { activeId } = texts.state.getState();
    try {
      await prepareRoot();
      if (search !== this.search) return;
      const { projectId, pluginType, rootPath } = place;
      const [answer, { LanguageServerClient }] = await Promise.all([
        languageServer.startSession({
          projectId,
          pluginType,
          rootPath,
          serverId: 'auto',
          ...(activeId !== null && { activeFilePath: activeId }),
        }),
        import('./languageServerClient'),
      ]);
      if (search !== this.search) return;
      if (answer.websocketUrl === null || answer.websocketUrl === this.server?.url) this.startedAt = earlierStart;
      this.follow(answer, new LanguageServerClient());
    } catch (error) {
      if (search === this.search) this.fail(errorMessage(error));
    }
  }

  private follow(answer: LanguageServerStartResult, client: LanguageServerClient): void {
    const { started, degraded, error, reason, websocketUrl: url, serverId, projectRoot } = answer;
    if (!started && !degraded && !error) {
      if (!this.server) this.state.setState({ ...IDLE, ready: true, notice: NOTICES[reason ?? 'no-project'] });
      return;
    }
    if (url && url === this.server?.url) return;
    this.leaveServer();
    if (!started || !url || !serverId) {
      this.fail(error || 'Language server failed to start.');
      return;
    }

    const rootPath = projectRoot || this.parts.place.rootPath;
    const languageId = serverLanguageFor(serverId);
    const server = { url, client, languageId, folder: `${comparable(rootPath).replace(/\/+$/, '')}/` };
    const isCurrent = () => this.server === server;
    this.server = server;
    client.onDisconnected = (message) => isCurrent() && this.fail(message);
    client.onEdit = (pendingEdit) => isCurrent() && this.state.setState({ pendingEdit });
    client.beforeRequest = () => this.tellTexts();
    client.setOnDiagnostics((diagnostics) => isCurrent() && this.state.setState({ diagnostics }));
    this.tellTexts();
    client.connect(url, { rootPath, languageId }).then(
      () => isCurrent() && this.state.setState({ ready: true }),
      (cause: unknown) => isCurrent() && this.fail(errorMessage(cause)),
    );
  }

  private tellTexts(): void {
    if (!this.server) return;
    const { client, folder, languageId } = this.server;
    const known = this.parts.texts.all().filter(({ id, previewSrc }) => {
      const path = comparable(id);
      return previewSrc === undefined && path.startsWith(folder) && path.endsWith(fileEnding(languageId));
    });
    client.showTexts(languageId, known);
  }

  private leaveServer(): void {
    this.server?.client.dispose();
    this.server = null;
    this.state.setState(IDLE);
  }

  private fail(error: string): void {
    this.leaveServer();
    this.state.setState({ ready: true, degraded: true, error });
  }

  private async end(): Promise<void> {
    this.search = null;
    this.leaveServer();
    await this.parts.languageServer.stopSession(this.parts.place).catch(() => {});
  }
}
