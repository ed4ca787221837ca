import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import type { WorkspaceEdit } from 'vscode-languageserver-protocol';
import type { LanguageServerStartResult } from '../../../shared/bridge';
import { errorMessage } from '../../../shared/errorMessage';
import { isDesktop } from '../../core/desktopBridge';
import { useServices } from '../../core/services';
import type { ProjectPluginContext } from '../../plugins/workspaces/projectPluginContext';
import type { CodeDiagnostic } from '../model/codeDiagnostic';
import { isAbsoluteCodeRoot } from '../model/codePaths';
import { LanguageServerClient } from './languageServerClient';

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

interface SessionState {
  /** false while a start is under way. */
  ready: boolean;
  notice?: string;
  error?: string;
  /** The server could not be used. */
  degraded: boolean;
}

export interface LanguageServerSession extends SessionState {
  diagnostics: readonly CodeDiagnostic[];
  /** A change that the server proposes and the user has to look at. */
  pendingEdit: WorkspaceEdit | null;
  clearEdit(): void;
  notifyDidOpen(path: string, text: string): void;
  notifyDidChange(path: string, readText: () => string): void;
  notifyDidClose(path: string): void;
  enabled: boolean;
  retry(): void;
}

const STARTING: SessionState = { ready: false, degraded: false };
const NO_DIAGNOSTICS: readonly CodeDiagnostic[] = [];

/** Of every session of the page: a new one would be ended by the stop of an earlier one that comes after its start. */
let lastStop: Promise<void> = Promise.resolve();

/** The files that the current server knows. */
interface Connected {
  client: LanguageServerClient;
  /** Lower case, with "/". */
  folder: string;
  languageId: string;
}

const fileEnding = (languageId: string) => (languageId === 'csharp' ? '.cs' : '.gd');
const serverLanguageFor = (serverId: string) => (serverId === 'csharp' ? 'csharp' : 'gdscript');
const comparable = (path: string) => path.replaceAll('\\', '/').toLowerCase();

function knows({ folder, languageId }: Connected, path: string): boolean {
  const compared = comparable(path);
  return compared.startsWith(folder) && compared.endsWith(fileEnding(languageId));
}

/**
 * Keeps a language server for the active file of the code folder. It starts anew whenever an argument changes, so
 * `prepareRoot` has to stay the same function while it does the same.
 */
export function useLanguageServerSession(
  { projectId }: Pick<ProjectPluginContext, 'projectId'>,
  pluginType: string,
  codeRoot: string,
  prepareRoot: () => Promise<void>,
  activeFilePath: string | null | undefined,
): LanguageServerSession {
  const { languageServer } = useServices();
  const enabled = isDesktop();
  const [session, setSession] = useState(STARTING);
  const [diagnostics, setDiagnostics] = useState(NO_DIAGNOSTICS);
  const [pendingEdit, setPendingEdit] = useState<WorkspaceEdit | null>(null);
  const [attempt, setAttempt] = useState(0);
  const texts = useRef({ scope: '', byPath: new Map<string, () => string>() });
  const connected = useRef<Connected>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt starts anew.
  useEffect(() => {
    const scope = `${projectId}:${pluginType}:${codeRoot}`;
    if (texts.current.scope !== scope) texts.current = { scope, byPath: new Map() };
    connected.current = null;
    setPendingEdit(null);
    setDiagnostics(NO_DIAGNOSTICS);
    if (!enabled) return setSession({ ready: true, degraded: false, notice: NOTICES.builtin });
    if (!isAbsoluteCodeRoot(codeRoot)) return setSession({ ready: true, degraded: true, error: NO_LOCAL_FOLDER });
    setSession(STARTING);

    let isOver = false;
    const fail = (error: string) => setSession({ ready: true, degraded: true, error });
    const client = new LanguageServerClient();
    client.onDisconnected = (message) => !isOver && fail(message);
    client.onEdit = (edit) => !isOver && setPendingEdit(edit);
    client.setOnDiagnostics((found) => !isOver && setDiagnostics(found));

    const start = async () => {
      await previousStop;
      if (isOver) return;
      await prepareRoot();
      if (isOver) return;
      const answer = await languageServer.startSession({
        ...{ projectId, pluginType, rootPath: codeRoot, serverId: 'auto' },
        ...(activeFilePath && { activeFilePath }),
      });
      if (isOver) return;
      const { started, degraded, error, reason, websocketUrl, serverId, projectRoot } = answer;
      if (!started && !degraded && !error) {
        return setSession({ ready: true, degraded: false, notice: NOTICES[reason ?? 'no-project'] });
      }
      if (!started || !websocketUrl || !serverId) return fail(error || 'Language server failed to start.');

      const rootPath = projectRoot || codeRoot;
      const languageId = serverLanguageFor(serverId);
      const server = { client, languageId, folder: `${comparable(rootPath).replace(/\/+$/, '')}/` };
      connected.current = server;
      for (const [path, readText] of texts.current.byPath) {
        if (knows(server, path)) client.notifyDidOpen(path, languageId, readText());
      }
      await client.connect(websocketUrl, { rootPath, languageId });
      if (!isOver) setSession({ ready: true, degraded: false });
    };
    const previousStop = lastStop;
    const started = start().catch((error: unknown) => {
      if (!isOver) fail(errorMessage(error));
    });

    return () => {
      isOver = true;
      client.dispose();
      lastStop = started.then(async () => {
        client.dispose();
        await languageServer.stopSession({ projectId, pluginType }).catch(() => {});
      });
    };
  }, [languageServer, projectId, pluginType, codeRoot, prepareRoot, activeFilePath, enabled, attempt]);

  const notifications = useMemo(() => {
    const tell = (path: string, say: (server: Connected) => void) => {
      const server = connected.current;
      if (server && knows(server, path)) say(server);
    };
    return {
      notifyDidOpen(path: string, text: string) {
        texts.current.byPath.set(path, () => text);
        tell(path, ({ client, languageId }) => client.notifyDidOpen(path, languageId, text));
      },
      notifyDidChange(path: string, readText: () => string) {
        texts.current.byPath.set(path, readText);
        tell(path, ({ client }) => client.notifyDidChange(path, readText()));
      },
      notifyDidClose(path: string) {
        texts.current.byPath.delete(path);
        tell(path, ({ client }) => client.notifyDidClose(path));
      },
    };
  }, []);

  return {
    ...session,
    ...notifications,
    diagnostics,
    pendingEdit,
    clearEdit: useCallback(() => setPendingEdit(null), []),
    enabled,
    retry: useCallback(() => setAttempt((count) => count + 1), []),
  };
}
