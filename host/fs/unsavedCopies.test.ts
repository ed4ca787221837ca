import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { TestPage } from '../api/testing/testPage';
import { UnsavedCopies } from './unsavedCopies';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quorvel-unsaved-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

const piece = (name: string) => ({ name, bytes: new TextEncoder().encode(name) });

it('keeps the latest copy of each place of work, with no more than its own pieces', async () => {
  const page = new TestPage();
  const { ops } = new UnsavedCopies(() => folder);
  await ops.keepUnsavedWork(
    { work: '../a', index: '1', pieces: [piece('one'), piece('../two')], uses: ['one', '../two'] },
    page,
  );
  await ops.keepUnsavedWork({ work: '../a', index: '2', pieces: [piece('three')], uses: ['../two', 'three'] }, page);
  const later = new UnsavedCopies(() => folder).ops;
  expect(await later.readUnsavedWork({ work: '../a' }, page)).toEqual({ index: '2' });
  expect(await later.readUnsavedWork({ work: 'b' }, page)).toEqual({ index: null });
  const { bytes } = await later.readUnsavedPiece({ work: '../a', name: '../two' }, page);
  expect(new TextDecoder().decode(bytes)).toBe('../two');
  await expect(later.readUnsavedPiece({ work: '../a', name: 'one' }, page)).rejects.toThrow('ENOENT');
  expect(readdirSync(join(folder, readdirSync(folder)[0]!))).toHaveLength(3);
  await later.dropUnsavedWork({ work: '../a' }, page);
  expect(readdirSync(folder)).toEqual([]);
});

it('leaves nothing of a copy that could not be finished: a full disk would stay full', async () => {
  const page = new TestPage();
  const { ops } = new UnsavedCopies(() => folder);
  const files = () => readdirSync(folder, { recursive: true }).length;
  await ops.keepUnsavedWork({ work: 'a', index: '1', pieces: [piece('one')], uses: ['one'] }, page);
  const before = files();
  await ops.keepUnsavedWork({ work: 'a', pieces: [piece('two')] }, page);
  const broken = { name: 'four', bytes: 'no bytes' as unknown as Uint8Array };
  await expect(ops.keepUnsavedWork({ work: 'a', pieces: [piece('three'), broken] }, page)).rejects.toThrow();
  expect(files()).toBe(before);
  expect(await ops.readUnsavedWork({ work: 'a' }, page)).toEqual({ index: '1' });
});

it('drops what lies within a place together with it', async () => {
  const page = new TestPage();
  const { ops } = new UnsavedCopies(() => folder);
  for (const work of ['sky/code', 'sky/sprite', 'skylark/code']) {
    await ops.keepUnsavedWork({ work, index: work, pieces: [], uses: [] }, page);
  }
  await ops.dropUnsavedWork({ work: 'sky' }, page);
  expect(readdirSync(folder)).toHaveLength(1);
  expect(await ops.readUnsavedWork({ work: 'skylark/code' }, page)).toEqual({ index: 'skylark/code' });
});

it('keeps what was set aside from the next copy, and until its project goes', async () => {
  const page = new TestPage();
  const { ops } = new UnsavedCopies(() => folder);
  await ops.setUnsavedWorkAside({ work: 'sky/sprite' }, page);
  for (const index of ['1', '2']) {
    await ops.keepUnsavedWork({ work: 'sky/sprite', index, pieces: [piece('one')], uses: ['one'] }, page);
    if (index === '1') await ops.setUnsavedWorkAside({ work: 'sky/sprite' }, page);
  }
  await ops.dropUnsavedWork({ work: 'sky/sprite' }, page);
  expect(await ops.readUnsavedWork({ work: 'sky/sprite' }, page)).toEqual({ index: null });
  const [aside = ''] = readdirSync(folder);
  expect(readFileSync(join(folder, aside, 'index.json'), 'utf8')).toBe('1');
  await ops.dropUnsavedWork({ work: 'sky' }, page);
  expect(readdirSync(folder)).toEqual([]);
});

it('gives up what the page had open when people let it go, and nothing of other places or pages', async () => {
  const page = new TestPage();
  const copies = new UnsavedCopies(() => folder);
  const keep = (work: string, folder?: string) =>
    copies.ops.keepUnsavedWork({ work, index: work, pieces: [], uses: [], folder }, page);
  await keep('left by a crash');
  page.reload();
  // Only read: the page was left before an editor had opened it again.
  await copies.ops.readUnsavedWork({ work: 'left by a crash' }, page);
  await keep('open', folder);
  await keep('on a disk that is away', join(folder, 'away'));
  await keep('half done');
  const stays = { work: 'half done', index: 'half done', pieces: [], outlivesPage: true };
  await copies.ops.keepUnsavedWork(stays, page);
  page.confirmUnload();
  // A late write of the page.
  await keep('open');
  await copies.finish();
  expect(await copies.ops.readUnsavedWork({ work: 'open' }, page)).toEqual({ index: null });
  for (const work of ['half done', 'on a disk that is away', 'left by a crash']) {
    expect(await copies.ops.readUnsavedWork({ work }, page)).toEqual({ index: work });
  }
  page.reload();
  page.destroy();
  expect(await copies.ops.readUnsavedWork({ work: 'left by a crash' }, page)).toEqual({ index: 'left by a crash' });
});
