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
const browser = ensureBrowser();
const { buildHost, buildPage, buildService } = await import('./buildSteps.mjs');
await Promise.all([development ? null : buildPage(), buildHost(), buildService()]);

const environment = { ...process.env, QUORVEL_BROWSER: browser };
const children = [];
const stop = (code) => {
  for (const child of children) child.kill();
  process.exit(code);
};
const start = (script, args = [], options = {}) => {
  const child = spawn(process.execPath, [join(root, script), ...args], {
    cwd: root,
    env: environment,
    stdio: 'inherit',
    ...options,
  });
  child.on('error', (error) => fail(error.message));
  children.push(child);
  return child;
};

if (!environment.QUORVEL_WEB_URL) {
  const service = start('build/service/main.js', [], { stdio: ['ignore', 'pipe', 'inherit'] });
  environment.QUORVEL_WEB_URL = await new Promise((resolve) => {
    service.stdout.on('data', (chunk) => {
      process.stdout.write(chunk);
      const address = /https?:\/\/[\w.:]+/.exec(String(chunk));
      if (address) resolve(address[0]);
    });
    service.on('exit', () => fail('The stand-in service ended before it was ready.'));
  });
}

if (development) {
  const { createServer } = await import('vite');
  const { pageSettingsPlugin } = await import('./pageSettingsPlugin.mjs');
  const server = await createServer({
    configFile: join(root, 'vite.config.ts'),
    plugins: [pageSettingsPlugin(environment.QUORVEL_WEB_URL)],
    server: { host: '127.0.0.1' },
  });
  await server.listen();
  environment.QUORVEL_RENDERER_URL = server.resolvedUrls.local[0];
}

const host = start('build/host/main.js', hidden ? ['--hidden'] : []);
host.on('exit', (code) => stop(code ?? 0));
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => host.kill(signal));
