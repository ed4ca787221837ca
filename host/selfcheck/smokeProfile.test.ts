import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { lacks } from '../testing/lacks';
import { configureSmokeProfile } from './smokeProfile';

let folder: string;
let shell: { userDataDir: string };
beforeEach(() => {
  folder = realpathSync(mkdtempSync(join(tmpdir(), 'quorvel-smoke-')));
  shell = { userDataDir: 'the usual' };
});
afterEach(() => rmSync(folder, { recursive: true }));

const configure = (name?: string) => configureSmokeProfile(shell, { QUORVEL_SMOKE_TEST_DIR: name });

it('moves the profile into the named folder, or leaves it alone without one', () => {
  expect(configure()).toBeNull();
  expect(configure('')).toBeNull();
  expect(shell.userDataDir).toBe('the usual');
  const deeper = join(folder, 'quorvel-smoke-2');
  mkdirSync(deeper);
  expect(configure(deeper)).toBe(deeper);
  expect(shell.userDataDir).toBe(join(deeper, 'user-data'));
});

it.skipIf(lacks.links)('refuses a folder of another name, elsewhere, or missing', () => {
  mkdirSync(join(folder, 'other'));
  symlinkSync('/usr', join(folder, 'quorvel-smoke-link'));
  for (const name of ['other', 'quorvel-smoke-link']) {
    expect(() => configure(join(folder, name))).toThrow('Smoke profile must be an quorvel-smoke-* directory');
  }
  expect(() => configure(join(folder, 'quorvel-smoke-none'))).toThrow('ENOENT');
  expect(shell.userDataDir).toBe('the usual');
});
