import { expect, it } from 'vitest';
import { DesktopScopedFileSystem } from './ports/desktopScopedFileSystem';
import { readText } from './readText';
import { installFakeBridge } from './testing/fakeBridge';

it('tells a file that is absent from one that can not be reached', async () => {
  const fs = new DesktopScopedFileSystem();
  let failure = 'This file or folder does not exist: /a.json (ENOENT)';
  installFakeBridge(() => {
    throw new Error(failure);
  });
  expect(await readText(fs, '/a.json')).toBeNull();
  failure = 'The disk does not respond: /a.json (EIO)';
  await expect(readText(fs, '/a.json')).rejects.toMatchObject({ code: 'EIO' });
  failure = 'This path is not allowed (ENOENT) here';
  await expect(readText(fs, '/a.json')).rejects.not.toHaveProperty('code');
});
