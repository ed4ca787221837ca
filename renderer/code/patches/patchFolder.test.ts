// @vitest-environment node
import { describe, expect, it } from 'vitest';
import { MemoryExplorerFileSystem } from '../../withoutHost/memoryExplorerFileSystem';
import type { ProposedChange } from './applyUnifiedPatches';
import { patchFolder } from './patchFolder';
import { buildWholeFileDiff } from './wholeFileDiff';

/** A change of one file from a text to another; null is no file. */
function change(path: string, before: string | null, after: string | null): ProposedChange {
  const diff = buildWholeFileDiff(path, before ?? '', after ?? '');
  if (before === null)
    return { path, operation: 'create', unifiedDiff: diff.replace(`--- a/${path}`, '--- /dev/null') };
  if (after === null) return { path, operation: 'delete', unifiedDiff: diff.replace(`+++ b/${path}`, '+++ /dev/null') };
  return { path, operation: 'update', unifiedDiff: diff };
}

/** A code folder whose writes can fail. */
class TestFolder extends MemoryExplorerFileSystem {
  readonly written: string[] = [];
  /** Fails the writes and removals that it names. */
  refuses = (_path: string): boolean => false;

  constructor(private readonly texts: Record<string, string>) {
    super('/game');
  }

  async fill() {
    for (const [path, text] of Object.entries(this.texts)) await super.writeFile(`/game/${path}`, text);
    await super.mkdir('/game');
    return this;
  }

  override async writeFile(path: string, text: string): Promise<void> {
    this.note(path);
    const entries = await this.listDir(path.slice(0, path.lastIndexOf('/')));
    if (entries.some((entry) => entry.path === path && entry.kind === 'directory')) throw new Error(`EISDIR: ${path}`);
    await super.writeFile(path, text);
  }

  override async delete(path: string): Promise<void> {
    this.note(path);
    await super.delete(path);
  }

  async contents(): Promise<Record<string, string | null>> {
    const found: Record<string, string | null> = {};
    const visit = async (folder: string) => {
      for (const { path, kind } of await this.listDir(folder)) {
        found[path.slice('/game/'.length)] = kind === 'file' ? await this.readFile(path) : null;
        if (kind === 'directory') await visit(path);
      }
    };
    await visit('/game');
    return found;
  }

  private note(path: string): void {
    if (this.refuses(path)) throw new Error(`EACCES: '${path}'`);
    this.written.push(path.slice('/game/'.length));
  }
}

const texts = { 'a.gd': 'a\r\n', 'b.gd': 'b\n', 'old.gd': 'old\n' };
const changes = [
  change('lib/new/n.gd', null, 'new\n'),
  change('./a.gd', 'a\n', 'A\n'),
  change('old.gd', 'old\n', null),
  change('b.gd', 'b\n', 'B\n'),
  change('a.gd', 'A\n', 'AA\n'),
];

describe('patchFolder', () => {
  it('writes each file once, as it is in the end', async () => {
    const fs = await new TestFolder(texts).fill();
    const results = await patchFolder({ fs, rootPath: '/game' }, changes);
    expect(results.map(({ path, operation }) => `${operation} ${path}`)).toEqual([
      ...['create lib/new/n.gd', 'modify ./a.gd', 'delete old.gd', 'modify b.gd', 'modify a.gd'],
    ]);
    expect(fs.written).toEqual(['lib/new/n.gd', 'old.gd', 'b.gd', 'a.gd']);
    expect(await fs.contents()).toEqual({
      'a.gd': 'AA\r\n',
      'b.gd': 'B\n',
      lib: null,
      'lib/new': null,
      'lib/new/n.gd': 'new\n',
    });
  });

  it.each(['lib/new/n.gd', 'old.gd', 'b.gd', 'a.gd'])('gives everything back when %s refuses', async (refused) => {
    const fs = await new TestFolder(texts).fill();
    fs.refuses = (path) => path === `/game/${refused}`;
    await expect(patchFolder({ fs, rootPath: '/game/' }, changes)).rejects.toThrow(`EACCES: '/game/${refused}'`);
    expect(await fs.contents()).toEqual(texts);
  });

  it('writes nothing over what another program writes meanwhile, and gives the others back', async () => {
    const fs = await new TestFolder(texts).fill();
    const writeFile = fs.writeFile.bind(fs);
    fs.writeFile = async (path, text) => {
      await writeFile(path, text);
      if (path.endsWith('b.gd')) await writeFile('/game/a.gd', 'of git\n');
    };
    const attempt = patchFolder({ fs, rootPath: '/game' }, changes);
    const reason = 'The project changed after this patch was generated.';
    await expect(attempt).rejects.toMatchObject({
      reasons: new Map([
        [1, reason],
        [4, reason],
      ]),
    });
    expect(await fs.contents()).toEqual({ ...texts, 'a.gd': 'of git\n' });
  });

  it('gives a file back whose place a folder had taken', async () => {
    const fs = await new TestFolder(texts).fill();
    fs.refuses = (path) => path === '/game/a.gd';
    const moved = [change('b.gd', 'b\n', null), change('b.gd/c.gd', null, 'c'), change('a.gd', 'a\n', 'A\n')];
    await expect(patchFolder({ fs, rootPath: '/game' }, moved)).rejects.toThrow("EACCES: '/game/a.gd'");
    expect(await fs.contents()).toEqual(texts);
  });

  it('says which file it could not give back, and goes on with the others', async () => {
    const fs = await new TestFolder(texts).fill();
    fs.refuses = (path) => path === '/game/a.gd' || (path === '/game/old.gd' && fs.written.includes('old.gd'));
    const list = [change('old.gd', 'old\n', 'new'), change('b.gd', 'b\n', 'B'), change('a.gd', 'a\n', 'A\n')];
    const attempt = patchFolder({ fs, rootPath: '/game' }, list);
    await expect(attempt).rejects.toThrow('Could not restore old.gd (The system does not allow access: /game/old.gd).');
    expect(await fs.contents()).toEqual({ ...texts, 'old.gd': 'new' });
  });

  it('touches nothing when a diff fails, the caller refuses, or a file is no text', async () => {
    const fs = await new TestFolder(texts).fill();
    const attempt = (list: ProposedChange[], refuse?: () => Promise<void>) =>
      patchFolder({ fs, rootPath: '/game' }, list, refuse);
    const misfits = [change('gone.gd', 'x', 'y'), ...changes, change('../b.gd', 'b', 'c'), change('b.gd', 'b', 'c')];
    await expect(attempt(misfits)).rejects.toMatchObject({
      reasons: new Map([
        [0, 'File does not exist: gone.gd.'],
        [6, 'Patch path escapes the project: ../b.gd'],
        [7, 'Context mismatch while applying b.gd.'],
      ]),
    });
    const refuse = async () => {
      throw new Error('typed meanwhile');
    };
    await expect(attempt(changes, refuse)).rejects.toThrow('typed meanwhile');
    fs.readBytes = async () => new Uint8Array([0xc7, 0xd1]);
    await expect(attempt([change('a.gd', 'a', 'b')])).rejects.toThrow('File is not UTF-8 text: a.gd.');
    fs.stat = async () => ({ exists: true, isFile: true, isDirectory: false, size: 30_000_000, modifiedAtMs: 0 });
    await expect(attempt([change('./a.gd', 'a', 'b')])).rejects.toThrow('File is too large to patch: a.gd.');
    expect(fs.written).toEqual([]);
  });
});
