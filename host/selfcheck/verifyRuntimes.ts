// A program of its own: tells which runtimes of the language servers an installation or a checkout has, without opening
// a window. `node build/host/verifyRuntimes.js`
import { dirname } from 'node:path';
import { fileURLToPath } from 'node:url';
import { findInstallation } from '../installation';
import { LanguageServerManager } from '../languageServer/languageServerManager';
import { RuntimePaths } from '../runtimePaths';

const TAG = '[verify:runtimes]';

function verifyRuntimes(): boolean {
  const paths = new RuntimePaths(findInstallation(dirname(fileURLToPath(import.meta.url))));
  // No page connects here, so its origin is empty.
  const ipcStatus = new LanguageServerManager(paths, '').status();
  const launch = paths.resolveOmniSharpLaunch();
  const report = {
    runtimeRoots: paths.getRuntimeRoots(),
    ipcStatus,
    resolveGodotBinary: paths.resolveGodotBinary(),
    resolveOmniSharpLaunch: launch && { command: launch.command, serverRoot: launch.serverRoot },
  };
  console.log(`${TAG} ${JSON.stringify(report, null, 2)}`);
  return ipcStatus.godot.available && ipcStatus.csharp.available;
}

try {
  const complete = verifyRuntimes();
  if (complete) console.log(`${TAG} OK`);
  else console.error(`${TAG} FAIL`);
  process.exitCode = complete ? 0 : 1;
} catch (error) {
  console.error(TAG, error);
  process.exitCode = 1;
}
