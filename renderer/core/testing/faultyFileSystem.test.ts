// @vitest-environment node
import { describe, expect, it } from 'vitest';
import { MockScopedFileSystem } from '../../withoutHost/mockScopedFileSystem';
import { FaultyFileSystem } from './faultyFileSystem';

describe('MockScopedFileSystem', () => {
  it('lists, moves and removes what lies below a folder, whatever the separator', async () => {
    const disk = new MockScopedFileSystem();
    await disk.writeTextFile('C:\\games\\sky\\a.txt', 'a');
    await disk.writeTextFile('C:\\games\\skyline.txt', 'b');
    await disk.mkdir('C:\\games\\sky\\empty\\');
    expect(await disk.listDir('C:\\games\\')).toEqual([
      { path: 'C:\\games\\sky', name: 'sky', kind: 'directory' },
      { path: 'C:\\games\\skyline.txt', name: 'skyline.txt', kind: 'file' },
    ]);
    expect(await disk.exists('C:')).toBe(false);

    await disk.rename('C:\\games\\sky', 'C:\\games\\moon');
    expect(await disk.readTextFile('C:\\games\\moon\\a.txt')).toBe('a');
    expect(await disk.stat('C:\\games\\moon\\empty')).toMatchObject({ isDirectory: true });
    await disk.delete('C:\\games\\moon');
    expect(await disk.listDir('C:\\games')).toHaveLength(1);
    await expect(disk.readTextFile('C:\\games\\moon\\a.txt')).rejects.toThrow('file not found: C:');
  });

  it('keeps text as UTF-8 and bytes as they are', async () => {
    const disk = new MockScopedFileSystem();
    await disk.writeTextFile('/한.txt', '한');
    expect((await disk.readFileBase64('/한.txt')).contentsBase64).toBe('7ZWc');
    await disk.writeFileBytes('/b', new Uint8Array([0, 255]));
    expect((await disk.readFileBase64('/b')).contentsBase64).toBe('AP8=');
    await disk.copyFile('/b', '/c');
    await expect(disk.copyFile('/b', '/c')).rejects.toThrow('Target file exists: /c');
  });
});

describe('FaultyFileSystem', () => {
  const save = async (disk: FaultyFileSystem) => {
    await disk.writeTextFile('/p/a.tmp', 'new!');
    await disk.rename('/p/a.tmp', '/p/a');
  };

  it('stops after every number of changes in turn', async () => {
    const seen: Record<string, string>[] = [];
    for (let changes = 0, finished = false; !finished; changes += 1) {
      const disk = new FaultyFileSystem();
      await disk.writeTextFile('/p/a', 'old');
      disk.stopAfter(changes, { torn: true });
      await save(disk).catch(() => {});
      finished = !disk.hasStopped;
      if (!finished) await expect(disk.delete('/p')).rejects.toThrow('The disk has stopped');
      disk.restart();
      seen.push(disk.texts());
    }
    expect(seen).toEqual([
      { '/p/a': 'old', '/p/a.tmp': 'ne' },
      { '/p/a': 'old', '/p/a.tmp': 'new!' },
      { '/p/a': 'new!' },
    ]);
  });

  it('fails once, and refuses what the host would refuse', async () => {
    const disk = new FaultyFileSystem();
    disk.failAfter(1);
    await expect(save(disk)).rejects.toThrow('The disk failed: rename /p/a.tmp /p/a');
    await disk.rename('/p/a.tmp', '/p/a');
    expect(await disk.exists('/p')).toBe(true);
    await expect(disk.rename('/p/gone', '/p/b')).rejects.toThrow('ENOENT');
    await disk.mkdir('/q');
    await expect(disk.rename('/q', '/p')).rejects.toThrow('ENOTEMPTY');
  });
});
