// The host process, from its first line to the open window.
import { join } from 'node:path';
import type { ApiOps, CodeOps } from '../shared/bridge';
import { registerIpcHandlers } from './dispatcher';
import { FsScopeRegistry } from './fs/fsScopeRegistry';
import { ScopedFsManager } from './fs/scopedFs';
import { MainWindow } from './mainWindow';
import type { OpHandlers } from './ops';
import { resolveProductAddresses } from './productAddresses';
import { RENDERER_ORIGIN, registerRendererProtocol } from './rendererFiles';
import { configureSmokeProfile } from './selfcheck/smokeProfile';
import { createChromiumShell } from './shell/chromiumShell';
import { unavailable } from './unavailable';

const shell = createChromiumShell();
const smokeDirectory = configureSmokeProfile(shell);
const selfCheck = smokeDirectory !== null;
const { webUrl, apiBaseUrl, productUrl } = resolveProductAddresses({
  packaged: shell.packaged,
  selfCheck,
  configFile: join(shell.appDir, 'resources/product-config.json'),
  env: process.env,
});

await shell.start({ selfCheck });
