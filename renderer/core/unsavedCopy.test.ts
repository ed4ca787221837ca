// @vitest-environment node
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { z } from 'zod';
import { memoryUnsavedWork } from '../withoutHost/memoryUnsavedWork';
import { SessionStore } from './sessionStore';
import { dropUnsavedCopies, type UnsavedContents, UnsavedCopy } from './unsavedCopy';

const place = { projectId: 'prj_1', editor: 'sprite' };
const text = (bytes: Uint8Array | null) => bytes && new TextDecoder().decode(bytes);
const contentsOf = (...names: string[]): UnsavedContents => ({
  index: names,
  pieces: new Map(names.map((name) => [name, () => new TextEncoder().encode(`bytes of ${name}`)])),
});

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('keeps what is unsaved within a second, and writes each piece once', async () => {
  const store = memoryUnsavedWork();
  const keep = vi.spyOn(store, 'keep');
  let unsaved = contentsOf('one', 'two');
  const copy = new UnsavedCopy(store, place, () => unsaved);
  copy.changed();
  copy.changed();
  await vi.advanceTimersByTimeAsync(1000);
  unsaved = contentsOf('two', 'three');
  copy.changed();
  await vi.advanceTimersByTimeAsync(1000);
  expect(keep.mock.calls.map(([, { pieces }]) => pieces.map(({ name }) => name))).toEqual([['one', 'two'], ['three']]);

  const left = await new UnsavedCopy(store, place, () => null).read(z.unknown());
  expect(left?.index).toEqual(['two', 'three']);
  expect(text(await left!.readPiece('two'))).toBe('bytes of two');
  expect(await left!.readPiece('one')).toBeNull();
  expect(await new UnsavedCopy(store, { ...place, editor: 'code' }, () => null).read(z.unknown())).toBeNull();
});

it('goes with its project, whatever the editors are called', async () => {
  const store = memoryUnsavedWork();
  const copyOf = (projectId: string, editor: string) =>
    new UnsavedCopy(store, { projectId, editor }, () => contentsOf(editor));
  const copies = [copyOf('prj_1', 'sprite'), copyOf('prj_1', 'code:/games/a b'), copyOf('prj_2', 'sprite')];
  for (const copy of copies) copy.changed();
  await Promise.all(copies.map((copy) => copy.flush()));
  await dropUnsavedCopies(store, 'prj_1');
  expect((await Promise.all(copies.map((copy) => copy.read(z.unknown())))).map((left) => left?.index)).toEqual([
    undefined,
    undefined,
    ['sprite'],
  ]);
});

it('is found under the other id of its account, and lies there until there is a newer one', async () => {
  const store = memoryUnsavedWork();
  const copyFor = (...ids: [string, string?]) => {
    SessionStore.getState().setAccount(...ids);
    return new UnsavedCopy(store, place, () => contentsOf('one', ids[0]));
  };
  const before = copyFor('ana@example.com');
  before.changed();
  await before.flush();

  const after = copyFor('cus_ana', 'ana@example.com');
  const left = await after.read(z.unknown());
  expect(text(await left!.readPiece('one'))).toBe('bytes of one');
  const keep = vi.spyOn(store, 'keep').mockRejectedValueOnce(new Error('full'));
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  after.changed();
  await after.flush();
  expect((await before.read(z.unknown()))?.index).toEqual(['one', 'ana@example.com']);
  after.changed();
  await after.flush();
  expect(keep).toHaveBeenCalledTimes(2);
  expect(await before.read(z.unknown())).toBeNull();
  expect((await copyFor('cus_ana').read(z.unknown()))?.index).toEqual(['one', 'cus_ana']);

  expect(await copyFor('cus_ben', 'ben@example.com').read(z.unknown())).toBeNull();
  SessionStore.getState().setAccount(null);
  warn.mockRestore();
});

it('leaves nothing behind an answer, not even what was being written', async () => {
  const store = memoryUnsavedWork();
  let finishPiece: (bytes: Uint8Array) => void = () => {};
  const slow = new Promise<Uint8Array>((resolve) => {
    finishPiece = resolve;
  });
  const copy = new UnsavedCopy(store, place, () => ({ index: 1, pieces: new Map([['slow', () => slow]]) }));
  copy.changed();
  await vi.advanceTimersByTimeAsync(1000);
  const dropped = copy.drop();
  finishPiece(new Uint8Array(1));
  await dropped;
  expect(await copy.read(z.unknown())).toBeNull();
});

it('is gone when nothing is unsaved any more, and tries again after a failure', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const store = memoryUnsavedWork();
  vi.spyOn(store, 'keep').mockRejectedValueOnce(new Error('The disk is full.'));
  let unsaved: UnsavedContents | null = contentsOf('one');
  const copy = new UnsavedCopy(store, place, () => unsaved);
  copy.changed();
  await vi.advanceTimersByTimeAsync(10_000);
  expect((await copy.read(z.unknown()))?.index).toEqual(['one']);
  unsaved = null;
  copy.changed();
  await copy.flush();
  expect(await copy.read(z.unknown())).toBeNull();
});
