import { expect, it } from 'vitest';
import { DesktopScopedFileSystem } from './ports/desktopScopedFileSystem';
import { readText } from './readText';
import { installFakeBridge } from './testing/fakeBridge';

it('tells a file that is absent from one that can not be reached', async () => {
  const fs = new DesktopScopedFileSystem();
  let failure = "ENOENT: no such file or directory, open '/a.json'";
  installFakeBridge(() => {
    throw new Error(failure);
  });
  expect(await readText(fs, '/a.json')).toBeNull();
  failure = 'EIO: i/o error, read';
  await expect(readText(fs, '/a.json')).rejects.toMatchObject({ code: 'EIO' });
  failure = 'This path is not allowed: ENOENT';
  await expect(readText(fs, '/a.json')).rejects.not.toHaveProperty('code');
});
