/*
 * Starts real programs and checks what they inherit and whether they outlive their host. Each test
 * gets a fresh folder, which is also the working directory of what it starts, so relative file
 * names in the shell scripts land there. The second test builds a separate host, since the one it
 * kills can't be the test run itself.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { startPty } from '../code/ptyProcess';
import { watchProcesses } from '../code/testing/testProcessWatch';
import { buildProgram } from '../testing/buildProgram';
import { lacks } from '../testing/lacks';
import { startProgram } from './startProgram';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quorvel-programs-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

it.runIf(process.platform === 'linux')('hands no program the terminals of others', async () => {
  const start = (program: string, ...args: string[]) => startPty({ program, args, cwd: folder, cols: 80, rows: 24 });
  // `done` is written last, so a reader that sees it has the whole listing.
  const list = (name: string) => `ls -l /proc/self/fd > ${name}; echo done >> ${name}`;
  const terminals = [await start('cat'), await start('sh', '-c', `${list('shell')}; cat`)];
  startProgram('sh', ['-c', list('program')], { cwd: folder, stdio: 'ignore' });
  for (const name of ['shell', 'program']) {
    // Reading throws until the file exists, and `waitFor` takes that as a reason to try again.
    const opened = await vi.waitFor(() => {
      const text = readFileSync(join(folder, name), 'utf8');
      expect(text).toContain('done');
      return text;
    }, 10_000);
    expect(opened).not.toContain('ptmx');
  }
  // A program that is missing is still reported.
  await expect(once(startProgram('no-such-program', []), 'spawn')).rejects.toThrow('ENOENT');
  for (const terminal of terminals) terminal.kill();
});

it.skipIf(lacks.unixPrograms)('ends what was started for it when the host is killed', async () => {
  // The script opens `alive` only after it has read a line, and that line is sent after
  // `endWithHost`. Both sleeps inherit descriptor 9 and the ignored TERM.
  const program = await buildProgram(
    `
      import { endWithHost } from './endWithHost';
      import { startProgram } from './startProgram';
      const script = 'trap "" TERM; read line; exec 9>alive; sleep 99 & sleep 99';
      const child = startProgram('sh', ['-c', script], { detached: true });
      endWithHost(child);
      child.stdin.write('go\\n');`,
    import.meta.dirname,
    folder,
  );
  const { started, gone } = watchProcesses(folder);
  const host = spawn(process.execPath, [program], { cwd: folder, stdio: 'inherit' });
  await started;
  // SIGKILL can't be caught, so the host gets no chance to clean up.
  host.kill('SIGKILL');
  await gone;
});
