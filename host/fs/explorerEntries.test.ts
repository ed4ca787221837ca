/*
 * Runs name validation, creation and renaming on real entries in a temporary folder, which is made
 * anew before each test and deleted after it. Refusals are matched against the whole message,
 * because the message itself is the code that callers get. The `platform` option picks the branch
 * that a rename takes, while the disk keeps the behaviour of the machine running the tests.
 */
import {
  linkSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { lacks } from '../testing/lacks';
import { createExplorerEntry, renameExplorerEntry, validateExplorerName } from './explorerEntries';

let folder: string;
const at = (name: string) => join(folder, name);
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quorvel-explorer-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

describe('names', () => {
  // "." and ".." fall under the rule against a final dot. Device names are refused in either case
  // and with whatever follows a dot, as in "COM3.tar.gz".
  it.each(['', '.', '..', 'con', 'LPT1.txt', 'COM3.tar.gz', 'a.', 'a ', 'a:b', 'a/b', 'tab\there'])(
    'refuse %j',
    (name) => {
      expect(() => validateExplorerName(name)).toThrow(/^INVALID_NAME$/);
    },
  );
  // Near misses: a device name must end or meet a dot, so "com10" fails to match after "com1".
  it.each(['console', 'con1', '.gitignore', 'com10', '한글 이름.gd'])('accept %j', (name) => {
    expect(() => validateExplorerName(name)).not.toThrow();
  });
});

it('creates empty files and folders, never over something that exists', async () => {
  await createExplorerEntry(at('main.gd'), 'file');
  await createExplorerEntry(at('scenes'), 'folder');
  for (const taken of ['main.gd', 'scenes']) {
    await expect(createExplorerEntry(at(taken), 'file')).rejects.toThrow(/^NAME_CONFLICT$/);
  }
  // The kind is looked at last, so only a free name gets as far as this error.
  await expect(createExplorerEntry(at('x'), 'link')).rejects.toThrow(/^INVALID_KIND$/);
  expect(readdirSync(folder).sort()).toEqual(['main.gd', 'scenes']);
});

it.skipIf(lacks.links)('takes a link for something that exists, and renames none', async () => {
  // The link dangles: following it would find nothing, and the name would seem free.
  symlinkSync(at('nowhere'), at('link'));
  await expect(createExplorerEntry(at('link'), 'file')).rejects.toThrow(/^NAME_CONFLICT$/);
  await expect(renameExplorerEntry(at('link'), at('link2'))).rejects.toThrow(/^LINK_SKIPPED$/);
  expect(readdirSync(folder)).toEqual(['link']);
});

describe('renaming', () => {
  it('moves files and folders, and refuses what would overwrite or swallow itself', async () => {
    writeFileSync(at('a.txt'), 'a');
    writeFileSync(at('b.txt'), 'b');
    mkdirSync(at('art'));
    // Equal paths return early; otherwise the file would conflict with itself.
    await renameExplorerEntry(at('a.txt'), at('a.txt'));
    await expect(renameExplorerEntry(at('a.txt'), at('b.txt'))).rejects.toThrow(/^NAME_CONFLICT$/);
    await expect(renameExplorerEntry(at('art'), at('art/inner'))).rejects.toThrow(/^INVALID_DESTINATION$/);
    await renameExplorerEntry(at('a.txt'), at('art/c.txt'));
    await renameExplorerEntry(at('art'), at('pictures'));
    expect(readFileSync(at('pictures/c.txt'), 'utf8')).toBe('a');
    expect(readdirSync(folder).sort()).toEqual(['b.txt', 'pictures']);
  });

  it.skipIf(lacks.changesOfCase)(
    'changes the letter case or the spelling of 한 alone where the system ignores it, unless another entry has the name',
    async () => {
      writeFileSync(at('Readme.md'), 'text');
      await renameExplorerEntry(at('Readme.md'), at('README.md'), { platform: 'darwin' });
      expect(readdirSync(folder)).toEqual(['README.md']);
      // A hard link stands in for a disk without letter case, where both names find the entry.
      linkSync(at('README.md'), at('ReadMe.md'));
      // Renaming one hard link onto another of the same file leaves both names on POSIX systems,
      // so the "linux" call below still finds the target taken.
      await renameExplorerEntry(at('README.md'), at('ReadMe.md'), { platform: 'win32' });
      await expect(renameExplorerEntry(at('README.md'), at('ReadMe.md'), { platform: 'linux' })).rejects.toThrow(
        /^NAME_CONFLICT$/,
      );
      // Decomposed, the two syllables become six code points; `looseForm` composes them again, so
      // both spellings compare equal.
      writeFileSync(at('한글.gd'.normalize('NFD')), '');
      linkSync(at('한글.gd'.normalize('NFD')), at('한글.gd'));
      await renameExplorerEntry(at('한글.gd'.normalize('NFD')), at('한글.gd'), { platform: 'darwin' });
      // Same loose form but another inode, so the vacancy check applies and refuses.
      writeFileSync(at('README.MD'), 'another');
      await expect(renameExplorerEntry(at('README.md'), at('README.MD'), { platform: 'darwin' })).rejects.toThrow(
        /^NAME_CONFLICT$/,
      );
      expect(readFileSync(at('README.MD'), 'utf8')).toBe('another');
    },
  );
});
