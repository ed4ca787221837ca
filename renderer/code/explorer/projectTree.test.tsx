import { act, renderHook, waitFor } from '@testing-library/react';
import type { ReactNode } from 'react';
import { describe, expect, it } from 'vitest';
import type { AppServices } from '../../core/services';
import { ServicesProvider } from '../../core/services';
import { installFakeBridge } from '../../core/testing/fakeBridge';
import { gate } from '../../core/testing/gate';
import { engineProfileOf } from '../model/engineProfile';
import type { ExplorerNode } from '../model/explorerNode';
import { MemoryExplorerFileSystem } from '../services/memoryExplorerFileSystem';
import { describeExplorerError } from './describeExplorerError';
import { explorerSubtreeIds, findExplorerNode, parseTreeDragIds, validateExplorerMove } from './explorerTree';
import { loadProjectTree } from './loadProjectTree';
import { useProjectTree } from './useProjectTree';

const godot = engineProfileOf('code.godot');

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

function openTree(disks: Record<string, MemoryExplorerFileSystem>, root = '/game') {
  const services = { fileSystemForRoot: (path: string) => disks[path] ?? new MemoryExplorerFileSystem(path) };
  const wrapper = ({ children }: { children: ReactNode }) => (
    <ServicesProvider services={services as unknown as AppServices}>{children}</ServicesProvider>
  );
  return renderHook(({ path }) => useProjectTree(path, godot), { wrapper, initialProps: { path: root } });
}

async function openDisk(files: readonly string[]) {
  installFakeBridge();
  const fs = await diskWith(files);
  const { result, rerender } = openTree({ '/game': fs });
  await waitFor(() => expect(result.current.ready).toBe(true));
  const node = (path: string) => findExplorerNode(result.current.tree, path === '' ? '/game' : `/game/${path}`)!;
  return { fs, result, rerender, node, paths: () => pathsOf(result.current.tree) };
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
    const tree = await loadProjectTree(await diskWith([...files, 'b.gd', '1/2/3/4/5/6/7/x', ...many]), '/game', 'game');
    const paths = pathsOf(tree);
    expect(paths.filter((path) => !path.startsWith('many/'))).toEqual([
      ...['1/', '1/2/', '1/2/3/', '1/2/3/4/', '1/2/3/4/5/', '1/2/3/4/5/6/'],
      ...['Node_modules/', 'Node_modules/x', 'sub/', 'sub/quorvel.project.json', 'b.gd'],
    ]);
    expect(paths.filter((path) => /^many\/./.test(path))).toHaveLength(400);
  });

  it('shows a folder that nobody may read empty, and fails for the code folder itself', async () => {
    const fs = await diskWith(['closed/x', 'a.gd']);
    const listDir = fs.listDir.bind(fs);
    fs.listDir = async (path) => {
      if (path.endsWith('closed')) throw new Error('EACCES');
      return listDir(path);
    };
    expect(pathsOf(await loadProjectTree(fs, '/game', 'game'))).toEqual(['closed/', 'a.gd']);
    await expect(loadProjectTree(fs, '/game/closed', 'closed')).rejects.toThrow('EACCES');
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
  const said = ['EEXIST: x', 'INVALID_NAME', 'A folder cannot be moved into itself', 'EPERM', 'ENOENT', 'Disk full'];
  expect(said.map((message) => describeExplorerError(new Error(message), t))).toEqual([
    ...['code.explorerNameConflict', 'code.explorerInvalidName', 'code.explorerInvalidDestination'],
    ...['code.explorerPermission', 'code.explorerMissing', 'code.explorerFailed Disk full'],
  ]);
  expect(['["a"]', '{', '{}', '["a",1]'].map(parseTreeDragIds)).toEqual([['a'], [], [], []]);
});

describe('useProjectTree', () => {
  it('creates, renames, moves and deletes on the disk and in the tree', async () => {
    const { fs, result, node, paths } = await openDisk(['scripts/a.gd', 'scripts/deep/b.gd', 'README.md']);
    const run = <T,>(action: () => Promise<T>) => act(action);

    await expect(result.current.createEntry(node(''), 'readme.md', 'file')).rejects.toThrow('NAME_CONFLICT');
    await expect(result.current.createEntry(node(''), 'con.txt', 'file')).rejects.toThrow('INVALID_NAME');
    await run(() => result.current.createEntry(node(''), '새 폴더', 'folder'));
    await run(() => result.current.renameEntry(node('scripts'), 'code'));
    expect(explorerSubtreeIds(node('code'))).toContain('/game/code/deep/b.gd');
    expect(await fs.readFile('/game/code/deep/b.gd')).toBe('scripts/deep/b.gd');

    fs.renameEntry = async (from) => {
      if (from.endsWith('a.gd')) throw new Error('EPERM');
    };
    const moved = await run(() =>
      result.current.moveEntries(['/game/code/a.gd', '/game/code/deep', '/game/code/deep/b.gd'], '/game/새 폴더'),
    );
    expect(moved.moved.map(({ before, after }) => [before.id, after.id])).toEqual([
      ['/game/code/deep', '/game/새 폴더/deep'],
    ]);
    expect(moved.failures).toEqual(['a.gd: EPERM']);

    await run(() => result.current.deleteEntry(node('README.md')));
    expect(paths().sort()).toEqual(['code/', 'code/a.gd', '새 폴더/', '새 폴더/deep/', '새 폴더/deep/b.gd']);
    await expect(result.current.deleteEntry(node(''))).rejects.toThrow('Cannot delete the workspace root');
  });

  it('forgets a failed read when the same file can be read, not when another can', async () => {
    const { fs, result, node } = await openDisk(['a.gd', 'b.gd']);
    const readBytes = fs.readBytes.bind(fs);
    fs.readBytes = async () => {
      throw new Error('EBUSY');
    };
    await act(() => result.current.loadFileContent(node('a.gd')).catch(() => {}));
    fs.readBytes = readBytes;
    await act(() => result.current.loadFileContent(node('b.gd')));
    expect(result.current.error).toBe('EBUSY');
    expect(await act(() => result.current.loadFileContent(node('a.gd')))).toEqual({ text: 'a.gd' });
    expect(result.current.error).toBeNull();
  });

  it('shows the newest folder when an earlier one takes longer', async () => {
    installFakeBridge();
    const [slow, fast] = [await diskWith(['old.gd'], '/old'), await diskWith(['new.gd'], '/new')];
    const held = gate();
    const listDir = slow.listDir.bind(slow);
    slow.listDir = async (path) => {
      await held.passed;
      return listDir(path);
    };
    const { result, rerender } = openTree({ '/old': slow, '/new': fast }, '/old');
    rerender({ path: '/new' });
    await waitFor(() => expect(result.current.tree.id).toBe('/new'));
    await act(async () => held.open());
    await act(() => result.current.reload({ silent: true }));
    expect(pathsOf(result.current.tree)).toEqual(['new.gd']);
  });

  it('keeps an entry that was made while the folder was being read', async () => {
    const { fs, result, node, paths } = await openDisk(['a.gd']);
    const held = gate();
    const listDir = fs.listDir.bind(fs);
    fs.listDir = async (path) => {
      const entries = await listDir(path);
      await held.passed;
      return entries;
    };
    const reloading = result.current.refresh();
    await act(() => result.current.createEntry(node(''), 'b.gd', 'file'));
    held.open();
    await act(() => reloading);
    expect(paths()).toEqual(['a.gd', 'b.gd']);
  });

  it('works in the page alone without a disk', async () => {
    const { result } = openTree({}, '~/dev/game');
    expect(pathsOf(result.current.tree)).toEqual(['Scripts/', 'Scripts/PlayerController.gd', 'Assets/', 'README.md']);
    const scripts = findExplorerNode(result.current.tree, 'dir_scripts')!;
    await act(async () => {
      await result.current.createEntry(scripts, 'a.gd', 'file');
      await result.current.createEntry(scripts, 'b.gd', 'file');
      await result.current.reload();
    });
    expect(findExplorerNode(result.current.tree, 'mk_2')?.name).toBe('b.gd');
  });
});
