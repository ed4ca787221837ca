import type { MessageConnection } from 'vscode-jsonrpc/browser';
import type {
  Diagnostic,
  InitializeParams,
  InitializeResult,
  PublishDiagnosticsParams,
  WorkspaceEdit,
} from 'vscode-languageserver-protocol';
import { loadEditorApi } from '../editor/loadEditor';
import type { CodeDiagnostic } from '../model/codeDiagnostic';
import { diagnosticKey, fileNameFromUri, toFileUri } from '../model/fileUri';
import { registerLanguageFeatures } from './languageFeatures';
import { severityOf } from './severities';
import { socketConnection } from './socketConnection';

/** How long a server may take to be there, and again to answer. */
export const LANGUAGE_SERVER_TIMEOUT_MS = 60_000;

const CAPABILITIES: InitializeParams['capabilities'] = {
  textDocument: {
    synchronization: { dynamicRegistration: false },
    completion: { completionItem: { snippetSupport: true } },
    hover: { contentFormat: ['markdown', 'plaintext'] },
    codeAction: {
      codeActionLiteralSupport: { codeActionKind: { valueSet: ['quickfix', 'refactor', 'source'] } },
    },
  },
};

interface OpenDocument {
  path: string;
  languageId: string;
  text: string;
}

/** One attempt to talk to a server, from the socket's opening to its end. */
class Attempt {
  readonly ended = new AbortController();
  private readonly endings: (() => void)[] = [];

  onEnd(ending: () => void): void {
    if (this.ended.signal.aborted) runQuietly(ending);
    else this.endings.push(ending);
  }

  end(): void {
    if (this.ended.signal.aborted) return;
    this.ended.abort(new Error('Language server connection closed.'));
    for (const ending of this.endings) runQuietly(ending);
  }
}

function runQuietly(action: () => void): void {
  try {
    action();
  } catch {
    // What is already gone can't be closed.
  }
}

/** Speaks with a language server: tells it of the open files, keeps what it finds in them and asks it for the editor. */
export class LanguageServerClient {
  onDisconnected?: (message: string) => void;
  /** A change that the server proposes; nothing is written until the user agrees. */
  onEdit?: (edit: WorkspaceEdit) => void;
  /** Called before each request of the editor: the server has to have the latest texts. */
  beforeRequest?: () => void;

  private attempt: Attempt | null = null;
  private notify: ((method: string, params: object) => void) | null = null;
  private onDiagnostics?: (diagnostics: CodeDiagnostic[]) => void;
  private readonly documents = new Map<string, OpenDocument>();
  private readonly versions = new Map<string, number>();
  private readonly diagnostics = new Map<string, CodeDiagnostic[]>();

  async connect(url: string, { rootPath, languageId }: { rootPath: string; languageId: string }): Promise<void> {
    this.dispose({ preserveOpenDocuments: true });
    const attempt = new Attempt();
    this.attempt = attempt;
    try {
      const socket = new WebSocket(url);
      attempt.onEnd(() => socket.close());
      await opened(socket, attempt.ended.signal);

      const connection = socketConnection(socket);
      attempt.onEnd(() => connection.dispose());
      connection.onClose(() => {
        if (this.attempt !== attempt) return;
        this.notify = null;
        attempt.end();
        this.onDisconnected?.('Language server connection closed.');
      });
      connection.onNotification('textDocument/publishDiagnostics', (params: PublishDiagnosticsParams) => {
        if (this.attempt === attempt) this.receive(params);
      });
      connection.listen();

      const rootUri = toFileUri(rootPath);
      const { capabilities } = await within(
        connection.sendRequest<InitializeResult>('initialize', {
          processId: null,
          // Without it Godot 3 makes an address of its own, and takes each class for two when it differs from this one.
          rootPath,
          rootUri,
          capabilities: CAPABILITIES,
          clientInfo: { name: 'quorvel-code-editor', version: '0.1.0' },
        } satisfies InitializeParams),
        'Language server did not answer initialize in time.',
        attempt.ended.signal,
      );
      const monaco = await loadEditorApi();
      if (attempt.ended.signal.aborted) return;

      const asking: Pick<MessageConnection, 'sendRequest'> = {
        sendRequest: (...request: [never]) => {
          this.beforeRequest?.();
          return connection.sendRequest(...request);
        },
      };
      attempt.onEnd(
        registerLanguageFeatures(monaco, asking, languageId, rootUri, capabilities, (edit) => this.onEdit?.(edit)),
      );
      this.notify = (method, params) => {
        connection.sendNotification(method, params).catch(() => {});
      };
      this.notify('initialized', {});
      for (const [uri, document] of this.documents) this.sendOpen(uri, document);
    } catch (error) {
      // A newer attempt has replaced this one, or the client was disposed.
      if (this.attempt !== attempt) return;
      this.dispose({ preserveOpenDocuments: true });
      throw error;
    }
  }

  /** The listener gets the whole list, at once and after every change. */
  setOnDiagnostics(listener: (diagnostics: CodeDiagnostic[]) => void): void {
    this.onDiagnostics = listener;
    this.tellDiagnostics();
  }

  /** Tells the server what is open now, as far as it doesn't know. */
  showTexts(languageId: string, texts: readonly { id: string; content: string }[]): void {
    const open = new Set(texts.map(({ id }) => id));
    const closed = [...this.documents.values()].filter(({ path }) => !open.has(path));
    for (const { path } of closed) this.notifyDidClose(path);
    for (const { id, content } of texts) {
      const known = this.documents.get(toFileUri(id));
      if (!known) this.notifyDidOpen(id, languageId, content);
      else if (known.text !== content) this.notifyDidChange(id, content);
    }
  }

  notifyDidOpen(path: string, languageId: string, text: string): void {
    const uri = toFileUri(path);
    const document = { path, languageId, text };
    this.documents.set(uri, document);
    this.sendOpen(uri, document);
  }

  notifyDidChange(path: string, text: string): void {
    const uri = toFileUri(path);
    const document = this.documents.get(uri);
    if (document) document.text = text;
    if (!this.notify) return;
    const version = (this.versions.get(uri) ?? 0) + 1;
    this.versions.set(uri, version);
    this.notify('textDocument/didChange', { textDocument: { uri, version }, contentChanges: [{ text }] });
  }

  notifyDidClose(path: string): void {
    const uri = toFileUri(path);
    this.documents.delete(uri);
    this.versions.delete(uri);
    if (this.diagnostics.delete(diagnosticKey(uri))) this.tellDiagnostics();
    this.notify?.('textDocument/didClose', { textDocument: { uri } });
  }

  dispose({ preserveOpenDocuments = false } = {}): void {
    const attempt = this.attempt;
    this.attempt = null;
    this.notify = null;
    attempt?.end();
    this.versions.clear();
    this.diagnostics.clear();
    if (!preserveOpenDocuments) this.documents.clear();
  }

  private sendOpen(uri: string, { languageId, text }: OpenDocument): void {
    if (!this.notify) return;
    this.versions.set(uri, 1);
    this.notify('textDocument/didOpen', { textDocument: { uri, languageId, version: 1, text } });
  }

  private receive({ uri, version, diagnostics }: PublishDiagnosticsParams): void {
    const key = diagnosticKey(uri);
    const [, current = 0] = [...this.versions].find(([each]) => diagnosticKey(each) === key) ?? [];
    if (typeof version === 'number' && current > version) return;
    this.diagnostics.set(
      key,
      diagnostics.map((diagnostic) => toCodeDiagnostic(uri, version, diagnostic)),
    );
    this.tellDiagnostics();
  }

  private tellDiagnostics(): void {
    this.onDiagnostics?.([...this.diagnostics.values()].flat());
  }
}

function toCodeDiagnostic(uri: string, version: number | undefined, diagnostic: Diagnostic): CodeDiagnostic {
  // Some servers omit required fields.
  const { start, end }: Partial<Diagnostic['range']> = diagnostic.range ?? {};
  const [line = 0, character = 0] = [start?.line, start?.character];
  const { message, code, source, severity }: Omit<Diagnostic, 'message'> & { message: string | { value: string } } =
    diagnostic;
  return {
    fileUri: uri,
    fileName: fileNameFromUri(uri),
    line: line + 1,
    column: character + 1,
    endLine: (end?.line ?? line) + 1,
    endColumn: end?.character === undefined ? character + 2 : end.character + 1,
    code,
    source,
    version: version ?? undefined,
    message: typeof message === 'string' ? message : message.value,
    severity: severityOf(severity),
  };
}

function opened(socket: WebSocket, signal: AbortSignal): Promise<void> {
  const opening = new Promise<void>((resolve, reject) => {
    socket.addEventListener('open', () => resolve());
    socket.addEventListener('error', () => reject(new Error('WebSocket connection failed')));
    socket.addEventListener('close', () =>
      reject(new Error('Language server connection closed before initialization.')),
    );
  });
  return within(opening, 'Language server connection timed out.', signal);
}

/** Waits no longer than a server may take, nor after the signal. */
function within<T>(promise: Promise<T>, lateMessage: string, signal: AbortSignal): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error(lateMessage)), LANGUAGE_SERVER_TIMEOUT_MS);
    signal.addEventListener('abort', () => reject(signal.reason), { once: true });
    promise.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}
