import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';
import { lacks } from '../testing/lacks';
import { BrowserProcess } from './browserProcess';

/** A program with this script in the browser's place. */
function launch(script: string): Promise<BrowserProcess> {
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-browser-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const program = join(folder, 'browser');
  writeFileSync(program, `#!/bin/sh\n${script}\n`);
  chmodSync(program, 0o755);
  return BrowserProcess.launch({
    program,
    profileDir: join(folder, 'profile'),
    hidden: true,
    unthrottled: false,
    devToolsPort: false,
    firstPage: 'about:blank',
    width: 960,
    height: 640,
  });
}

it.skipIf(lacks.unixPrograms).each([
  [
    'says that it may not be driven',
    'echo "ERROR: DevTools remote debugging is disallowed by the system admin." >&2',
    0,
  ],
  ['never answers', '', 60_000],
])('gives a browser up that %s, and ends it', async (_, complaint, waitMs) => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const browser = await launch(`${complaint}\nexec sleep 600`);
  const ended = new Promise<void>((resolve) => browser.onEnded(resolve));
  const refusal = expect(browser.ready).rejects.toThrow(waitMs ? 'has not answered' : 'forbid');
  vi.advanceTimersByTime(waitMs);
  await refusal;
  await ended;
});

it.skipIf(lacks.unixPrograms).each([
  ['is in use', '', 'already running'],
  [
    'can not be written',
    'echo "ERROR: Failed to create a ProcessSingleton for your profile directory." >&2',
    'not start',
  ],
])('tells when the profile %s', async (_, complaint, reason) => {
  await expect((await launch(`${complaint}\nexit 21`)).ready).rejects.toThrow(reason);
});
