// Everything that needs the browser: joins the host's parts, opens the window and says when the application ends.
import { join } from 'node:path';
import { inspect } from 'node:util';
import { AgentSseManager } from './api/agentRunStream';
import { ApiProxyManager } from './api/apiProxy';
import { AuthWindowManager } from './api/loginWindow';
import { NativeAuthCallbackManager } from './api/nativeSignIn';
import { PaymentCallbackManager } from './api/paymentCallback';
import { SseStreamManager } from './api/progressStream';
import { UnifiedAgentSseManager } from './api/unifiedAgentStream';
import { AppUpdateService } from './appUpdate';
import { CodeManager } from './code/codeManager';
import { PtyManager } from './code/ptyManager';
import { TerminalManager } from './code/terminalManager';
import { registerIpcHandlers } from './dispatcher';
import { DroppedFilesImporter } from './fs/droppedFiles';
import { FsScopeRegistry } from './fs/fsScopeRegistry';
import { ScopedFsManager } from './fs/scopedFs';
import { UnsavedCopies } from './fs/unsavedCopies';
import { LanguageServerManager } from './languageServer/languageServerManager';
import { MainWindow } from './mainWindow';
import type { ProductAddresses } from './productAddresses';
import { RENDERER_ORIGIN, registerRendererProtocol } from './rendererFiles';
import { RuntimePaths } from './runtimePaths';
import type { Shell } from './shell/shell';

interface ApplicationOptions {
  shell: Shell;
  addresses: ProductAddresses;
  /** null in a normal start. */
  smokeDirectory: string | null;
}

export async function openApplication({ shell, addresses, smokeDirectory }: ApplicationOptions): Promise<void> {
  const { webUrl, apiBaseUrl, productUrl } = addresses;
  const { packaged, version, appDir, session } = shell;
  const selfCheck = smokeDirectory !== null;
  const scope = new FsScopeRegistry(shell);
  const { assertUploadPath } = scope;
  const terminals = new TerminalManager();
  const pseudoTerminals = new PtyManager({ bashSetup: join(appDir, 'resources', 'bash-setup.sh') });
  const runtimePaths = new RuntimePaths(shell);
  const languageServers = new LanguageServerManager(runtimePaths, shell.pageOrigin(productUrl));
  const files = new ScopedFsManager({
    scope,
    shell,
    leaveFolder: (path) => {
      terminals.endWithin(path);
      pseudoTerminals.endWithin(path);
      return languageServers.endWithin(path);
    },
  });
  const unsavedCopies = new UnsavedCopies(() => scope.createOwnFolder('unsaved'));
  const droppedFiles = new DroppedFilesImporter(scope.scope);

  // One line for a request, so that whoever starts the application from a terminal still finds the rest.
  const log = (tag: string, record: object) => console.log(tag, inspect(record, { breakLength: Infinity }));
  const apiProxy = new ApiProxyManager({ session, assertUploadPath, packaged, log });
  apiProxy.initialize(webUrl, apiBaseUrl);
  const progressStream = new SseStreamManager(apiProxy.streamSource);
  const agentRunStreams = new AgentSseManager(apiProxy.streamSource);
  const unifiedAgentStream = new UnifiedAgentSseManager(apiProxy.streamSource);

  registerRendererProtocol(session, join(appDir, 'dist'), {
    packaged,
    pageOrigin: shell.pageOrigin(`${RENDERER_ORIGIN}/`),
    generated: new Map([['build-settings.js', pageSettings({ apiBaseUrl, quorvelWebUrl: webUrl })]]),
  });
  shell.onBeforeQuit(() => {
    terminals.disposeAll();
    pseudoTerminals.disposeAll();
    languageServers.disposeAll();
  });
  shell.onPagesGone(() => Promise.all([files.finish(), unsavedCopies.finish(), droppedFiles.finish()]));

  const updates = new AppUpdateService({
    apiBaseUrl,
    platform: process.platform,
    installedVersion: version,
    fetch: async (url, options) => (await import('./shell/httpClient')).send(url, options),
    openExternal: (url) => shell.openExternal(url),
    disabled: selfCheck,
  });
  const mainWindow = new MainWindow({ shell, productUrl, selfCheck });

  registerIpcHandlers({
    shell,
    isTrusted: mainWindow.isTrusted,
    streams: [progressStream, agentRunStreams, unifiedAgentStream],
    droppedFiles,
    ops: {
      'quorvel:app_update': updates.ops,
      'quorvel:fs': { ...files.ops, ...unsavedCopies.ops },
      'quorvel:code': { ...pseudoTerminals.ops, ...terminals.ops, ...new CodeManager(runtimePaths).ops },
      'quorvel:language_server': languageServers.ops,
      'quorvel:api': {
        ...new PaymentCallbackManager().ops,
        ...new AuthWindowManager(shell).ops,
        ...new NativeAuthCallbackManager(shell).ops,
        ...progressStream.ops,
        ...agentRunStreams.ops,
        ...unifiedAgentStream.ops,
        ...apiProxy.ops,
      },
    },
  });

  // The terminal that the application was started from has been closed.
  process.once('SIGHUP', () => shell.quit());
  // On macOS an application goes on without a window.
  shell.onAllWindowsClosed(() => {
    if (process.platform !== 'darwin') shell.quit();
  });

  const window = await mainWindow.open();
  if (smokeDirectory !== null) {
    const { runPackagedSmoke } = await import('./selfcheck/runPackagedSmoke');
    const loadProduct = () => mainWindow.load(window);
    await runPackagedSmoke({ shell, window, folder: smokeDirectory, productUrl, loadProduct, runtimePaths });
    return;
  }
  shell.onActivate(() => {
    if (!mainWindow.isOpen) mainWindow.open().catch(console.error);
  });
}

/** The script from which the page learns the service's addresses. */
const pageSettings = (settings: { apiBaseUrl: string; quorvelWebUrl: string }): string =>
  `window.quorvelBuildSettings = ${JSON.stringify(settings)};\n`;
