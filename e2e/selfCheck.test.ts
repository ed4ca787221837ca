// How the application's checks of itself end when they don't pass. That they do pass, scripts/selfCheck.mjs shows.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync, readlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { runPackagedSmoke } from '../host/selfcheck/runPackagedSmoke';
import type { Shell, ShellWindow } from '../host/shell/shell';
import { lacks } from '../host/testing/lacks';
import { removeFolder } from '../scripts/removeFolder.mjs';
import { waitFor } from './application';

const host = join(dirname(dirname(fileURLToPath(import.meta.url))), 'build/host/main.js');
let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quorvel-smoke-'));
});
afterEach(async () => {
  vi.unstubAllEnvs();
  await removeFolder(folder);
});

function start() {
  const env = { ...process.env, QUORVEL_SMOKE_TEST_DIR: folder, QUORVEL_SMOKE_DEV: '1' };
  const application = spawn(process.execPath, [host], { env, stdio: 'ignore' });
  return { application, ended: once(application, 'exit') };
}

const readReport = (name = 'report.json') => JSON.parse(readFileSync(join(folder, name), 'utf8'));

it.each([
  ['a source checkout', {}, 'report.json', 'Smoke check did not load the expected packaged renderer.'],
  [
    'a restart without a first run',
    { QUORVEL_SMOKE_RESTART: '1' },
    'restart-report.json',
    'Successful first-process project report required.',
  ],
])('refuses %s', async (_name, settings, report, error) => {
  for (const [name, value] of Object.entries(settings)) vi.stubEnv(name, value);
  const quit = vi.fn();
  const parts = { packaged: false, version: '', locale: () => 'en', onBeforeQuit: () => {}, quit };
  await runPackagedSmoke({
    shell: parts as unknown as Shell,
    window: { url: () => 'quorvel://app/' } as ShellWindow,
    folder,
    productUrl: 'https://product.test',
    loadProduct: async () => true,
    runtimePaths: { resolveDotnetHost: () => '' },
  });
  expect(quit.mock.calls).toEqual([[1]]);
  expect(readReport(report)).toMatchObject({ packaged: false, isolatedProfile: true, success: false, error });
});

it.skipIf(lacks.browserLock).each([
  ['it is stopped', (application: number, _browser: number) => application],
  ['its browser crashes', (_application: number, browser: number) => browser],
])('fails when %s in the middle', async (_name, victim) => {
  const { application, ended } = start();
  await waitFor(() => existsSync(join(folder, 'initial.png')), 'the first picture');
  const browser = Number(readlinkSync(join(folder, 'user-data/browser/SingletonLock')).split('-').at(-1));
  process.kill(victim(application.pid!, browser), 'SIGTERM');
  expect(await ended).toEqual([1, null]);
  expect(readReport()).toMatchObject({ initial: { bridge: true }, success: false });
});
