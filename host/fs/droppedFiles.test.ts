import { execFileSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { lacks } from '../testing/lacks';
import { DroppedFilesImporter } from './droppedFiles';
import { PathScope } from './pathScope';

let base: string;
let project: string;
let desk: string;
let importer: DroppedFilesImporter;
const drop = (...sources: string[]) => importer.run(sources, join(project, 'art'), project);

beforeEach(() => {
  base = realpathSync(mkdtempSync(join(tmpdir(), 'quorvel-drop-')));
  project = join(base, 'project');
  desk = join(base, 'desk');
  for (const folder of [join(project, 'art'), join(desk, 'assets/deep')]) mkdirSync(folder, { recursive: true });
  for (const name of ['photo.png', 'archive.tar.gz', '.env', 'assets/a.txt', 'assets/deep/b.txt']) {
    writeFileSync(join(desk, name), name);
  }
  importer = new DroppedFilesImporter(new PathScope(project, []));
});
afterEach(() => rmSync(base, { recursive: true }));

it('gives copies free names', async () => {
  const names = ['photo.png', 'archive.tar.gz', '.env', 'assets'];
  await drop(...names.map((name) => join(desk, name)));
  const results = await drop(...names.map((name) => join(desk, name)));
  expect(results.map(({ path }) => path)).toEqual(
    ['photo (1).png', 'archive.tar (1).gz', '.env (1)', 'assets (1)'].map((name) => join(project, 'art', name)),
  );
  expect(readFileSync(join(project, 'art/photo (1).png'), 'utf8')).toBe('photo.png');
  expect(readFileSync(join(project, 'art/assets (1)/deep/b.txt'), 'utf8')).toBe('assets/deep/b.txt');
});

it.skipIf(lacks.unixPrograms || lacks.links)(
  'leaves links and special files out of a dropped folder and names them',
  async () => {
    symlinkSync('/etc', join(desk, 'assets/deep/link'));
    execFileSync('mkfifo', [join(desk, 'assets/pipe')]);
    const [result] = await drop(join(desk, 'assets'));
    expect(result?.error).toBeUndefined();
    expect(result?.skipped.sort()).toEqual(['deep/link', 'pipe']);
    expect(readdirSync(join(project, 'art/assets')).sort()).toEqual(['a.txt', 'deep']);
    expect(readdirSync(join(project, 'art/assets/deep'))).toEqual(['b.txt']);
  },
);

it.skipIf(lacks.links)('reports each item that can’t be copied and goes on with the next', async () => {
  symlinkSync(join(desk, 'photo.png'), join(desk, 'link.png'));
  const results = await drop(
    '',
    'photo.png',
    join(desk, 'link.png'),
    join(desk, 'none'),
    project,
    join(desk, 'photo.png'),
  );
  expect(results.map(({ name, error }) => [name, error])).toEqual([
    ['', 'INVALID_SOURCE'],
    ['photo.png', 'INVALID_SOURCE'],
    ['link.png', 'LINK_SKIPPED'],
    ['none', 'ENOENT'],
    ['project', 'DESTINATION_INSIDE_SOURCE'],
    ['photo.png', undefined],
  ]);
  expect(readdirSync(join(project, 'art'))).toEqual(['photo.png']);
});

it('shows a folder when it is whole, and takes away what could not be finished', async () => {
  class BreakingScope extends PathScope {
    override async reach<Result>(physical: string, use: (entry: string) => Promise<Result>): Promise<Result> {
      if (physical.endsWith('b.txt')) {
        expect(existsSync(join(project, 'art/assets'))).toBe(false);
        throw new Error('the disk broke');
      }
      return super.reach(physical, use);
    }
  }
  importer = new DroppedFilesImporter(new BreakingScope(project, []));
  const [result] = await drop(join(desk, 'assets'));
  expect(result).toEqual({ name: 'assets', skipped: [], error: 'the disk broke' });
  expect(readdirSync(join(project, 'art'))).toEqual([]);
});

it('leaves no part of a folder behind when the application closes meanwhile', async () => {
  for (let n = 0; n < 3_000; n++) writeFileSync(join(desk, 'assets', `${n}.txt`), '');
  const dropped = drop(join(desk, 'assets'));
  await vi.waitFor(() => expect(readdirSync(join(project, 'art'))).not.toEqual([]));
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const finished = importer.finish();
  vi.runAllTimers();
  vi.useRealTimers();
  await finished;
  expect(await dropped).toMatchObject([{ error: expect.anything() }]);
  expect(readdirSync(join(project, 'art'))).toEqual([]);
});

it('refuses a request whose destination lies outside its project, or is no folder', async () => {
  const photo = join(desk, 'photo.png');
  for (const directory of [desk, photo]) {
    await expect(importer.run([photo], directory, project)).rejects.toThrow(/outside the allowed scope/);
  }
  writeFileSync(join(project, 'file'), '');
  for (const [directory, root] of [
    [join(project, 'file'), project],
    [project, join(project, 'art')],
  ] as const) {
    await expect(importer.run([photo], directory, root)).rejects.toThrow('Invalid drop destination');
  }
  await expect(importer.run('photo.png', project, project)).rejects.toThrow('Invalid drop sources');
});
