/*
 * Tests `PtyManager` through its `ops`, as a page would call them, with the events collected by a
 * `TestTerminalPage`. The first group runs real bash shells in a temporary folder and waits for
 * what they print. The second puts a scripted process in place of the shell, so that chunk sizes,
 * platform and environment are exact and no program has to be installed. Both share the folder and
 * the page, which are made anew for each test.
 */
import { mkdirSync, mkdtempSync, readFileSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Terminal } from '@xterm/headless';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { lacks } from '../testing/lacks';
import { PtyManager } from './ptyManager';
import type { PtyProcess, PtyStartOptions } from './ptyProcess';
import { assertWorksIn } from './shellRefusals';
import { watchProcesses } from './testing/testProcessWatch';
import { TestTerminalPage } from './testing/testTerminalPage';

const bashSetup = join(import.meta.dirname, '../../resources/bash-setup.sh');

let folder: string;
let page: TestTerminalPage;
beforeEach(() => {
  // The temporary folder may lie behind a symbolic link, as on macOS. The real path is needed
  // because tests compare it with the folder that the shell reports.
  folder = realpathSync(mkdtempSync(join(tmpdir(), 'quorvel-pty-')));
  page = new TestTerminalPage();
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

describe.skipIf(lacks.unixPrograms)('PtyManager with bash', () => {
  let manager: PtyManager;
  beforeEach(() => {
    manager = new PtyManager({ bashSetup });
  });
  // Ends the shells of a test even when it failed halfway, so that none goes on running in a
  // folder that is about to be removed.
  afterEach(() => manager.disposeAll());

  /** A shell that has shown its first prompt. */
  async function openBash(): Promise<string> {
    const { id } = await manager.ops.ptyCreate({ root: folder, shell: 'bash' }, page);
    // The first status comes with the first prompt. This only works for the first shell of a page:
    // for a second one the condition would be met at once.
    await page.until(() => page.all('ptyStatus').length > 0);
    return id;
  }
  // A carriage return is what the Enter key sends. Refusals of `ptyWrite` are thrown at once, not
  // as a rejected promise.
  const type = (id: string, line: string) => manager.ops.ptyWrite({ id, data: `${line}\r` }, page);
  const sent = () => page.all('ptyData').reduce((sum, { data }) => sum + data.length, 0);

  it.each(['C', 'xx_XX.UTF-8'])('takes what is typed in any alphabet under the locale %s', async (locale) => {
    vi.stubEnv('LC_ALL', locale);
    const id = await openBash();
    vi.unstubAllEnvs();
    // The two letters take six bytes in UTF-8, so `expr` answers 2 only under a UTF-8 locale. The
    // echo of the typed line holds `$x)개` but never `2개`, so it cannot end the wait by itself.
    await type(id, 'x=한글; echo "$(expr length $x)개"');
    await page.until(() => page.all('ptyData').some(({ data }) => data.includes('2개')));
  });

  it('stops for a page that falls silent, and goes on without gap or repeat when it comes back', async () => {
    const id = await openBash();
    // The numbers make more than a million characters, several times the limit at which the flow
    // stops, and nothing acknowledges them yet.
    await type(id, 'seq 1 200000');
    await page.until(() => sent() > 262_144);
    const snapshot = await manager.ops.ptySnapshot({ id }, page);
    const stopped = sent();
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(sent()).toBe(stopped);
    // Output already on its way when the limit was passed may still arrive, hence the margin above
    // 262,144.
    expect(stopped).toBeLessThan(262_144 + 131_072);

    const view = new Terminal({
      cols: snapshot.cols,
      rows: snapshot.rows,
      scrollback: 4_000,
      allowProposedApi: true,
    });
    view.write(snapshot.data);
    // The snapshot already contains every chunk up to its number, so all of them are acknowledged
    // together and the shell can go on.
    await manager.ops.ptyAck({ id, sequence: snapshot.sequence }, page);
    let drawn = snapshot.sequence;
    await page.until(() => {
      // Chunks up to `drawn` are in the snapshot or were written in an earlier round. Without this
      // filter they would be drawn twice.
      for (const { data, sequence } of page.all('ptyData').filter((event) => event.sequence > drawn)) {
        drawn = sequence;
        // The callback runs once the terminal has parsed the chunk, so the acknowledgement stands
        // for output drawn, not merely received.
        view.write(data, () => manager.ops.ptyAck({ id, sequence }, page));
      }
      // The chunk with the prompt follows the prompt's status.
      return page.all('ptyStatus').length > 1 && page.events.at(-1)?.kind === 'ptyData';
    });

    // Keeps only lines made of digits alone, which leaves out the prompts and the typed command.
    const numbers = (lines: string[]) => lines.filter((line) => /^\d+$/.test(line)).map(Number);
    const received = numbers(page.output.split(/[\r\n]+/));
    expect(received).toHaveLength(200_000);
    expect(received.every((number, index) => number === index + 1)).toBe(true);

    // Writes are handled in order, so the callback of this empty one comes after all earlier
    // chunks have been parsed.
    await new Promise<void>((resolve) => view.write('', resolve));
    const { active } = view.buffer;
    const shown = numbers(
      Array.from({ length: active.length }, (_, row) => active.getLine(row)?.translateToString(true) ?? ''),
    );
    expect(shown.length).toBeGreaterThan(4_000);
    // The scrollback keeps only the end of the output. That end must match what was sent, across
    // the seam between the snapshot and the chunks after it.
    expect(shown.join()).toBe(received.slice(-shown.length).join());
  });

  it('reports the exit code and the folder of every command', async () => {
    // The semicolon also separates the fields of the prompt marker, so a folder name that holds
    // one must survive the reading.
    mkdirSync(join(folder, 'a;b'));
    const id = await openBash();
    expect(page.all('ptyStatus')[0]).toEqual({ sessionId: id, kind: 'ptyStatus', cwd: folder, commandExitCode: 0 });
    // The parentheses run `exit` in a subshell: the code becomes 7 and the shell itself stays
    // open.
    await type(id, "cd 'a;b'; (exit 7)");
    await page.until(() => page.all('ptyStatus').length > 1);
    const expected = { cwd: join(folder, 'a;b'), commandExitCode: 7 };
    expect(page.all('ptyStatus')[1]).toMatchObject(expected);
    // The trailing slash is removed by `resolve`. The session is still found under the folder it
    // was started in, although the shell has moved to another.
    expect(await manager.ops.ptyList({ root: `${folder}/` }, page)).toMatchObject([{ id, ...expected }]);
  });

  it('types nothing itself: a question of ~/.bashrc waits for people, whose history holds what they typed', async () => {
    vi.stubEnv('HOME', folder);
    // Without this variable bash keeps its history in the home folder, which is the test's own
    // folder here.
    vi.stubEnv('HISTFILE', undefined);
    await openBash();
    expect(page.output).not.toContain('.bashrc');
    writeFileSync(
      join(folder, '.bashrc'),
      `read -p 'Load the tools? ' answer; PROMPT_COMMAND='echo "after $?, $answer"'`,
    );
    // Beside another terminal, which it must not hold open.
    const { id } = await manager.ops.ptyCreate({ root: folder, shell: 'bash' }, page);
    vi.unstubAllEnvs();
    // No `openBash` here: the shell waits in `read` before its first prompt, and the page already
    // has a status from the other terminal.
    await page.until(() => page.output.endsWith('Load the tools? '));
    await type(id, 'later');
    await page.until(() => page.output.includes('after 0, later'));
    await type(id, '(exit 7)');
    await page.until(() => page.output.includes('after 7, later'));
    expect(page.all('ptyStatus').at(-1)).toMatchObject({ sessionId: id, commandExitCode: 7 });
    await type(id, 'exit');
    await page.until(() => page.all('ptyExit').length > 0);
    // The answer `later` was read by the question, not by the prompt, so it is missing here. Any
    // setup command typed into the shell would show up as an additional line.
    expect(readFileSync(join(folder, '.bash_history'), 'utf8')).toBe('(exit 7)\nexit\n');
  });

  it('keeps a session whose shell has ended', async () => {
    const id = await openBash();
    // The quotes split the words in the echoed input, so `last words` can only come from the
    // command's output.
    await type(id, "echo 'last ''words'; exit 3");
    await page.until(() => page.all('ptyExit').length > 0);
    expect(page.events.at(-1)).toEqual({ sessionId: id, kind: 'ptyExit', exitCode: 3 });
    expect(page.output).toContain('last words');
    expect(() => type(id, 'ls')).toThrow('Terminal has exited');
    // A shell that has ended refuses input, but its screen can still be resized and read.
    await manager.ops.ptyResize({ id, cols: 100, rows: 30 }, page);
    const snapshot = await manager.ops.ptySnapshot({ id }, page);
    expect(snapshot).toMatchObject({ exited: true, exitCode: 3, cols: 100, rows: 30 });
    expect(snapshot.data).toContain('last words');
  });

  it('goes on working while a program leaves a long input unread', async () => {
    const id = await openBash();
    // Raw mode without echo hands the bytes on unchanged. The loop reads nothing until the file
    // `go` exists, so the input has to wait in the host.
    await type(
      id,
      "stty raw -echo; echo rea''dy; until [ -e go ]; do sleep 0.01; done; head -c 300000 | tr -d x | wc -c",
    );
    await page.until(() => page.output.includes('ready'));
    // The 350,000 bytes are more than the 300,000 that are read. If this call waited for the
    // reader, `go` would never be written and both sides would hang.
    await manager.ops.ptyWrite({ id, data: 'line x\n'.repeat(50_000) }, page);
    writeFileSync(join(folder, 'go'), '');
    // 300,000 bytes hold 42,857 whole lines and one last character.
    await page.until(() => page.output.includes('257143'));
  });

  it.each([
    ['its page closes it', (id: string) => manager.ops.ptyDispose({ id }, page)],
    ['its window closes', () => page.destroy()],
    ['the application quits', () => manager.disposeAll()],
  ])('leaves no process behind when %s, even with output waiting', async (_, end) => {
    const { started, gone } = watchProcesses(folder);
    const id = await openBash();
    // Descriptor 9 is inherited by `yes` and `cat`, so `alive` stays open until the last of the
    // processes has ended. `yes` never stops on its own.
    await type(id, 'exec 9>alive; yes | cat');
    await started;
    // Nothing is acknowledged, so the output is held back by the time the session ends.
    await page.until(() => sent() > 262_144);
    await end(id);
    await gone;
    await expect(manager.ops.ptySnapshot({ id }, page)).rejects.toThrow('Terminal session unavailable');
  });

  it('tells the page when a closed shell has ended', async () => {
    const id = await openBash();
    await manager.ops.ptyDispose({ id }, page);
    await page.until(() => page.all('ptyExit').length > 0);
    // The session leaves the manager at once, while its `ptyExit` still reaches the page later.
    expect(() => manager.ops.ptyDispose({ id }, page)).toThrow('Terminal session unavailable');
  });

  it('refuses a root that is no folder, and an unknown shell', async () => {
    writeFileSync(join(folder, 'file'), '');
    const create = (root: string, shell: string) => manager.ops.ptyCreate({ root, shell }, page);
    await expect(create(join(folder, 'file'), 'bash')).rejects.toThrow('Working directory unavailable');
    await expect(create(join(folder, 'missing'), 'bash')).rejects.toThrow('ENOENT');
    await expect(create(folder, 'zsh')).rejects.toThrow('Unsupported shell');
    // Every plain object inherits a `constructor`, so a lookup that included inherited names would
    // take this for a shell.
    await expect(create(folder, 'constructor')).rejects.toThrow('Unsupported shell');
  });
});

describe('PtyManager', () => {
  // A process without a program: the test prints by calling `print`, which is the listener that
  // the session registered last. It never reports an exit, and its other methods only record their
  // calls.
  class ScriptedPty implements PtyProcess {
    readonly onData = (listener: (chunk: string) => void) => {
      this.print = listener;
      return { dispose: () => {} };
    };
    readonly onExit = () => ({ dispose: () => {} });
    print = (_chunk: string) => {};
    readonly write = vi.fn();
    readonly resize = vi.fn();
    readonly pause = vi.fn();
    readonly resume = vi.fn();
    readonly kill = vi.fn();
  }

  // An empty shell name selects the platform's default, and the empty environment hides a Git
  // installed on the computer that runs the tests. `started` holds the options passed to the first
  // start.
  async function setUp(platform: NodeJS.Platform = 'linux', shell = '', env: NodeJS.ProcessEnv = {}) {
    const pty = new ScriptedPty();
    const start = vi.fn(async (_options: PtyStartOptions) => pty);
    const { ops } = new PtyManager({ bashSetup: String.raw`C:\Quorvel\bash-setup.sh`, platform, env, start });
    const { id } = await ops.ptyCreate({ root: folder, shell }, page);
    return { pty, ops, id, started: start.mock.calls[0]?.[0] };
  }

  it('pauses strictly above 262,144 units under way and resumes strictly below 65,536', async () => {
    const { pty, ops, id } = await setUp();
    // These four add up to exactly 262,144, which is not yet above the limit; the single unit
    // after them makes 262,145.
    for (const length of [196_608, 1, 1, 65_534]) pty.print('x'.repeat(length));
    expect(pty.pause).not.toHaveBeenCalled();
    pty.print('x');
    expect(pty.pause).toHaveBeenCalledOnce();
    // Nothing has been sent yet, so the pause counts chunks that are still on their way to the
    // screen model.
    expect(page.events).toEqual([]);
    await page.until(() => page.events.length === 5);

    // Frees 196,608 + 1 units and leaves 65,536, which is not below the limit. Number 3 frees one
    // more, and 65,535 is.
    await ops.ptyAck({ id, sequence: 2 }, page);
    expect(pty.resume).not.toHaveBeenCalled();
    await ops.ptyAck({ id, sequence: -1 }, page);
    await ops.ptyAck({ id, sequence: 3 }, page);
    expect(pty.resume).toHaveBeenCalledOnce();
    // Only five chunks were sent, so 6 is too high; the others are not integers, the text '5'
    // included.
    for (const sequence of [6, 2.5, '5', undefined]) {
      expect(() => ops.ptyAck({ id, sequence }, page)).toThrow('Invalid terminal acknowledgement');
    }
  });

  // Only the first two semicolons separate fields. An empty code counts as 0, one that is no
  // number becomes undefined, and a marker without fields or of another name gives no status.
  it.each([
    ['QUORVEL;5;/a;b', { cwd: '/a;b', commandExitCode: 5 }],
    ['QUORVEL;;', { cwd: '', commandExitCode: 0 }],
    ['QUORVEL;abc;/a', { cwd: '/a', commandExitCode: undefined }],
    ['QUORVEL', null],
    ['OTHER;1;/a', null],
  ])('reads the prompt marker %j before it passes on the chunk', async (payload, status) => {
    const { pty, id } = await setUp();
    const chunk = `\x1b]633;${payload}\x07`;
    pty.print(chunk);
    await page.until(() => page.all('ptyData').length > 0);
    const data = { sessionId: id, kind: 'ptyData', data: chunk, sequence: 1 };
    expect(page.events).toEqual(status ? [{ sessionId: id, kind: 'ptyStatus', ...status }, data] : [data]);
  });

  it('clears its screen', async () => {
    const { pty, ops, id } = await setUp();
    pty.print('ls\r\na\r\n$ ');
    await ops.ptyClear({ id }, page);
    // On Windows the line stays on its row.
    expect((await ops.ptySnapshot({ id }, page)).data.trimStart()).toBe('$ ');
  });

  it('never types the answers of its own screen model', async () => {
    const { pty, ops, id } = await setUp('linux', 'cmd');
    // These sequences ask a terminal for its cursor position and its type. An answer written to
    // the process would reach the shell as if somebody had typed it.
    pty.print('\x1b[6n\x1b[c');
    await ops.ptySnapshot({ id }, page);
    expect(pty.write).not.toHaveBeenCalled();
  });

  it('holds sizes, names and inputs within their limits', async () => {
    const { pty, ops, id } = await setUp();
    // Fractions are cut off and sizes held within 2 to 500 columns and 2 to 300 rows. Infinity
    // becomes the maximum, whereas NaN has no nearest size and is refused.
    for (const [cols, rows] of [
      [1, 1],
      [1_000, 1_000],
      [80.9, 24.2],
      [Number.POSITIVE_INFINITY, 24],
    ]) {
      await ops.ptyResize({ id, cols, rows }, page);
    }
    expect(pty.resize.mock.calls).toEqual([
      [2, 2],
      [500, 300],
      [80, 24],
      [500, 24],
    ]);
    expect(() => ops.ptyResize({ id, cols: Number.NaN, rows: 24 }, page)).toThrow('Invalid terminal dimensions');

    await ops.ptyRename({ id, name: 'n'.repeat(100) }, page);
    expect(await ops.ptyList({ root: folder }, page)).toMatchObject([{ name: 'n'.repeat(80) }]);

    const longest = 'x'.repeat(1_048_576);
    await ops.ptyWrite({ id, data: longest }, page);
    expect(pty.write).toHaveBeenLastCalledWith(longest);
    // One unit above the limit the whole input is refused, not shortened as a name is.
    expect(() => ops.ptyWrite({ id, data: `${longest}x` }, page)).toThrow('Terminal input too large');
  });

  it('shows a session to nobody but the page that created it', async () => {
    const { ops, id } = await setUp();
    const other = new TestTerminalPage();
    expect(await ops.ptyList({ root: folder }, other)).toEqual([]);
    // The root must match exactly: the folder above it lists nothing.
    expect(await ops.ptyList({ root: tmpdir() }, page)).toEqual([]);
    expect(() => ops.ptyWrite({ id, data: 'ls\r' }, other)).toThrow('Terminal session unavailable');
  });

  it('finds the shells of Windows', async () => {
    const gitBash = join(folder, 'x86', 'Git', 'bin', 'bash.exe');
    mkdirSync(join(gitBash, '..'), { recursive: true });
    writeFileSync(gitBash, '');
    // Git exists only below the second folder, so the search must go on after the first one fails.
    const env = { ProgramFiles: join(folder, 'x64'), 'ProgramFiles(x86)': join(folder, 'x86') };

    const { started } = await setUp('win32');
    expect(started).toMatchObject({ program: 'powershell.exe', cwd: folder });
    expect(started?.args.slice(0, -1)).toEqual(['-NoLogo', '-NoExit', '-Command']);
    expect(started?.args.at(-1)).toMatch(/^\$global:QuorvelOriginalPrompt = .* & \$global:QuorvelOriginalPrompt \}$/);
    expect(await setUp('win32', 'cmd')).toMatchObject({ started: { program: 'cmd.exe', args: [] } });
    // The backslashes of the setup path have become slashes.
    const bashArgs = ['--rcfile', 'C:/Quorvel/bash-setup.sh'];
    expect(await setUp('win32', 'bash', env)).toMatchObject({ started: { program: gitBash, args: bashArgs } });
    // Without Git any `bash.exe` is tried, and the setup file is left out.
    expect(await setUp('win32', 'bash')).toMatchObject({ started: { program: 'bash.exe', args: [] } });
  });

  it('says what Windows lacks for a shell', async () => {
    const start = async () => {
      throw new Error('File not found: ');
    };
    const { ops } = new PtyManager({ bashSetup, platform: 'win32', env: {}, start });
    await expect(ops.ptyCreate({ root: folder, shell: 'bash' }, page)).rejects.toThrow('Install Git for Windows');
    // Only a missing bash gets the advice about Git; for other shells the original error comes
    // through.
    await expect(ops.ptyCreate({ root: folder, shell: 'cmd' }, page)).rejects.toThrow('File not found');
    expect(() => assertWorksIn('cmd', String.raw`\\server\games`, 'win32')).toThrow('Use PowerShell here');
  });
});
