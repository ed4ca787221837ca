// @vitest-environment node
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { FaultyFileSystem } from '../../core/testing/faultyFileSystem';
import { createProject } from '../../projects/model/project';
import { MemoryExplorerFileSystem } from '../../withoutHost/memoryExplorerFileSystem';
import { CodeGraphBuilder } from './codeGraphBuilder';
import { CodeGraphCache } from './codeGraphCache';

const project = createProject({ name: 'Sky', storageMode: 'local', quorvelRootPath: '/p' });
const folder = { projectId: project.id, pluginType: 'code.godot', rootPath: '/game' };
const cachePath = '/p/.quorvel/plugins/code.godot/code-graph-cache.json';

let disk: FaultyFileSystem;
let files: MemoryExplorerFileSystem;
let builder: CodeGraphBuilder;
const start = () => new CodeGraphBuilder(() => files, new CodeGraphCache(disk, { getById: async () => project }));
const write = async (texts: Record<string, string>) => {
  for (const [path, text] of Object.entries(texts)) await files.writeFile(`/game/${path}`, text);
};
const cached = () => vi.waitFor(() => JSON.parse(disk.texts()[cachePath] ?? ''));
const symbolsOf = async (path: string) =>
  (await builder.build(folder)).graph.nodes.find((node) => node.path === path)?.symbols.map(({ name }) => name);

beforeEach(() => {
  disk = new FaultyFileSystem();
  files = new MemoryExplorerFileSystem('/game');
  builder = start();
});

it('tells of files, what they declare and how they hang together', async () => {
  await write({
    'actors/actor.gd': 'class_name Actor',
    'actors/hero.gd': 'extends Actor\nclass_name Hero\nconst A = preload("res://gone.gd")',
    'a.gd': 'class_name Twice\nextends Hero',
    'b.gd': 'class_name Twice',
    'c.gd': 'extends Twice',
    'hero.tscn': '[ext_resource type="Script" path="res://actors/hero.gd"]',
    'tool.py': 'import os',
    'icon.png': 'x',
    'quorvel.project.json': '{}',
    'addons/quorvel.project.json': '{}',
    '.godot/cache.gd': 'class_name Hidden',
  });
  const { graph, ...told } = await builder.build(folder);
  expect(told).toEqual({
    graphVersion: expect.any(Number),
    truncated: false,
    file_index: [
      ...['a.gd', 'actors/actor.gd', 'actors/hero.gd', 'addons/quorvel.project.json'],
      ...['b.gd', 'c.gd', 'hero.tscn', 'icon.png', 'tool.py'],
    ],
  });
  expect(graph).toMatchObject({
    meta: { languages: ['gdscript', 'godot-scene', 'json', 'python'], analyzed_file_count: 7 },
    node_count: 9,
    links: [
      { from: 'a.gd', to: 'actors/hero.gd', type: 'extends' },
      { from: 'actors/hero.gd', to: 'actors/actor.gd', type: 'extends' },
      { from: 'hero.tscn', to: 'actors/hero.gd', type: 'attaches_script' },
    ],
    external_dependencies: [{ name: 'os', kind: 'module' }],
  });
  expect(graph.nodes[1]).toEqual({
    id: 'actors/actor.gd',
    path: 'actors/actor.gd',
    kind: 'file',
    language: 'gdscript',
    symbols: [{ name: 'Actor', kind: 'class', line: 1 }],
  });
  expect(
    await new CodeGraphBuilder(
      () => new MemoryExplorerFileSystem('/'),
      new CodeGraphCache(disk, { getById: async () => null }),
    ).build(folder),
  ).toMatchObject({ graphVersion: 0, truncated: false, file_index: [] });
});

describe('the limits', () => {
  const gdFiles = (count: number, inFolder = 400) =>
    Object.fromEntries(
      Array.from({ length: count }, (_, index) => [`d${Math.floor(index / inFolder)}/${index}.txt`, '']),
    );

  it.each([
    ['2,000 files', gdFiles(2000), 2000, false],
    ['2,001 files', gdFiles(2001), 2000, true],
    ['400 entries in a folder', gdFiles(401, 401), 400, true],
    ['6 levels', { '1/2/3/4/5/a.txt': '', '1/2/3/4/5/6/b.txt': '' }, 1, true],
  ])('reads at most %s', async (_, texts, count, truncated) => {
    await write(texts);
    // The folder in memory only knows the parents of its files.
    for (const path of ['1', '1/2', '1/2/3', '1/2/3/4'])
      if ('1/2/3/4/5/a.txt' in texts) await files.mkdir(`/game/${path}`);
    expect(await builder.build(folder)).toMatchObject({ truncated, graph: { node_count: count } });
  });

  it('leave out what tells least of the code, then the deepest files, and never one that is open', async () => {
    const pictures = Array.from({ length: 1100 }, (_, index) => `art/${index % 3}/${index}.png`);
    const scripts = Array.from({ length: 300 }, (_, index) => `src/${index}.cs`);
    const paths = [...pictures, ...scripts, 'src/zone/deep.cs', 'art/0/notes.txt', 'art/0/1/2/last.png'];
    await write(Object.fromEntries(paths.flatMap((path) => [`${path}.meta`, path]).map((path) => [path, ''])));
    for (const path of ['art', 'art/0/1']) await files.mkdir(`/game/${path}`);
    const { truncated, file_index } = await builder.build({ ...folder, openPaths: ['art/0/1/2/last.png.meta'] });
    expect(truncated).toBe(true);
    expect(file_index.filter((path) => !path.endsWith('.meta')).sort()).toEqual(paths.sort());
    expect(file_index).toContain('art/0/1/2/last.png.meta');
  });

  it('analyses what was left over, and never what is too large', async () => {
    const large = (name: string, size: number) => `class_name ${name}\n`.padEnd(size, '#');
    const names = Array.from({ length: 65 }, (_, index) => `C${100 + index}`);
    await write({
      ...Object.fromEntries(names.map((name) => [`${name}.gd`, large(name, 131_072)])),
      'over.gd': large('Over', 131_073),
    });
    const first = await builder.build(folder);
    expect([first.truncated, first.graph.meta.analyzed_file_count]).toEqual([true, 64]);
    expect(await symbolsOf('C164.gd')).toEqual(['C164']);
    expect(await symbolsOf('over.gd')).toEqual([]);
    expect((await builder.build(folder)).truncated).toBe(true);
  });
});

describe('what is known of files', () => {
  it('is kept in the project, and taken over while they are as they were', async () => {
    await write({ 'a.gd': 'class_name A', 'b.json': '{}' });
    await builder.build(folder);
    const record = await cached();
    expect(record).toMatchObject({ schemaVersion: 1, rootPath: '/game' });

    // The cache is valid while the file has the same contents.
    record.entries['a.gd'].analysis.symbols[0].name = 'Remembered';
    await disk.writeTextFile(cachePath, JSON.stringify(record, null, 2));
    builder = start();
    expect(await symbolsOf('a.gd')).toEqual(['Remembered']);
    await write({ 'a.gd': 'class_name A' });
    expect(await symbolsOf('a.gd')).toEqual(['Remembered']);
    await write({ 'a.gd': 'class_name B' });
    expect(await symbolsOf('a.gd')).toEqual(['B']);

    await builder.invalidate(folder);
    expect(disk.texts()).toEqual({});
  });

  it('is forgotten for single files, for another folder, and when it is damaged', async () => {
    const remember = async (rootPath = '/game') => {
      await disk.delete('/p');
      builder = start();
      await write({ 'a.gd': 'class_name A' });
      await builder.build(folder);
      const text = JSON.stringify({ ...(await cached()), rootPath }).replace('"A"', '"Remembered"');
      await disk.writeTextFile(cachePath, text);
      builder = start();
      return text;
    };
    await remember();
    await builder.build(folder);
    await builder.invalidate(folder, ['b.gd', 'a.gd']);
    expect(await symbolsOf('a.gd')).toEqual(['A']);
    await remember('/other');
    expect(await symbolsOf('a.gd')).toEqual(['A']);
    await disk.writeTextFile(cachePath, (await remember()).replace('"size":12', '"size":-1'));
    expect(await symbolsOf('a.gd')).toEqual(['A']);
  });
});

describe('the version', () => {
  const versionOf = async (texts: Record<string, string>) => {
    await write(texts);
    return (await builder.build(folder)).graphVersion;
  };

  it('is another one after every change', async () => {
    const versions = [
      await versionOf({ 'a.gd': 'one', 'b.json': '{}' }),
      await versionOf({ 'a.gd': 'two' }),
      await versionOf({ 'b.json': '{}' }),
      await versionOf({ 'c.gd': '' }),
    ];
    expect(new Set(versions).size).toBe(4);
    expect(await versionOf({})).toBe(versions[3]);
  });

  it('tells which of a patch’s own files have changed since, on the disk and in unsaved texts', async () => {
    await write({ 'a.gd': 'one', 'b.gd': 'two', 'log.txt': '1', 'data.json': '{}', 'project.godot': 'config' });
    const overlays = [
      { path: './a.gd', content: 'ONE' },
      { path: 'new.json', content: '{}' },
    ];
    const { graphVersion, file_index } = await builder.build({ ...folder, overlays });
    expect(file_index).toContain('new.json');
    const paths = ['a.gd', 'b.gd', 'new.json', 'data.json', 'project.godot', 'later.gd'];
    const findChanged = (unsaved: Record<string, string> = {}) =>
      builder.findChanged({
        ...folder,
        graphVersion,
        paths,
        overlays: Object.entries(unsaved).map(([path, content]) => ({ path, content })),
      });
    const unsaved = { 'a.gd': 'ONE', 'new.json': '{}' };
    // Files of others, and of engines, don't matter.
    await write({ 'log.txt': '2', 'c.gd': '', 'later.gd': '', 'project.godot': 'newer' });
    expect(await findChanged(unsaved)).toEqual([]);
    expect(await findChanged({ ...unsaved, 'b.gd': 'typed' })).toEqual(['b.gd']);
    expect(await findChanged()).toEqual(['a.gd', 'new.json']);
    await write(unsaved);
    expect(await findChanged()).toEqual([]);
    await write({ 'b.gd': 'three', 'data.json': '{ }' });
    expect(await findChanged()).toEqual(['b.gd', 'data.json']);
    expect(await builder.findChanged({ ...folder, rootPath: '/other', graphVersion, paths: ['new.gd'] })).toEqual([
      'new.gd',
    ]);
    // After a restart the patch itself has to fit.
    builder = start();
    expect(await findChanged()).toEqual([]);
    // Nothing unsaved was remembered on the disk.
    expect(disk.texts()).toEqual({});
  });

  it('is found out once for all who ask at the same time for the same', async () => {
    await write({ 'a.gd': 'one' });
    const walk = vi.spyOn(files, 'listDir');
    const ask = (content?: string) =>
      builder.build({ ...folder, overlays: content === undefined ? [] : [{ path: 'a.gd', content }] });
    const [first, second, typed, more] = await Promise.all([ask(), ask(), ask('typed'), ask('typed more')]);
    expect(second).toBe(first);
    expect(new Set([first, typed, more].map((graph) => graph?.graphVersion)).size).toBe(3);
    expect(walk).toHaveBeenCalledTimes(3);
  });
});
