// `npm start`: from a fresh checkout to the open window. `--hidden` runs the same application without showing it,
// `--dev` serves the page with hot reload.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { ensureBrowser, ensurePackages, fail, root } from './prepare.mjs';

const hidden = process.argv.includes('--hidden');
const development = process.argv.includes('--dev');

if (process.platform === 'linux' && !hidden && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) {
  fail(
    'There is no display to open a window on: `npm start -- --hidden` runs the same application without showing it.',
  );
}

ensurePackages();
const environment = { ...process.env, QUORVEL_BROWSER: ensureBrowser() };
const { buildHost, buildPage, buildService } = await import('./buildSteps.mjs');
await Promise.all([development ? null : buildPage(), buildHost(), buildService()]);

/** Runs a built program that ends together with this one. */
function start(script, args, options) {
  const child = spawn(process.execPath, [join(root, script), ...args], { cwd: root, ...options });
  child.on('error', (error) => fail(error.message));
  process.on('exit', () => child.kill());
  return child;
}

/** Answers the address of the stand-in service, once it is ready. */
async function startService() {
  const service = start('build/service/main.js', [], {
    // Any free port, so that a forgotten service is in nobody's way.
    env: { PORT: '0', ...process.env },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const endedEarly = () => fail('The stand-in service ended before it was ready.');
  service.on('exit', endedEarly);
  return new Promise((resolve) => {
    service.stdout.on('data', (chunk) => {
      process.stdout.write(chunk);
      const address = /https?:\/\/[\w.:]+/.exec(String(chunk));
      if (!address) return;
      service.off('exit', endedEarly);
      resolve(address[0]);
    });
  });
}

/** Answers the address of the page with hot reload. */
async function servePage(webUrl) {
  const { createServer } = await import('vite');
  const { buildSharedAssets } = await import('./buildSharedAssets.mjs');
  const { buildSoundSandbox } = await import('./buildSoundSandbox.mjs');
  const { pageSettingsPlugin } = await import('./pageSettingsPlugin.mjs');
  const publicDir = join(root, 'build/public');
  await Promise.all([buildSharedAssets(publicDir), buildSoundSandbox(publicDir)]);
  const server = await createServer({
    configFile: join(root, 'vite.config.ts'),
    publicDir,
    plugins: [pageSettingsPlugin(webUrl)],
    server: { host: '127.0.0.1' },
  });
  await server.listen();
  return server.resolvedUrls.local[0];
}

environment.QUORVEL_WEB_URL ||= await startService();
if (development) environment.QUORVEL_RENDERER_URL = await servePage(environment.QUORVEL_WEB_URL);

const host = start('build/host/main.js', hidden ? ['--hidden'] : [], { env: environment, stdio: 'inherit' });
host.on('exit', (code) => process.exit(code ?? 1));
for (const signal of ['SIGINT', 'SIGTERM']) {
  process.on(signal, () => {
    // On Windows that would be a kill, and Ctrl+C reaches the application by itself.
    if (process.platform !== 'win32') host.kill(signal);
  });
}
