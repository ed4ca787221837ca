/*
 * Starts and ends the shell with a real browser and real processes, and checks what each leaves
 * behind. Tests that can stay in this process take a shell from createTestShell, await its `ended`
 * where the end matters, and call `remove` last. The two that need a host of their own, one that
 * hangs and one that is killed, write a small program with buildProgram and spawn it. Whether a
 * browser still holds a profile is read from the link at lockOf; where `lacks` says that the
 * system has no such thing, the test or that step is left out.
 */
import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readlinkSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, it, vi } from 'vitest';
import { buildProgram } from '../testing/buildProgram';
import { lacks } from '../testing/lacks';
import { createTestShell, page, pageScripts, plainWindow, runInPage } from './testing/testShell';

/** The browser's own record of who holds the profile: a link to its computer and process, gone when it ends in order. */
const lockOf = (userDataDir: string) => join(userDataDir, 'browser', 'SingletonLock');

it.skipIf(lacks.browserLock)('ends in order when the browser does', async () => {
  const { shell, ended, remove } = createTestShell();
  const told: string[] = [];
  shell.onAllWindowsClosed(() => told.push('all windows closed'));
  shell.onBeforeQuit(() => told.push('before quit'));
  // The 20 ms make the waiting visible: if the end didn't await this promise, `ended` would settle
  // before the last entry is in `told`.
  shell.onPagesGone(async () => {
    await new Promise((resolve) => setTimeout(resolve, 20));
    told.push('last file written');
  });
  await shell.start({ selfCheck: true });
  const window = await shell.createWindow(plainWindow);
  window.onClosed(() => told.push('closed'));
  // The link's target is the computer's name, a dash and the process id. The name may hold dashes
  // itself, so only the last part counts: 'my-host-4711' gives 4711.
  const pid = Number(readlinkSync(lockOf(shell.userDataDir)).split('-').at(-1));
  // SIGKILL gives the browser no chance to announce its end, so the shell has to notice it without
  // help, and must still run the whole sequence and end with 0.
  process.kill(pid, 'SIGKILL');
  expect(await ended).toBe(0);
  expect(told).toEqual(['closed', 'all windows closed', 'before quit', 'last file written']);
  await remove();
});

it('hears what the page still has to send when the application is ended from outside', async () => {
  const { shell, ended, remove } = createTestShell();
  const received: unknown[] = [];
  shell.handle('quorvel:fs', ({ payload }) => received.push(payload));
  await shell.start({ selfCheck: true });
  shell.session.serve(async () => page(''));
  const window = await shell.createWindow(plainWindow);
  await window.load('quorvel://app/');
  // Part 1 goes out while the page lives, parts 2 and 3 only when it is asked to unload, and the
  // page waits for neither of them. `once` keeps a second beforeunload from sending them again.
  await runInPage(
    window,
    `const send = (part) => quorvelDesktop.invoke('quorvel:fs', part);
     addEventListener('beforeunload', () => { for (const part of [2, 3]) void send(part); }, { once: true });
     send(1)`,
  );
  shell.quit();
  await ended;
  // Fails on a part that is lost, doubled or out of order.
  expect(received).toEqual([1, 2, 3]);
  await remove();
});

it.skipIf(lacks.ownPipes)(
  'gives the profile to one application at a time, and finds everything again after a restart',
  async () => {
    const first = createTestShell();
    const { userDataDir } = first.shell;
    // Only the first application runs this. The second just reads the value, so it can come from
    // nowhere but the profile on disk.
    const keep = `localStorage.kept ??= 'kept'`;
    // localStorage belongs to an origin, so both applications must load the same address to see
    // the same value.
    const start = async ({ shell }: ReturnType<typeof createTestShell>) => {
      await shell.start({ selfCheck: true });
      shell.session.serve(async () => page(''));
      const window = await shell.createWindow(plainWindow);
      await window.load('quorvel://app/');
      return window;
    };
    const window = await start(first);
    const focus = vi.spyOn(window, 'focus');
    const opensWindowAgain = vi.fn();
    first.shell.onActivate(opensWindowAgain);
    await runInPage(window, keep);
    // The refused start isn't silent: the running application hears of it, exactly once, and
    // brings its window forward. The spies must therefore be in place before this line.
    await expect(createTestShell({ userDataDir }).shell.start({ selfCheck: true })).rejects.toThrow('already running');
    expect(opensWindowAgain).toHaveBeenCalledOnce();
    expect(focus).toHaveBeenCalledOnce();
    first.shell.quit();
    await first.ended;
    const second = createTestShell({ userDataDir });
    expect(await runInPage(await start(second), 'localStorage.kept')).toBe('kept');
    await second.remove();
  },
);

it('starts on an older profile that a power cut has left locked, with the settings of today and all the rest', async () => {
  const test = createTestShell();
  const profile = join(test.shell.userDataDir, 'browser');
  const file = join(profile, 'Default/Preferences');
  mkdirSync(dirname(file), { recursive: true });
  // Holds one setting that the start must change, a neighbour in the same object and an entry at
  // the top that it must keep. Replacing `net` as a whole instead of merging into it would lose
  // the inner `kept`.
  writeFileSync(file, '{"net":{"network_prediction_options":0,"kept":1},"kept":[2]}');
  if (!lacks.browserLock) {
    // The computer has another name since.
    symlinkSync('former-name-4711', lockOf(test.shell.userDataDir));
    // A dangling link: existsSync follows it and says that nothing is there, yet the name is
    // taken.
    symlinkSync(join(profile, 'gone'), join(profile, 'SingletonSocket'));
  }
  await test.shell.start({ selfCheck: true });
  // toMatchObject lets the browser add entries of its own; only those named here count.
  expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject({
    net: { network_prediction_options: 2, kept: 1 },
    kept: [2],
    credentials_enable_service: false,
  });
  await test.remove();
});

it.skipIf(lacks.unixPrograms)('ends although a disk never answers', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-hanging-'));
  // Opening a named pipe for reading blocks until somebody opens it for writing, which nobody does
  // here. The program's readFile so keeps one of Node's threads busy for good.
  execFileSync('mkfifo', [join(folder, 'pipe')]);
  const program = await buildProgram(
    `
      import { readFile } from 'node:fs/promises';
      import { createChromiumShell } from './chromiumShell';
      void readFile(process.argv[2]);
      createChromiumShell({ pageScripts: {} }).quit();`,
    import.meta.dirname,
    folder,
  );
  const host = spawn(process.execPath, [program, join(folder, 'pipe')], { stdio: 'inherit' });
  // That the exit comes at all is the proof. A program that waited for its blocked thread would
  // keep this line waiting until the test times out.
  await once(host, 'exit');
  rmSync(folder, { recursive: true });
});

it.skipIf(lacks.browserLock)('leaves no browser behind when it is killed, and loses no cookie', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-killed-'));
  const userDataDir = join(folder, 'user-data');
  // Goes into the program's source as JSON, so it can hold nothing but plain data.
  const options = {
    appDir: '/',
    resourcesDir: '/',
    packaged: false,
    version: '1',
    hidden: true,
    userDataDir,
    pageScripts,
  };
  const program = await buildProgram(
    `
      import { createServer } from 'node:http';
      import { Headers } from 'undici';
      import { createChromiumShell } from './chromiumShell';
      const shell = createChromiumShell(${JSON.stringify(options)});
      const site = createServer((_, response) => response.setHeader('Set-Cookie', 'kept=1; HttpOnly').end());
      await Promise.all([shell.start({ selfCheck: false }), new Promise((done) => site.listen(0, '127.0.0.1', done))]);
      const request = { method: 'GET', headers: new Headers(), redirect: 'error', signal: new AbortController().signal };
      await shell.session.fetch('http://127.0.0.1:' + site.address().port, request);
      console.log('ready');`,
    import.meta.dirname,
    folder,
  );
  const host = spawn(process.execPath, [program], { stdio: ['ignore', 'pipe', 'inherit'] });
  // The program prints only after its fetch has resolved, and by then the cookie must be in the
  // jar, so the kill can't come too early.
  await once(host.stdout, 'data');
  // lstat looks at the link itself. Its target is a name and a number, not a file, so following it
  // would fail even while the browser runs.
  expect(lstatSync(lockOf(userDataDir)).isSymbolicLink()).toBe(true);
  host.kill('SIGKILL');
  // The link goes only when the browser ends in order, so its absence shows that the browser
  // noticed the death of its host and shut down properly.
  await vi.waitFor(() => expect(() => lstatSync(lockOf(userDataDir))).toThrow('ENOENT'), { timeout: 10_000 });

  const { shell, remove } = createTestShell({ userDataDir });
  await shell.start({ selfCheck: false });
  // The cookie was set without an expiry, which browsers usually forget when they end; here it
  // must outlive both the kill and the restart. The array must match in length too, so there is
  // exactly one.
  expect(await shell.session.cookies()).toMatchObject([{ name: 'kept' }]);
  await remove();
  rmSync(folder, { recursive: true });
});
