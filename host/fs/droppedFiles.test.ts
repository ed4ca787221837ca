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
import { afterEach, beforeEach, expect, it } from 'vitest';
import { importDroppedFiles } from './droppedFiles';

let base: string;
let project: string;
let desk: string;
const allowAll = (path: string) => realpathSync(path);
const drop = (...sources: string[]) => importDroppedFiles(sources, join(project, 'art'), project, allowAll);

beforeEach(() => {
  base = realpathSync(mkdtempSync(join(tmpdir(), 'quorvel-drop-')));
  project = join(base, 'project');
  desk = join(base, 'desk');
  for (const folder of [join(project, 'art'), join(desk, 'assets/deep')]) mkdirSync(folder, { recursive: true });
  for (const name of ['photo.png', 'archive.tar.gz', '.env', 'assets/a.txt', 'assets/deep/b.txt']) {
    writeFileSync(join(desk, name), name);
  }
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

it('leaves links and special files out of a dropped folder and names them', async () => {
  symlinkSync('/etc', join(desk, 'assets/deep/link'));
  execFileSync('mkfifo', [join(desk, 'assets/pipe')]);
  const [result] = await drop(join(desk, 'assets'));
  expect(result?.error).toBeUndefined();
  expect(result?.skipped.sort()).toEqual(['deep/link', 'pipe']);
  expect(readdirSync(join(project, 'art/assets')).sort()).toEqual(['a.txt', 'deep']);
  expect(readdirSync(join(project, 'art/assets/deep'))).toEqual(['b.txt']);
});

it('reports each item that can’t be copied and goes on with the next', async () => {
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

it('takes a half-copied folder away again', async () => {
  const copied = join(project, 'art/assets');
  let failed = false;
  const failOnceHalfway = (path: string) => {
    if (failed || !existsSync(copied) || readdirSync(copied).length === 0) return path;
    failed = true;
    throw new Error('Path is outside the allowed scope: x');
  };
  const [result] = await importDroppedFiles([join(desk, 'assets')], join(project, 'art'), project, failOnceHalfway);
  expect(result).toEqual({ name: 'assets', skipped: [], error: 'Path is outside the allowed scope: x' });
  expect(existsSync(copied)).toBe(false);
});

it('refuses a request whose destination lies outside its project, or is no folder', async () => {
  const photo = join(desk, 'photo.png');
  for (const directory of [desk, photo]) {
    await expect(importDroppedFiles([photo], directory, project, allowAll)).rejects.toThrow('Invalid drop destination');
  }
  writeFileSync(join(project, 'file'), '');
  await expect(importDroppedFiles([photo], join(project, 'file'), project, allowAll)).rejects.toThrow(
    'Invalid drop destination',
  );
  await expect(importDroppedFiles('photo.png', project, project, allowAll)).rejects.toThrow('Invalid drop sources');
});
