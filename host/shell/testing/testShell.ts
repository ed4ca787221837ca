// A real browser, hidden and on a profile of its own, for the tests of this folder.
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { bundlePageScripts } from '../../../scripts/bundlePageScripts.mjs';
import { removeFolder } from '../../../scripts/removeFolder.mjs';
import { type ChromiumShellOptions, createChromiumShell } from '../chromiumShell';
import type { Shell, ShellWindow, WindowOptions } from '../shell';

export interface TestShell {
  shell: Shell;
  /** Settles with the exit code once the application would have ended. */
  ended: Promise<number>;
  /** Ends the browser and removes its profile. */
  remove(): Promise<void>;
}

export const pageScripts = await bundlePageScripts();

export function createTestShell(options: Partial<ChromiumShellOptions> = {}): TestShell {
  const folder = options.userDataDir ?? mkdtempSync(join(tmpdir(), 'quorvel-shell-'));
  let end: (code: number) => void = () => {};
  const ended = new Promise<number>((resolve) => {
    end = resolve;
  });
  const shell = createChromiumShell({
    appDir: process.cwd(),
    resourcesDir: process.cwd(),
    packaged: false,
    version: '0.8.3',
    userDataDir: folder,
    hidden: true,
    pageScripts,
    endProcess: end,
    ...options,
  });
  return {
    shell,
    ended,
    remove: async () => {
      shell.quit();
      await ended;
      await removeFolder(folder);
    },
  };
}

export const plainWindow: WindowOptions = { width: 1440, height: 900, show: false, bridge: true, devTools: true };

/** Runs a script in the window's page as if a user's click had caused it, and answers what it settles with. */
export async function runInPage<Result>(window: ShellWindow, expression: string): Promise<Result> {
  const reply = (await window.devtools('Runtime.evaluate', {
    expression,
    awaitPromise: true,
    returnByValue: true,
    userGesture: true,
  })) as { result: { value: Result }; exceptionDetails?: { exception?: { description?: string } } };
  if (reply.exceptionDetails) throw new Error(reply.exceptionDetails.exception?.description);
  return reply.result.value;
}

export const page = (body: string) => ({
  status: 200,
  headers: { 'Content-Type': 'text/html' },
  body: Buffer.from(`<!doctype html><title>page</title>${body}`),
});
