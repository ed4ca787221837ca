// The host process, from its first line to the open window.
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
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
import { FsScopeRegistry } from './fs/fsScopeRegistry';
import { ScopedFsManager } from './fs/scopedFs';
import { findInstallation } from './installation';
import { LanguageServerManager } from './languageServer/languageServerManager';
import { MainWindow } from './mainWindow';
import { resolveProductAddresses } from './productAddresses';
import { RENDERER_ORIGIN, registerRendererProtocol } from './rendererFiles';
import { RuntimePaths } from './runtimePaths';
import { configureSmokeProfile } from './selfcheck/smokeProfile';
import { createChromiumShell } from './shell/chromiumShell';

async function startUp(): Promise<void> {
  const installation = findInstallation(dirname(fileURLToPath(import.meta.url)));
  const { packaged, version, appDir, resourcesDir } = installation;
  const shell = createChromiumShell({ ...installation, hidden: process.argv.includes('--hidden') });
  const selfCheck = configureSmokeProfile(shell) !== null;
  const { webUrl, apiBaseUrl, productUrl } = resolveProductAddresses({
    packaged,
    selfCheck,
    configFile: join(resourcesDir, 'product-config.json'),
    env: process.env,
  });
  await shell.start({ selfCheck });

  const { session } = shell;
  const scope = new FsScopeRegistry(shell);
  const { assertUploadPath } = scope;
  const files = new ScopedFsManager({ scope, shell });

  const apiProxy = new ApiProxyManager({ session, assertUploadPath, packaged, log: console.log });
  apiProxy.initialize(webUrl, apiBaseUrl);
  const streamSource = { session, getBaseUrl: () => apiProxy.getBaseUrl() };
  const progressStream = new SseStreamManager(streamSource);
  const agentRunStreams = new AgentSseManager(streamSource);
  const unifiedAgentStream = new UnifiedAgentSseManager(streamSource);

  registerRendererProtocol(session, join(appDir, 'dist'), {
    packaged,
    pageOrigin: shell.pageOrigin(`${RENDERER_ORIGIN}/`),
    generated: new Map([['build-settings.js', pageSettings({ apiBaseUrl, quorvelWebUrl: webUrl })]]),
  });
  const runtimePaths = new RuntimePaths(shell);
  const terminals = new TerminalManager();
  const pseudoTerminals = new PtyManager();
  const languageServers = new LanguageServerManager(runtimePaths, shell.pageOrigin(productUrl));
  shell.onBeforeQuit(() => {
    terminals.disposeAll();
    pseudoTerminals.disposeAll();
    languageServers.disposeAll();
  });

  const updates = new AppUpdateService({
    apiBaseUrl,
    platform: process.platform,
    installedVersion: version,
    openExternal: (url) => shell.openExternal(url),
    disabled: selfCheck,
  });
  const mainWindow = new MainWindow({ shell, productUrl, selfCheck });

  registerIpcHandlers({
    shell,
    isTrusted: mainWindow.isTrusted,
    streams: [progressStream, agentRunStreams, unifiedAgentStream],
    assertUploadPath,
    ops: {
      'quorvel:app_update': updates.ops,
      'quorvel:fs': files.ops,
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

  await mainWindow.open();
  if (selfCheck) throw new Error('This build has no self-checks.');
  shell.onActivate(() => {
    if (!mainWindow.isOpen) mainWindow.open().catch(console.error);
  });
}

/** The script from which the page learns the service's addresses. */
const pageSettings = (settings: { apiBaseUrl: string; quorvelWebUrl: string }): string =>
  `window.quorvelBuildSettings = ${JSON.stringify(settings)};\n`;

startUp().catch((error: unknown) => {
  console.error('Quorvel Desktop could not start:', error instanceof Error ? error.message : error);
  process.exit(1);
});
