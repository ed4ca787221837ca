/*
 * Drives TerminalManager through its `ops`, as a page would, and reads the results from the events
 * that a test page records. The bash and `cmd` groups start real shells in a temporary folder, so
 * they depend on the system that the tests run on. The last group passes `win32` as the platform
 * and a replacement for `startProgram`, which lets it check Windows command lines anywhere. Each
 * test gets a fresh folder, page and manager, and `run` carries one command from its start to its
 * `done` event.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { startProgram } from '../programs/startProgram';
import { lacks } from '../testing/lacks';
import { TerminalManager } from './terminalManager';
import { watchProcesses } from './testing/testProcessWatch';
import { TestTerminalPage } from './testing/testTerminalPage';

let folder: string;
let page: TestTerminalPage;
let manager: TerminalManager;
beforeEach(() => {
  // Resolved, because the tests compare it with the folder that a shell reports, and the system's
  // temporary folder can itself lie behind a symbolic link.
  folder = realpathSync(mkdtempSync(join(tmpdir(), 'quorvel-terminal-')));
  page = new TestTerminalPage();
  manager = new TerminalManager();
});
afterEach(() => {
  // Before the folder goes, so that no command is left running in it.
  manager.disposeAll();
  rmSync(folder, { recursive: true, force: true });
});

const open = async (shellType = 'bash') => (await manager.ops.terminalCreate({ cwd: folder, shellType }, page)).id;

/** Runs a command to its end; answers the lines behind the command's own, and the end's event. */
async function run(sessionId: string, command: string) {
  // Otherwise the `done` event of an earlier command would end the wait below at once.
  page.events.length = 0;
  expect(await manager.ops.terminalRun({ sessionId, command }, page)).toEqual({ accepted: true });
  await page.until(() => page.all('done').length > 0);
  const [input, ...lines] = page.all('line').map(({ line }) => line);
  expect(input).toEqual({ kind: 'input', text: command.trim() });
  const [done] = page.all('done');
  return { lines: lines.map(({ kind, text }) => `${kind}: ${text}`), exitCode: done?.exitCode, cwd: done?.cwd };
}

describe.skipIf(lacks.unixPrograms)('TerminalManager with bash', () => {
  it('runs the next command in the folder where the last one ended', async () => {
    // The colon and the blank in the name must survive both the quoting and the report of the
    // folder, whose fields are separated by colons.
    mkdirSync(join(folder, 'sub: one'));
    const id = await open();
    const cwd = join(folder, 'sub: one');
    expect(await run(id, "  cd 'sub: one' ")).toEqual({ lines: [], exitCode: 0, cwd });
    expect(await run(id, 'pwd')).toEqual({ lines: [`stdout: ${cwd}`], exitCode: 0, cwd });
    // The shell ends in a folder that no longer exists, so the session keeps its former one,
    // although that has been removed as well.
    expect(await run(id, 'cd .. && rmdir "$OLDPWD" && mkdir gone && cd gone && rmdir ../gone')).toMatchObject({ cwd });
  });

  // A semicolon, a comment, an ampersand or a heredoc at the end would break or swallow anything
  // appended on the same line. `printf word` leaves its last line open, and the bytes 303 and 251
  // of one `é` arrive in separate chunks. A shell that kills itself reports nothing and has no
  // exit code, hence `null` and no exit line.
  it.each([
    ['exit 3', ['system: exit 3'], 3],
    ['false', ['system: exit 1'], 1],
    ['echo a;', ['stdout: a'], 0],
    ['echo a # note', ['stdout: a'], 0],
    ['true &', [], 0],
    ['cat <<END\na\nEND', ['stdout: a'], 0],
    ['printf word', ['stdout: word'], 0],
    ['printf word >&2', ['stderr: word'], 0],
    ["printf '\\n\\303'; sleep 0.02; printf '\\251\\n'", ['stdout: ', 'stdout: é'], 0],
    ['kill -9 $$', [], null],
  ])('reports how %j ended', async (command, lines, exitCode) => {
    expect(await run(await open(), command)).toEqual({ lines, exitCode, cwd: folder });
  });

  it('ends everything that an interrupted command has started', async () => {
    const { started, gone } = watchProcesses(folder);
    const id = await open();
    expect(await manager.ops.terminalInterrupt({ sessionId: id }, page)).toEqual({ interrupted: false });
    // Answers as soon as the shell has started, not when it ends. Descriptor 9 passes on to
    // `sleep` and `cat`, so `gone` settles only after the whole pipeline has ended, not just the
    // shell.
    await manager.ops.terminalRun({ sessionId: id, command: 'exec 9>alive; sleep 99 | cat' }, page);
    await started;

    const other = new TestTerminalPage();
    // The refusal is logged for the page that runs the current command; `other` never becomes the
    // sender and so receives no event.
    expect(await manager.ops.terminalRun({ sessionId: id, command: 'ls' }, other)).toEqual({ accepted: false });
    expect(other.events).toEqual([]);
    expect(await manager.ops.terminalInterrupt({ sessionId: id }, page)).toEqual({ interrupted: true });
    await gone;
    await page.until(() => page.all('done').length > 0);
    expect(await manager.ops.terminalSnapshot({ sessionId: id }, other)).toEqual({
      lines: [
        { kind: 'input', text: 'exec 9>alive; sleep 99 | cat' },
        { kind: 'system', text: 'A command is already running — interrupt it first.' },
        { kind: 'system', text: '^C' },
      ],
      cwd: folder,
      busy: false,
    });
  });

  it.each([
    ['its session is closed', (sessionId: string) => manager.ops.terminalDispose({ sessionId }, page)],
    ['the application quits', () => manager.disposeAll()],
  ])('leaves no process behind when %s', async (_, end) => {
    const { started, gone } = watchProcesses(folder);
    const id = await open();
    await manager.ops.terminalRun({ sessionId: id, command: 'exec 9>alive; sleep 99 & cat' }, page);
    await started;
    await end(id);
    await gone;
    // Closing twice is no error, whereas other operations on a closed session throw.
    // `terminalSnapshot` does so before it returns a promise, hence `toThrow` on a function
    // instead of `rejects`.
    expect(await manager.ops.terminalDispose({ sessionId: id }, page)).toEqual({ disposed: false });
    expect(() => manager.ops.terminalSnapshot({ sessionId: id }, page)).toThrow(`Unknown terminal session: ${id}`);
  });

  it('keeps the last 4,000 lines for a panel that comes back', async () => {
    const id = await open();
    await run(id, 'seq 1 4001');
    const { lines } = await manager.ops.terminalSnapshot({ sessionId: id }, page);
    expect(lines).toHaveLength(4_000);
    // The command's own line and 4,001 numbers make 4,002 lines, so that line and `1` drop out.
    expect([lines[0]?.text, lines.at(-1)?.text]).toEqual(['2', '4001']);
    await manager.ops.terminalClear({ sessionId: id }, page);
    // Only blanks and a line break: nothing is left after trimming, so not even an input line is
    // logged.
    expect(await manager.ops.terminalRun({ sessionId: id, command: ' \n' }, page)).toEqual({ accepted: false });
    expect(await manager.ops.terminalSnapshot({ sessionId: id }, page)).toMatchObject({ lines: [] });
  });

  it('reports a shell that can not be started, and takes the next command', async () => {
    const missing = await run(await open('powershell'), 'ls');
    // The missing program first raises an `error` event, which gives the message, and then `close`
    // with the code -2.
    expect(missing.lines).toEqual([expect.stringMatching(/^stderr: .*powershell\.exe ENOENT/), 'system: exit -2']);
    const id = await open();
    // An argument of this length makes the spawn itself throw, so no `close` event follows. The
    // next command shows that the session is free again all the same.
    expect((await run(id, `echo ${'x'.repeat(4_000_000)}`)).lines[0]).toMatch(/^stderr: .*E2BIG/);
    expect(await run(id, 'echo a')).toMatchObject({ lines: ['stdout: a'] });
    rmSync(folder, { recursive: true });
    expect((await run(id, 'ls')).lines).toEqual([`stderr: Working directory not available: ${folder}`]);
  });
});

it('opens sessions only in folders, and lists those of every page', async () => {
  const create = (cwd: string) => manager.ops.terminalCreate({ cwd, shellType: '' }, page);
  writeFileSync(join(folder, 'file'), '');
  // The message repeats the path as it was given, while a session that opens holds the resolved
  // one: `/.` is gone from its `cwd`.
  await expect(create(`${folder}/./file`)).rejects.toThrow(`Working directory not available: ${folder}/./file`);
  const session = await create(`${folder}/.`);
  expect(session).toMatchObject({ cwd: folder, busy: false });
  // Still number 1, because the failed attempt before it was not counted.
  expect(session.id).toMatch(/^term_1_[0-9a-z]+$/);
  expect(await manager.ops.terminalList({}, new TestTerminalPage())).toEqual({ sessions: [session] });
});

describe.runIf(process.platform === 'win32')('TerminalManager with cmd', () => {
  it('reports how commands ended, and runs the next one in the folder where the last one did', async () => {
    mkdirSync(join(folder, 'sub one'));
    const id = await open('cmd');
    // `cmd` prints the blank before the next command as well.
    expect(await run(id, 'echo word')).toEqual({ lines: ['stdout: word '], exitCode: 0, cwd: folder });
    // `exit` ends `cmd` before it gets to print the report, so the code is that of the process and
    // the folder stays as it was.
    expect(await run(id, 'exit 3')).toEqual({ lines: ['system: exit 3'], exitCode: 3, cwd: folder });
    const cwd = join(folder, 'sub one');
    expect(await run(id, 'cd "sub one"')).toEqual({ lines: [], exitCode: 0, cwd });
    expect(await run(id, 'dir none')).toMatchObject({ exitCode: 1, cwd });
  });
});

describe('TerminalManager on Windows', () => {
  /** Starts a harmless program in place of everything, and notes what was asked for. */
  async function startOnWindows(shellType: string, env: NodeJS.ProcessEnv = {}) {
    const calls: { program: string; args: string[]; verbatim: unknown }[] = [];
    const spawnFn = vi.fn((program: string, args: string[], options: { windowsVerbatimArguments?: boolean }) => {
      calls.push({ program, args, verbatim: options.windowsVerbatimArguments });
      // Waits for input, so it is still running when the interrupt comes.
      return spawn(process.execPath, ['-e', 'process.stdin.resume()']);
    });
    manager = new TerminalManager({ platform: 'win32', env, spawnFn: spawnFn as unknown as typeof startProgram });
    const sessionId = await open(shellType);
    await manager.ops.terminalRun({ sessionId, command: 'dir # all' }, page);
    const child = spawnFn.mock.results[0]?.value as ChildProcess;
    await manager.ops.terminalInterrupt({ sessionId }, page);
    // The `taskkill` asked for above was replaced too, so nothing has ended this process yet.
    child.kill();
    // The second call, because the manager starts `taskkill` through the same function as the
    // shells.
    expect(calls[1]).toMatchObject({ program: 'taskkill', args: ['/pid', String(child.pid), '/T', '/F'] });
    for (const { value } of spawnFn.mock.results) value.kill();
    return calls[0];
  }

  it('wraps the command for each shell', async () => {
    const cmd = await startOnWindows('cmd');
    expect(cmd).toMatchObject({ program: 'cmd.exe', verbatim: true });
    // With `/v:on`, the values between exclamation marks are read when `echo` runs. Percent signs
    // would be expanded before the command has run.
    expect(cmd?.args.join(' ')).toMatch(
      /^\/d \/s \/v:on \/c "chcp 65001>nul & dir # all & echo ##QUORVEL:[0-9a-f]{32}:!errorlevel!:!cd!"$/,
    );
    // Neither an empty nor an unknown shell type is refused on Windows; both get PowerShell.
    for (const shellType of ['', 'powershell', 'fish']) {
      const powershell = await startOnWindows(shellType);
      expect(powershell).toMatchObject({ program: 'powershell.exe', verbatim: false });
      // The line break ends the command's comment, which would otherwise take the closing brace
      // with it.
      expect(powershell?.args.at(-1)).toContain('& { dir # all\n }; $__ok = $?;');
    }
  });

  it('finds the bash of Git, also where one user has installed it', async () => {
    const gitBash = join(folder, 'Programs', 'Git', 'bin', 'bash.exe');
    // No Git folder exists below `LOCALAPPDATA` yet, so the plain name is left for the system to
    // find.
    expect(await startOnWindows('bash', { LOCALAPPDATA: folder })).toMatchObject({ program: 'bash' });
    mkdirSync(join(gitBash, '..'), { recursive: true });
    writeFileSync(gitBash, '');
    expect(await startOnWindows('bash', { LOCALAPPDATA: folder })).toMatchObject({ program: gitBash });
  });
});
