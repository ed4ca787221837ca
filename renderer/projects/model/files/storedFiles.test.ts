// @vitest-environment node
import { describe, expect, it, vi } from 'vitest';
import { z } from 'zod';
import { FaultyFileSystem } from '../../../core/testing/faultyFileSystem';
import { gate } from '../../../core/testing/gate';
import { AtomicJsonStore } from './atomicJsonStore';
import { StoredDocument } from './storedDocument';
import { StoredList } from './storedList';
import { TaskChains } from './taskChains';

const schema = z.object({ n: z.number() });
const textOf = (n: number) => JSON.stringify({ n }, null, 2);

it('runs the tasks of one key in turn, past a failure, and those of others beside them', async () => {
  const chains = new TaskChains();
  const { passed, open } = gate();
  const order: string[] = [];
  const first = chains.run('a', async () => {
    await passed;
    order.push('first');
    throw new Error('lost');
  });
  const second = chains.run('a', async () => order.push('second'));
  await chains.run('b', async () => order.push('other'));
  open();
  await expect(first).rejects.toThrow('lost');
  await second;
  expect(order).toEqual(['other', 'first', 'second']);
});

describe('AtomicJsonStore', () => {
  const load = (disk: FaultyFileSystem, options = { throwOnError: true }) =>
    new AtomicJsonStore(disk).load('/r', schema, options);

  it('keeps the previous version of each record', async () => {
    const disk = new FaultyFileSystem();
    const store = new AtomicJsonStore(disk);
    expect(await store.load('/r', schema)).toBeNull();
    const saves = [store.save('/r', { n: 1 }), store.save('/r', { n: 2 })];
    expect(await store.load('/r', schema)).toEqual({ n: 2 });
    await Promise.all(saves);
    expect(disk.texts()).toEqual({ '/r': textOf(2), '/r.bak': textOf(1) });
  });

  it('loses nothing, wherever a save is cut off', async () => {
    for (let changes = 0, finished = false; !finished; changes += 1) {
      const disk = new FaultyFileSystem();
      await new AtomicJsonStore(disk).save('/r', { n: 1 });
      await new AtomicJsonStore(disk).save('/r', { n: 2 });
      disk.stopAfter(changes, { torn: true });
      await new AtomicJsonStore(disk).save('/r', { n: 3 }).catch(() => {});
      finished = !disk.hasStopped;
      disk.restart();
      expect(await load(disk)).toEqual({ n: finished ? 3 : 2 });
    }
  });

  it('puts the record back when it can not be replaced', async () => {
    const disk = new FaultyFileSystem();
    const store = new AtomicJsonStore(disk);
    await store.save('/r', { n: 1 });
    for (const changes of [0, 1, 2]) {
      disk.failAfter(changes);
      await expect(store.save('/r', { n: 2 })).rejects.toThrow('The disk failed');
      expect(disk.texts()).toEqual({ '/r': textOf(1) });
    }
  });

  it('reads the backup of a damaged or missing record, and keeps it at the next save', async () => {
    for (const damaged of ['{"n":', '{"n":"1"}', null]) {
      const disk = new FaultyFileSystem();
      if (damaged !== null) await disk.writeTextFile('/r', damaged);
      await disk.writeTextFile('/r.bak', textOf(1));
      const store = new AtomicJsonStore(disk);
      vi.useFakeTimers();
      const loading = store.load('/r', schema, { throwOnError: true });
      await vi.runAllTimersAsync();
      vi.useRealTimers();
      expect(await loading).toEqual({ n: 1 });
      await store.save('/r', { n: 2 });
      expect(disk.texts()).toEqual({ '/r': textOf(2), '/r.bak': textOf(1) });
      await store.save('/r', { n: 3 });
      expect(disk.texts()).toEqual({ '/r': textOf(3), '/r.bak': textOf(2) });
    }
  });

  it('waits for a record that another program has taken away: the backup lacks what was written last', async () => {
    const disk = new FaultyFileSystem();
    await disk.writeTextFile('/away', textOf(2));
    await disk.writeTextFile('/r.bak', textOf(1));
    const look = vi.spyOn(disk, 'listDir');
    const loading = load(disk);
    await vi.waitFor(() => expect(look).toHaveBeenCalled());
    await disk.rename('/away', '/r');
    expect(await loading).toEqual({ n: 2 });
  });

  it('tells damaged records from missing ones only where it is asked to', async () => {
    const disk = new FaultyFileSystem();
    await disk.writeTextFile('/r', '{');
    await disk.writeTextFile('/r.bak', '{}');
    expect(await load(disk, { throwOnError: false })).toBeNull();
    await expect(load(disk)).rejects.toMatchObject({
      message: 'Unable to read saved records',
      errors: [expect.any(SyntaxError), expect.any(z.ZodError)],
    });
  });

  it('neither passes over a file that it can not reach, nor writes over it', async () => {
    for (const unreached of [1, 2]) {
      const disk = new FaultyFileSystem();
      const store = new AtomicJsonStore(disk);
      // With a damaged file, the backup is what nobody may lose.
      await disk.writeTextFile('/r', unreached === 1 ? textOf(2) : '{');
      await disk.writeTextFile('/r.bak', textOf(1));
      const before = disk.texts();
      const refusal = Object.assign(new Error('Another program is using it'), { code: 'EBUSY' });
      const read = vi.spyOn(disk, 'readTextFile').mockRejectedValueOnce(refusal);
      if (unreached === 2) read.mockReset().mockResolvedValueOnce('{').mockRejectedValueOnce(refusal);
      const failure = { message: 'Unable to read saved records', code: 'EBUSY', cause: refusal };
      await expect(store.load('/r', schema)).rejects.toMatchObject(failure);
      await expect(store.save('/r', { n: 3 })).rejects.toMatchObject(failure);
      expect(disk.texts()).toEqual(before);
      read.mockRestore();
      expect(await store.load('/r', schema)).toEqual({ n: unreached === 1 ? 2 : 1 });
      await store.save('/r', { n: 3 });
      expect(disk.texts()).toEqual({ '/r': textOf(3), '/r.bak': textOf(unreached === 1 ? 2 : 1) });
    }
  });
});

describe('StoredDocument', () => {
  const open = (disk: FaultyFileSystem) => new StoredDocument(disk, '/d.json', schema);

  it('has its earlier or its new contents, wherever a write is cut off', async () => {
    for (let changes = 0, finished = false; !finished; changes += 1) {
      const disk = new FaultyFileSystem();
      await open(disk).write({ n: 1 });
      disk.stopAfter(changes, { torn: true });
      await open(disk)
        .write({ n: 2 })
        .catch(() => {});
      finished = !disk.hasStopped;
      disk.restart();
      expect(await open(disk).read()).toEqual({ state: 'ready', value: { n: finished ? 2 : 1 } });
    }
  });

  it('moves aside what it can not understand before it writes', async () => {
    const disk = new FaultyFileSystem();
    const document = open(disk);
    expect(await document.read()).toEqual({ state: 'missing' });
    await disk.writeTextFile('/d.json', 'precious');
    expect(await document.read()).toEqual({ state: 'unreadable', error: expect.any(SyntaxError) });
    expect(disk.texts()).toEqual({ '/d.json': 'precious' });
    await document.write({ n: 1 });
    await document.write({ n: 2 });
    expect(disk.texts()).toEqual({
      '/d.json': textOf(2),
      [Object.keys(disk.texts()).find((path) => path.startsWith('/d.json.unreadable-')) ?? '']: 'precious',
    });
  });

  it('never takes a file that can not be reached for an empty one', async () => {
    const disk = new FaultyFileSystem();
    await open(disk).write({ n: 1 });
    vi.spyOn(disk, 'readTextFile').mockRejectedValueOnce(new Error('EBUSY'));
    await expect(open(disk).read()).rejects.toThrow('EBUSY');
  });
});

describe('a merge that git leaves to people', () => {
  const merge = (ours: string, theirs: string) =>
    `<<<<<<< HEAD\n${ours}\n=======\n${theirs}\n>>>>>>> 7285fbf (merge)\n`;

  // Git for Windows checks files out with CRLF.
  it.each(['\n', '\r\n'])('costs a list nothing that either side has added, with lines that end in %j', async (end) => {
    const disk = new FaultyFileSystem();
    const list = new StoredList(disk, '/l', 'entries', z.object({ id: z.string(), cost: z.number(), by: z.string() }));
    const added = [merge('      "id": "b",', '      "id": "a",'), merge('      "by": "ben"', '      "by": "ana"')];
    const entries = `    {\n${added.join('      "cost": 10,\n')}    },\n    { "id": "first", "cost": 10, "by": "ana" }`;
    const text = `{\n  "schemaVersion": 1,\n  "entries": [\n${entries}\n  ]\n}`;
    await disk.writeTextFile('/l', text.replaceAll('\n', end));
    const both = [
      { id: 'a', cost: 10, by: 'ana' },
      { id: 'b', cost: 10, by: 'ben' },
      { id: 'first', cost: 10, by: 'ana' },
    ];
    expect(await list.read()).toEqual(both);
    await list.write(both);
    expect(disk.texts()).toEqual({ '/l': JSON.stringify({ schemaVersion: 1, entries: both }, null, 2) });
  });

  it('leaves a record as one of them has it', async () => {
    const disk = new FaultyFileSystem();
    await disk.writeTextFile('/d', `{\n${merge('  "n": 1\n||||||| base\n  "n": 0', '  "n": 2')}}`);
    expect(await new StoredDocument(disk, '/d', schema).read()).toEqual({ state: 'ready', value: { n: 1 } });
    expect(await new AtomicJsonStore(disk).load('/d', schema)).toEqual({ n: 1 });
  });
});

it.each([0, 1, 5000])('writes a list of %i entries as one JSON text, and reads it again', async (length) => {
  const disk = new FaultyFileSystem();
  const open = () => new StoredList(disk, '/l', 'entries', z.object({ text: z.string() }));
  const entries = Array.from({ length }, (_, index) => ({ text: `Line ${index}\n  "한"` }));
  await open().write(entries);
  expect(disk.texts()).toEqual({ '/l': JSON.stringify({ schemaVersion: 1, entries }, null, 2) });
  expect(await open().read()).toEqual(entries);
});
