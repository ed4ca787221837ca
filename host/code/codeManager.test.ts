import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { TestPage } from '../api/testing/testPage';
import { lacks } from '../testing/lacks';
import { CodeManager } from './codeManager';

const page = new TestPage();
let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quorvel-workbench-'));
});
afterEach(() => {
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true, force: true });
});

function withProgram(path: string | null) {
  return new CodeManager({ resolveCodeWorkbenchBinary: () => path }).ops;
}

it.skipIf(lacks.unixPrograms)('opens the workbench on a folder, or on none', async () => {
  const program = join(folder, 'workbench');
  writeFileSync(program, '#!/bin/sh\necho "$$ $# $1" > "$0.new"; mv "$0.new" "$0.started"\n', { mode: 0o755 });
  const ops = withProgram(program);
  expect(await ops.workbenchStatus({}, page)).toEqual({ available: true, path: program });
  for (const [root, given] of [
    [`${folder}/sub/..`, `1 ${folder}`],
    [undefined, '0 '],
  ]) {
    const { launched, pid } = await ops.launchWorkbench({ root }, page);
    expect(launched).toBe(true);
    await vi.waitFor(() => expect(readFileSync(`${program}.started`, 'utf8')).toBe(`${pid} ${given}\n`), 10_000);
  }
});

it('answers when there is no workbench, and survives one that can not be run', async () => {
  expect(await withProgram(null).workbenchStatus({}, page)).toEqual({ available: false, path: null });
  expect(await withProgram(null).launchWorkbench({}, page)).toEqual({
    launched: false,
    pid: null,
    error: expect.stringContaining('has not been built'),
  });

  const log = vi.spyOn(console, 'error').mockReturnValue();
  writeFileSync(join(folder, 'locked'), '', { mode: 0o600 });
  const answer = await withProgram(join(folder, 'locked')).launchWorkbench({}, page);
  expect(answer).toEqual({ launched: true, pid: null });
  await vi.waitFor(() => expect(log).toHaveBeenCalledOnce());
});
