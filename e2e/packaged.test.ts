// What `npm run package` makes, started as on a computer without this checkout. No test can reach into it, so it is
// known by what it asks of its service, writes and leaves behind.
import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readdirSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { lacks } from '../host/testing/lacks';
import { removeFolder } from '../scripts/removeFolder.mjs';
import { waitFor } from './application';

const projectFolder = dirname(dirname(fileURLToPath(import.meta.url)));
const folder = mkdtempSync(join(tmpdir(), 'quorvel-packaged-'));
/** Where this system keeps what applications write, and the variable that moves it. */
const [variable, config] = { win32: ['APPDATA', 'config'], darwin: ['HOME', 'Library/Application Support'] }[
  process.platform as string
] ?? ['XDG_CONFIG_HOME', 'config'];
const profile = join(folder, config!, 'quorvel-desktop');
let packaged: string;
let service: Server;

beforeAll(async () => {
  execFileSync(process.execPath, [join(projectFolder, 'scripts/package.mjs'), '--built', folder]);
  packaged = join(folder, readdirSync(folder)[0]!);
  service = createServer((socket) => socket.destroy()).listen(0, '127.0.0.1');
  await once(service, 'listening');
  const address = service.address() as { port: number };
  const origin = `https://127.0.0.1:${address.port}`;
  const config = { webUrl: origin, apiBaseUrl: `${origin}/api/v1` };
  writeFileSync(join(packaged, 'resources/product-config.json'), JSON.stringify(config));
});
afterAll(async () => {
  service.close();
  await removeFolder(folder);
});

const runtime = () => join(packaged, 'runtime/node');

function launch(env: Record<string, string>) {
  // What the launcher of Windows does, which only a shell can start.
  const windows = [runtime(), join(packaged, 'host/main.js')] as const;
  const [program, ...args] = process.platform === 'win32' ? windows : [join(packaged, 'quorvel-desktop')];
  const application = spawn(program, [...args, '--hidden'], {
    cwd: folder,
    env: { ...process.env, [variable!]: variable === 'HOME' ? folder : join(folder, config!), ...env },
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  const run = { application, output: '', ended: once(application, 'exit') };
  for (const stream of [application.stdout, application.stderr]) {
    stream.on('data', (chunk) => {
      run.output += String(chunk);
    });
  }
  return run;
}

it('shows its page, which asks the configured service, and is closed to tools and tests', async () => {
  const elsewhere = join(folder, 'elsewhere');
  const run = launch({
    QUORVEL_DEVTOOLS: '1',
    QUORVEL_USER_DATA_DIR: elsewhere,
    QUORVEL_RENDERER_URL: 'http://a.test',
  });
  try {
    await waitFor(() => run.output.includes("path: '/api/v1/members'"), 'the first request of the page');
    expect(existsSync(join(profile, 'browser/Default'))).toBe(true);
    expect(existsSync(join(profile, 'browser/DevToolsActivePort'))).toBe(false);
    expect(existsSync(elsewhere)).toBe(false);
  } finally {
    run.application.kill();
  }
  expect(await run.ended).toEqual([0, null]);
});

it('refuses a service without HTTPS', async () => {
  const run = launch({ QUORVEL_WEB_URL: 'http://127.0.0.1:4870' });
  expect(await run.ended).toEqual([1, null]);
  expect(run.output).toContain('The product URL must use HTTPS');
});

it.skipIf(lacks.terminals)('brings the native part of its terminals, and what sets bash up', () => {
  const [shell, option] = process.platform === 'win32' ? ['cmd.exe', '/c'] : ['/bin/sh', '-c'];
  const program = `require('@lydell/node-pty').spawn('${shell}', ['${option}', 'echo heard'], {}).onData((text) => console.log(text))`;
  expect(execFileSync(runtime(), ['-e', program], { cwd: packaged, encoding: 'utf8' })).toContain('heard');
  expect(existsSync(join(packaged, 'resources/bash-setup.sh'))).toBe(true);
});
