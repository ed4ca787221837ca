import { describe, expect, it } from 'vitest';
import { ExplainedError } from '../../core/explainedError';
import { gate } from '../../core/testing/gate';
import { MemoryExplorerFileSystem } from '../../withoutHost/memoryExplorerFileSystem';
import { engineProfileOf } from '../model/engineProfile';
import type { ExplorerNode } from '../model/explorerNode';
import { Failures } from '../model/failures';
import { describeExplorerError } from './describeExplorerError';
import { explorerSubtreeIds, findExplorerNode, parseTreeDragIds, validateExplorerMove } from './explorerTree';
import { loadProjectTree } from './loadProjectTree';
import { ProjectTree } from './projectTree';

const godot = engineProfileOf('code.godot');
const root = { id: '/game', name: 'game' };

async function diskWith(files: readonly string[], root = '/game') {
  const fs = new MemoryExplorerFileSystem(root);
  await fs.mkdir(root);
  for (const file of files) {
    // The memory disk knows a file's own folder only.
    for (const { index } of file.matchAll(/\//g)) await fs.mkdir(`${root}/${file.slice(0, index)}`);
    if (!file.endsWith('/')) await fs.writeFile(`${root}/${file}`, file);
  }
  return fs;
}

/** Paths from the root, folders with "/" at their end. */
function pathsOf(node: ExplorerNode, prefix = ''): string[] {
  return (node.children ?? []).flatMap((child) =>
    child.kind === 'folder'
      ? [`${prefix}${child.name}/`, ...pathsOf(child, `${prefix}${child.name}/`)]
      : prefix + child.name,
  );
}

function treeOf(fs: MemoryExplorerFileSystem, rootPath = '/game') {
  const mode = rootPath.startsWith('/') ? 'disk' : 'mock';
  const failures = new Failures();
  return new ProjectTree({ mode, rootPath, fs, profile: godot, failures, checkRoot: async () => {} });
}

async function openDisk(files: readonly string[]) {
  const fs = await diskWith(files);
  const tree = treeOf(fs);
  await tree.reload();
  const node = (path: string) => findExplorerNode(tree.tree, path === '' ? '/game' : `/game/${path}`)!;
  return { fs, tree, node, paths: () => pathsOf(tree.tree) };
}

describe('loadProjectTree', () => {
  it('reads what people work on, so far and so much', async () => {
    const many = Array.from({ length: 450 }, (_, index) => `many/${String(index).padStart(3, '0')}.txt`);
    const files = [
      'quorvel.project.json',
      'sub/quorvel.project.json',
      'sub/.git/x',
      'Node_modules/x',
      'node_modules/x',
    ];
    const disk = await diskWith([...files, 'b.gd', '1/2/3/4/5/6/7/x', ...many, 'many/z.gd', 'many/zone/z.gd']);
    const tree = await loadProjectTree(disk, { ...root, isCodeRoot: true });
    const paths = pathsOf(tree);
    expect(paths.filter((path) => !path.startsWith('many/'))).toEqual([
      ...['1/', '1/2/', '1/2/3/', '1/2/3/4/', '1/2/3/4/5/', '1/2/3/4/5/6/'],
      ...['Node_modules/', 'Node_modules/x', 'sub/', 'sub/quorvel.project.json', 'b.gd'],
    ]);
    expect(paths.filter((path) => /^many\/./.test(path))).toHaveLength(402);
    // A full folder gives up others first.
    expect(paths).toEqual(expect.arrayContaining(['many/z.gd', 'many/zone/z.gd']));
    const isPartial = (path: string) => findExplorerNode(tree, `/game/${path}`)?.isPartial === true;
    expect(['many', '1/2/3/4/5/6', '1/2/3/4/5', 'sub'].map(isPartial)).toEqual([true, true, false, false]);
  });

  it('shows a folder that nobody may read empty, and fails for the code folder itself', async () => {
    const fs = await diskWith(['closed/x', 'a.gd']);
    const listDir = fs.listDir.bind(fs);
    fs.listDir = async (path) => {
      if (path.endsWith('closed')) throw new Error('EACCES');
      return listDir(path);
    };
    expect(pathsOf(await loadProjectTree(fs, root))).toEqual(['closed/', 'a.gd']);
    await expect(loadProjectTree(fs, { id: '/game/closed', name: 'closed' })).rejects.toThrow('EACCES');
  });
});

describe('validateExplorerMove', () => {
  const file = (id: string): ExplorerNode => ({ id, name: id.split('/').at(-1) ?? '', kind: 'file' });
  const folder = (id: string, children: ExplorerNode[]): ExplorerNode => ({ ...file(id), kind: 'folder', children });
  const tree = folder('r', [
    folder('r/a', [folder('r/a/b', [file('r/a/b/X')]), file('r/a/x')]),
    folder('r/c', []),
    file('r/x'),
  ]);

  it.each([
    ['a folder with one of its files', ['r/a/x', 'r/a'], 'r/c', ['r/a']],
    ['what is already there', ['r/x', 'r/c'], 'r', []],
    ['into itself', ['r/a'], 'r/a/b', 'A folder cannot be moved into itself or a child folder.'],
    ['to a file', ['r/a'], 'r/x', 'Destination folder was not found.'],
    ['two of one name', ['r/x', 'r/a/b/X'], 'r/c', 'Destination already contains x.'],
    ['onto a name that is taken', ['r/x'], 'r/a', 'Destination already contains x.'],
  ])('%s', (_, ids, destination, expected) => {
    const move = () => validateExplorerMove(tree, ids, destination).map(({ id }) => id);
    if (typeof expected === 'string') expect(move).toThrow(expected);
    else expect(move()).toEqual(expected);
  });
});

it('says why something failed, and reads only drags of its own', () => {
  const t = (key: string) => key;
  const messages = ['EEXIST: /a, mkdir', 'Destination already contains x.', 'INVALID_NAME', 'ENOENT', 'Disk full'];
  const said = messages.map((message) => new Error(message));
  const refused = Object.assign(new Error('The system does not allow this.'), { code: 'EPERM' });
  const gone = new ExplainedError('Working directory not available: /game', 'code.folderGone');
  expect([...said, refused, gone].map((failure) => describeExplorerError(failure, t))).toEqual([
    ...['code.explorerNameConflict', 'code.explorerNameConflict', 'code.explorerInvalidName', 'code.explorerMissing'],
    ...['code.explorerFailed Disk full', 'code.explorerPermission', expect.stringMatching(/^This folder is gone/)],
  ]);
  expect(['["a"]', '{', '{}', '["a",1]'].map(parseTreeDragIds)).toEqual([['a'], [], [], []]);
});

describe('ProjectTree', () => {
  it('creates, renames, moves and deletes on the disk and in the tree', async () => {
    const { fs, tree, node, paths } = await openDisk(['scripts/a.gd', 'scripts/deep/b.gd', 'README.md']);
    await expect(tree.createEntry(node(''), 'readme.md', 'file')).rejects.toThrow('NAME_CONFLICT');
    await expect(tree.createEntry(node(''), 'con.txt', 'file')).rejects.toThrow('INVALID_NAME');
    await tree.createEntry(node(''), '새 폴더', 'folder');
    tree.select('/game/scripts/deep');
    await tree.renameEntry(node('scripts'), 'code');
    expect(tree.state.getState().selectedFolderId).toBe('/game/code/deep');
    expect(explorerSubtreeIds(node('code'))).toContain('/game/code/deep/b.gd');
    expect(await fs.readFile('/game/code/deep/b.gd')).toBe('scripts/deep/b.gd');

    fs.renameEntry = async (from) => {
      if (from.endsWith('a.gd')) throw new Error('EPERM');
    };
    const ids = ['/game/code/a.gd', '/game/code/deep', '/game/code/deep/b.gd'];
    const moved = await tree.moveEntries(ids, '/game/새 폴더');
    expect(moved.moved.map(({ before, after }) => [before.id, after.id])).toEqual([
      ['/game/code/deep', '/game/새 폴더/deep'],
    ]);
    expect(moved.failures).toEqual(['a.gd: EPERM']);

    await tree.deleteEntry(node('README.md'));
    expect(paths().sort()).toEqual(['code/', 'code/a.gd', '새 폴더/', '새 폴더/deep/', '새 폴더/deep/b.gd']);
    await expect(tree.deleteEntry(node(''))).rejects.toThrow('Cannot delete the workspace root');
  });

  it('reads a deep or full folder when somebody looks into it, and again from then on', async () => {
    const many = Array.from({ length: 450 }, (_, index) => `many/${index}.txt`);
    const { fs, tree, node } = await openDisk(['1/2/3/4/5/6/7/x.gd', ...many]);
    await tree.openFolder(node('many'));
    await tree.openFolder(node('1/2/3/4/5/6'));
    expect([node('many').children?.length, node('1/2/3/4/5/6/7/x.gd')?.kind]).toEqual([450, 'file']);
    await tree.renameEntry(node('many'), 'all');
    await fs.writeFile('/game/all/new.txt', '');
    await tree.reload();
    expect([node('all').children?.length, node('1/2/3/4/5/6/7/x.gd')?.kind]).toEqual([451, 'file']);
  });

  it('finds files that it doesn’t show, but none in folders that nobody enters or outside', async () => {
    const { tree } = await openDisk(['1/2/3/4/5/6/7/x.gd', '.git/config', 'sub/build/out.js']);
    const found = async (path: string) => (await tree.findFile(path))?.name;
    expect(await found('/game/1/2/3/4/5/6/7/x.gd')).toBe('x.gd');
    for (const path of [
      '/game/.git/config',
      '/game/sub/build/out.js',
      '/game/sub/../1/2',
      '/etc/passwd',
      '/game/sub',
    ]) {
      expect(await found(path)).toBeUndefined();
    }
  });

  it('keeps an entry that was made while the folder was being read', async () => {
    const { fs, tree, node, paths } = await openDisk(['a.gd']);
    const held = gate();
    const listDir = fs.listDir.bind(fs);
    fs.listDir = async (path) => {
      const entries = await listDir(path);
      await held.passed;
      return entries;
    };
    const reloading = tree.refresh();
    await tree.createEntry(node(''), 'b.gd', 'file');
    held.open();
    await reloading;
    expect(paths()).toEqual(['a.gd', 'b.gd']);
  });

  it('works in the page alone without a disk', async () => {
    const tree = treeOf(new MemoryExplorerFileSystem('~/dev/game'), '~/dev/game');
    expect(pathsOf(tree.tree)).toEqual(['Scripts/', 'Scripts/PlayerController.gd', 'Assets/', 'README.md']);
    const scripts = findExplorerNode(tree.tree, 'dir_scripts')!;
    await tree.createEntry(scripts, 'a.gd', 'file');
    await tree.createEntry(scripts, 'b.gd', 'file');
    await tree.reload();
    expect(findExplorerNode(tree.tree, 'mk_2')?.name).toBe('b.gd');
  });
});
