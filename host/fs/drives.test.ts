import { mkdtempSync, realpathSync, rmSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';
import { lacks } from '../testing/lacks';
import { realPathOf, realPathSync } from './drives';

it.skipIf(lacks.links)('follows links itself on a virtual drive whose places the system can not tell', async () => {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'quorvel-drive-')));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const link = join(folder, 'link');
  symlinkSync(folder, link);
  const native = vi.spyOn(realpathSync, 'native');
  onTestFinished(() => native.mockRestore());
  const fails = (code: string) =>
    native.mockImplementation(() => {
      throw Object.assign(new Error(code), { code });
    });
  fails('EISDIR');
  expect([await realPathOf(link), realPathSync(link)]).toEqual([folder, folder]);
  fails('EACCES');
  await expect(realPathOf(link)).rejects.toThrow('EACCES');
});
