// @vitest-environment node
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { SessionStore } from '../../core/sessionStore';
import { FaultyFileSystem } from '../../core/testing/faultyFileSystem';
import { MemoryMediaHistory } from '../../withoutHost/memoryMediaHistory';
import type { GenerationContext } from '../model/generationContext';
import type { MediaHistoryEntry, MediaHistoryOutput } from '../model/mediaHistory';
import { createProject, type Project, withProjectSettings } from '../model/project';
import { mediaHistoryRevisionStore } from '../model/revisionStores';
import { MediaHistoryArchive } from './mediaHistoryArchive';
import { withMovedFiles } from './withMovedFiles';

const FOLDER = '/p/Sky/.quorvel/plugins/image.artwork';
const MANIFEST = `${FOLDER}/history.json`;
const RECORD = '/p/Sky/.quorvel/project.json';
const STEM = '/p/Sky/2d/ART_GENERATOR_2026-06-18_14-20-00';

const local = createProject({ name: 'Sky', storageMode: 'local', quorvelRootPath: '/p/Sky/' });
const context: GenerationContext = {
  projectId: local.id,
  pluginType: 'image.artwork',
  category: 'image',
  pluginName: 'Artwork',
};

const output = (n: number, given: Partial<MediaHistoryOutput> = {}): MediaHistoryOutput => ({
  id: `out_${n}`,
  name: `image ${n}.PNG`,
  kind: 'image',
  seed: '',
  aspect: '1:1',
  url: `https://x/${n}.webp`,
  ...given,
});

const entry = (outputs: MediaHistoryOutput[], given: Partial<MediaHistoryEntry> = {}): MediaHistoryEntry => ({
  id: 'msg_1',
  createdAt: '2026-06-18T14:20:00',
  inputs: { prompt: 'a hero', referenceCount: 0, dropdowns: {}, curation: {} },
  outputs,
  creditCost: 4,
  ...given,
});

let disk: FaultyFileSystem;
let project: Project;
let archive: MediaHistoryArchive;
const openArchive = () => new MediaHistoryArchive({ fs: disk, projects: { getById: async () => project } });
/** As the store of the projects leaves it. */
const newDisk = () => {
  disk = new FaultyFileSystem();
  return disk.writeTextFile(RECORD, '{}');
};
const writtenFiles = () => Object.keys(disk.texts()).filter((path) => path !== RECORD);
const resultFiles = () =>
  Object.keys(disk.texts())
    .filter((path) => !path.includes('/.quorvel/'))
    .sort();
const listedIds = async () => (await openArchive().listEntries(context)).map(({ id }) => id);

beforeEach(async () => {
  await newDisk();
  project = local;
  archive = openArchive();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(() => vi.restoreAllMocks());

describe('archiveEntry', () => {
  it('saves each result once, and again when its file is gone', async () => {
    const download = vi.spyOn(disk, 'downloadToFile');
    const given = entry([output(1), output(2)]);
    const archived = await archive.archiveEntry(context, given);
    expect(resultFiles()).toEqual([`${STEM}_1.png`, `${STEM}_2.png`]);
    expect(archived.outputs[1]).toMatchObject({
      name: 'ART_GENERATOR_2026-06-18_14-20-00_2.png',
      localPath: `${STEM}_2.png`,
    });

    await archive.archiveEntry(context, given);
    expect(download).toHaveBeenCalledTimes(2);
    await disk.delete(`${STEM}_2.png`);
    expect(await archive.archiveEntry(context, given)).toEqual(archived);
    expect(download.mock.calls.slice(2).map(([url]) => url)).toEqual(['https://x/2.webp']);
    expect(await archive.listEntries(context)).toEqual([archived]);
  });

  it('gives each result its own file, also when two that are alike were made in the same second', async () => {
    await archive.archiveEntry(context, entry([output(1)]));
    await archive.archiveEntry(context, entry([output(1, { id: 'out_2' })], { id: 'msg_2' }));
    expect(resultFiles()).toEqual([`${STEM} (2).png`, `${STEM}.png`]);
  });

  it('saves one file for people who ask for it while it is being saved', async () => {
    const given = entry([output(1)]);
    const [archived, asked] = await Promise.all([
      archive.archiveEntry(context, given),
      archive.downloadOutput(context, output(1), given),
    ]);
    expect(resultFiles()).toEqual([`${STEM}.png`]);
    expect(asked.localPath).toBe(archived.outputs[0]?.localPath);
  });

  it('takes the file for its own that was saved before the disk refused the history', async () => {
    const given = entry([output(1)]);
    vi.spyOn(disk, 'writeTextFile').mockRejectedValueOnce(new Error('The disk is full'));
    await expect(archive.archiveEntry(context, given)).rejects.toThrow('The disk is full');
    const { outputs } = await openArchive().archiveEntry(context, given);
    expect(outputs).toMatchObject([{ localPath: `${STEM}.png`, name: `${STEM.slice(10)}.png` }]);
    expect(resultFiles()).toEqual([`${STEM}.png`]);
  });

  it('leaves a file alone that somebody else puts in its place at that moment', async () => {
    const move = disk.moveToNew.bind(disk);
    vi.spyOn(disk, 'moveToNew').mockImplementationOnce(async (from, to) => {
      await disk.writeTextFile(to, 'from another computer');
      return move(from, to);
    });
    const { outputs } = await archive.archiveEntry(context, entry([output(1)]));
    expect(outputs[0]?.localPath).toBe(`${STEM} (2).png`);
    expect(disk.texts()[`${STEM}.png`]).toBe('from another computer');
  });

  it('numbers results only among several, by their place among all outputs', async () => {
    await disk.writeTextFile(`${STEM}.png`, 'taken');
    await archive.archiveEntry(context, entry([output(1)]));
    const code = { kind: 'sound_code', url: undefined, code: 'play()' } as const;
    await archive.archiveEntry(context, entry([output(1, { url: undefined })], { id: 'edit_1' }));
    await archive.archiveEntry(
      context,
      entry([output(1, { url: undefined }), output(2, code), output(3, { name: 'x' })], { id: 'msg_2' }),
    );
    expect(resultFiles()).toEqual([`${STEM} (2).png`, `${STEM}.png`, `${STEM}_2.js`, `${STEM}_3.webp`].sort());
    expect(disk.texts()[`${STEM}_2.js`]).toBe('play()');
    expect(await listedIds()).toEqual(['msg_2', 'edit_1', 'msg_1']);
  });

  it('marks what could not be saved, and saves it the next time', async () => {
    vi.spyOn(disk, 'downloadToFile').mockRejectedValueOnce(new Error('Download failed (404): https://x/1.webp'));
    const failed = await archive.archiveEntry(context, entry([output(1)]));
    expect(failed.outputs[0]).toMatchObject({ name: `${STEM.slice(10)}.png`, saveError: 'local-save-failed' });
    const saved = await archive.archiveEntry(context, failed);
    expect(saved.outputs[0]).toMatchObject({ localPath: `${STEM}.png`, saveError: undefined });
  });

  it('copies reference images, whatever they and their entry are called', async () => {
    project = withProjectSettings(local, { autoSaveResults: false });
    const files = [new File(['a'], '../a.png'), new File(['b'], 'b.png')];
    const archived = await archive.archiveEntry(context, entry([output(1)], { id: '..' }), files);
    expect(archived.inputs.references).toEqual([
      { name: '../a.png', localPath: `${FOLDER}/references/untitled/1_.._a.png` },
      { name: 'b.png', localPath: `${FOLDER}/references/untitled/2_b.png` },
    ]);
    expect(resultFiles()).toEqual([]);
    expect(archived.outputs[0]?.localPath).toBeUndefined();
    expect((await archive.archiveEntry(context, entry([], { id: '..' }))).inputs.references).toHaveLength(2);

    await archive.removeEntry(context, '..');
    expect(writtenFiles()).toEqual([MANIFEST]);
  });

  it('makes all that a server has given the project’s own', async () => {
    await archive.archiveEntry(context, entry([output(1)], { origin: 'server' }));
    await archive.archiveEntry(context, entry([output(2)], { id: 'msg_2', origin: undefined }));
    await archive.makeOwn(context.projectId);
    const entries = await openArchive().listEntries(context);
    expect(entries.map(({ id, origin }) => [id, origin])).toEqual([
      ['msg_2', 'local'],
      ['msg_1', 'local'],
    ]);
    expect(entries[0]?.outputs[0]).toMatchObject({ localPath: expect.any(String) });
  });

  it('takes what a colleague has made with another account for the project’s own', async () => {
    const origins = async (remoteProjectId: number) => {
      project = { ...local, remoteProjectId };
      return (await openArchive().listEntries(context)).map(({ id, origin }) => [id, origin]);
    };
    project = { ...local, remoteProjectId: 7 };
    await archive.archiveEntry(context, entry([output(1)], { origin: 'server' }));
    // The colleague connects the same folder.
    project = local;
    await archive.makeOwn(context.projectId);
    project = { ...local, remoteProjectId: 8 };
    await archive.archiveEntry(context, entry([output(2)], { id: 'msg_2', origin: 'server' }));
    expect(await origins(7)).toEqual([
      ['msg_2', 'local'],
      ['msg_1', 'server'],
    ]);
    expect(await origins(8)).toEqual([
      ['msg_2', 'server'],
      ['msg_1', 'local'],
    ]);
  });

  it('loses no earlier entry and saves no file twice, wherever it is cut off', async () => {
    for (let changes = 0, finished = false; !finished; changes += 1) {
      await newDisk();
      await openArchive().archiveEntry(context, entry([output(1)]));
      disk.stopAfter(changes, { torn: true });
      const second = entry([output(2)], { id: 'msg_2' });
      await openArchive()
        .archiveEntry(context, second, [new File(['a'], 'a.png')])
        .catch(() => {});
      finished = !disk.hasStopped;
      disk.restart();
      expect((await listedIds()).at(-1)).toBe('msg_1');
      await openArchive().archiveEntry(context, second);
      const files = resultFiles().filter((path) => !path.includes('.tmp-'));
      expect(files).toEqual([`${STEM} (2).png`, `${STEM}.png`]);
      expect(files.map((path) => disk.texts()[path]?.slice(-6))).toEqual(['2.webp', '1.webp']);
      expect(await listedIds()).toEqual(['msg_2', 'msg_1']);
    }
  });
});

describe('a project that was moved', () => {
  it('has its files with it', async () => {
    const given = entry([output(1), output(2, { url: undefined, localPath: '/outside/a.png' })]);
    await archive.archiveEntry(context, given, [new File(['a'], 'a.png')]);
    await disk.rename('/p/Sky', '/home/ann/Sky');
    project = { ...local, quorvelRootPath: '/home/ann/Sky' };

    const [moved] = await archive.listEntries(context);
    expect(moved?.inputs.references).toEqual([
      { name: 'a.png', localPath: `${FOLDER}/references/msg_1/1_a.png`.replace('/p', '/home/ann') },
    ]);
    expect(moved?.outputs.map(({ localPath }) => localPath)).toEqual([
      `${STEM}.png`.replace('/p', '/home/ann'),
      '/outside/a.png',
    ]);
    // The host refuses to look at other places.
    const exists = disk.exists.bind(disk);
    vi.spyOn(disk, 'exists').mockImplementation((path) =>
      path.startsWith('/outside') ? Promise.reject(new Error('Path is outside the allowed scope')) : exists(path),
    );
    expect(await archive.archiveEntry(context, given)).toEqual(moved);
    expect(resultFiles()).toHaveLength(1);
  });

  it.each([
    ['D:\\Games\\Sky\\2d\\a.png', '/p/Sky', '/p/Sky/2d/a.png'],
    ['/p/Sky/2d/a.png', 'D:\\Games\\Sky', 'D:\\Games\\Sky\\2d\\a.png'],
    ['d:\\games\\sky/2d/a.png', 'D:\\Games\\Sky\\', 'd:\\games\\sky/2d/a.png'],
    ['https://x/2d/a.png', '/p/Sky', 'https://x/2d/a.png'],
  ])('came from another system: %s in %s', (localPath, root, expected) => {
    const moved = withMovedFiles(entry([output(1, { localPath })]), root, '2d');
    expect(moved.outputs[0]?.localPath).toBe(expected);
  });
});

describe('the history file', () => {
  it('takes the changes of a project in turn', async () => {
    const { revision } = mediaHistoryRevisionStore.getState();
    await Promise.all(['a', 'b', 'c'].map((id) => archive.archiveEntry(context, entry([output(1)], { id }))));
    expect(await listedIds()).toEqual(['c', 'b', 'a']);
    expect(mediaHistoryRevisionStore.getState().revision).toBe(revision + 3);
  });

  it('is written once for results that come while it is being written', async () => {
    const rename = disk.rename.bind(disk);
    const writing = vi.spyOn(disk, 'rename').mockImplementation(async (from, to) => {
      const saved = () => resultFiles().filter((path) => path.startsWith(STEM));
      await vi.waitFor(() => expect(saved()).toHaveLength(20));
      return rename(from, to);
    });
    const ids = Array.from({ length: 20 }, (_, n) => `new_${n}`);
    await Promise.all(ids.map((id, n) => archive.archiveEntry(context, entry([output(n)], { id }))));
    expect(await listedIds()).toHaveLength(20);
    expect(writing).toHaveBeenCalledTimes(2);
  });

  it('has what two computers write in the same moment', async () => {
    await archive.archiveEntry(context, entry([]));
    const write = disk.writeTextFile.bind(disk);
    vi.spyOn(disk, 'writeTextFile').mockImplementationOnce(async (path, text) => {
      await openArchive().archiveEntry(context, entry([], { id: 'elsewhere' }));
      return write(path, text);
    });
    await Promise.all([
      archive.archiveEntry(context, entry([], { id: 'here' })),
      archive.removeEntry(context, 'msg_1'),
    ]);
    expect(await listedIds()).toEqual(['here', 'elsewhere']);

    const rename = disk.rename.bind(disk);
    let atOnce: Promise<unknown> | undefined;
    vi.spyOn(disk, 'rename').mockImplementationOnce(async (from, to) => {
      atOnce = openArchive().archiveEntry(context, entry([], { id: 'at once' }));
      await new Promise((resolve) => setTimeout(resolve, 50));
      return rename(from, to);
    });
    await archive.removeEntry(context, 'here');
    await atOnce;
    expect(await listedIds()).toEqual(['at once', 'elsewhere']);

    // Another program has the file open here for so long that the other computer goes ahead.
    vi.spyOn(disk, 'rename').mockImplementationOnce(async (from, to) => {
      await openArchive().archiveEntry(context, entry([], { id: 'ahead' }));
      return rename(from, to);
    });
    vi.useFakeTimers();
    const saving = archive.archiveEntry(context, entry([], { id: 'late' }));
    await vi.runAllTimersAsync();
    vi.useRealTimers();
    await saving;
    expect(await listedIds()).toEqual(['late', 'ahead', 'at once', 'elsewhere']);
  });

  it('loses no other entry over one that can not be read', async () => {
    const text = JSON.stringify({ schemaVersion: 1, entries: [entry([]), { id: 'msg_0' }] });
    await disk.writeTextFile(MANIFEST, text);
    await archive.archiveEntry(context, entry([], { id: 'msg_2' }));
    expect(await listedIds()).toEqual(['msg_2', 'msg_1']);
    expect(Object.values(disk.texts())).toContain(text);
  });

  it('is continued from the folder of the older work channel', async () => {
    const legacy = '/p/Sky/.quorvel/workchannels/wc_1/history.json';
    const text = JSON.stringify({ schemaVersion: 1, entries: [entry([], { id: 'old' })] });
    await disk.writeTextFile(legacy, text);
    const older = { ...context, legacyWorkChannelId: 'wc_1' };
    await archive.archiveEntry(older, entry([]));
    expect((await archive.listEntries(older)).map(({ id }) => id)).toEqual(['msg_1', 'old']);
    expect(disk.texts()[legacy]).toBe(text);
  });

  it('is moved aside when it can not be understood, and left alone when it can not be reached', async () => {
    await disk.writeTextFile(MANIFEST, '{"schemaVersion":2,"entries":[]}');
    expect(await archive.listEntries(context)).toEqual([]);
    expect(console.warn).toHaveBeenCalledWith(
      `Unreadable history manifest at ${MANIFEST}; starting fresh.`,
      expect.anything(),
    );
    await archive.archiveEntry(context, entry([]));
    expect(Object.values(disk.texts())).toContain('{"schemaVersion":2,"entries":[]}');

    vi.spyOn(disk, 'readTextFile').mockRejectedValueOnce(new Error('EBUSY'));
    await expect(openArchive().archiveEntry(context, entry([], { id: 'msg_2' }))).rejects.toThrow('EBUSY');
    await expect(archive.archiveEntry(context, entry([], { creditCost: Number.NaN }))).rejects.toThrow();
    expect(await listedIds()).toEqual(['msg_1']);
  });
});

it('a history that another program has taken away loses nothing, and takes up what comes', async () => {
  await archive.archiveEntry(context, entry([], { id: 'msg_1' }));
  await disk.rename(MANIFEST, '/away');
  const before = disk.texts();
  expect(await archive.listEntries(context)).toMatchObject([{ id: 'msg_1' }]);
  vi.useFakeTimers();
  const saved = archive.archiveEntry(context, entry([], { id: 'msg_2' }));
  await vi.advanceTimersByTimeAsync(2000);
  expect(disk.texts()).toEqual(before);
  await disk.rename('/away', MANIFEST);
  await vi.runAllTimersAsync();
  await saved;
  expect(await listedIds()).toEqual(['msg_2', 'msg_1']);

  // The history stays away: its known entries are written anew.
  await disk.delete(MANIFEST);
  const savedAnew = archive.archiveEntry(context, entry([], { id: 'msg_3' }));
  await vi.runAllTimersAsync();
  await savedAnew;
  vi.useRealTimers();
  expect(JSON.parse(disk.texts()[MANIFEST] ?? '').entries).toMatchObject([
    { id: 'msg_3' },
    { id: 'msg_2' },
    { id: 'msg_1' },
  ]);

  // Nor does an application that starts at that moment.
  await disk.rename(MANIFEST, '/away');
  const look = vi.spyOn(disk, 'listDir');
  const saving = openArchive().archiveEntry(context, entry([], { id: 'msg_4' }));
  await vi.waitFor(() => expect(look).toHaveBeenCalled());
  await disk.rename('/away', MANIFEST);
  await saving;
  expect(await listedIds()).toEqual(['msg_4', 'msg_3', 'msg_2', 'msg_1']);

  // Nor one that reads while another program is in the middle of writing it.
  const whole = disk.texts()[MANIFEST] ?? '';
  await disk.writeTextFile(MANIFEST, whole.slice(0, 99));
  const read = vi.spyOn(disk, 'readTextFile');
  const adding = openArchive().archiveEntry(context, entry([], { id: 'msg_5' }));
  await vi.waitFor(() => expect(read).toHaveBeenCalledWith(MANIFEST));
  await disk.writeTextFile(MANIFEST, whole);
  await adding;
  expect(await listedIds()).toEqual(['msg_5', 'msg_4', 'msg_3', 'msg_2', 'msg_1']);

  // A new project in its place begins with none, once it is clear that the file stays away.
  await disk.delete(MANIFEST);
  project = { ...local, id: 'prj_new' as typeof local.id };
  vi.useFakeTimers();
  const listing = archive.listEntries(context);
  await vi.runAllTimersAsync();
  vi.useRealTimers();
  expect(await listing).toEqual([]);
});

it('shows the next account nothing of a copy that was in the same place before', async () => {
  SessionStore.getState().setAccount('ann');
  await archive.archiveEntry(context, entry([output(1)]));
  await disk.delete('/p/Sky');
  SessionStore.getState().setAccount('ben');
  await disk.writeTextFile(RECORD, '{}');
  expect(await archive.listEntries(context)).toEqual([]);
  await archive.archiveEntry(context, entry([], { id: 'of ben' }));
  expect(await listedIds()).toEqual(['of ben']);
  SessionStore.getState().setAccount(null);
});

describe('single outputs', () => {
  it('are added to their entry, with their file', async () => {
    await archive.archiveEntry(context, entry([output(1)]));
    await archive.archiveEntry(context, entry([], { id: 'msg_2' }));
    const added = await archive.appendOutput(context, 'msg_1', output(2, { name: 'hero.fbx' }));
    expect(added).toMatchObject({ name: 'hero.fbx', localPath: '/p/Sky/2d/hero.fbx' });
    vi.spyOn(disk, 'downloadToFile').mockRejectedValueOnce(new Error('offline'));
    expect(await archive.appendOutput(context, 'msg_1', output(3))).toMatchObject({
      saveFailure: new Error('offline'),
    });
    const [, changed] = await archive.listEntries(context);
    expect(changed?.outputs.map(({ id }) => id)).toEqual(['out_1', 'out_2', 'out_3']);

    const before = disk.texts();
    expect(await archive.appendOutput(context, 'msg_9', output(4))).toEqual(output(4));
    expect(disk.texts()).toEqual(before);
  });

  it('are saved when people ask for it, and recorded with their entry', async () => {
    project = withProjectSettings(local, { autoSaveResults: false });
    const code = { kind: 'sound_code', url: undefined, code: 'play()' } as const;
    const given = entry([output(1, { saveError: 'local-save-failed' }), output(2, { ...code, name: 'beat' })]);
    const saved = await archive.downloadOutput(context, given.outputs[0] ?? output(1), given);
    expect(saved).toMatchObject({ name: 'image 1.PNG', localPath: '/p/Sky/2d/image 1.PNG', saveError: undefined });
    await archive.downloadOutput(context, output(2, { ...code, name: 'beat' }), given);
    await archive.downloadOutput(context, output(3, { ...code, name: 'result_42.js' }));
    await archive.downloadOutput(context, output(3, { name: 'hero' }));
    expect(resultFiles()).toEqual(['beat.js', 'hero.webp', 'image 1.PNG', 'result_42.js'].map((n) => `/p/Sky/2d/${n}`));
    const [recorded] = await archive.listEntries(context);
    expect(recorded?.outputs.map(({ localPath }) => localPath)).toEqual(['/p/Sky/2d/image 1.PNG', '/p/Sky/2d/beat.js']);

    vi.spyOn(disk, 'downloadToFile').mockRejectedValueOnce(new Error('offline'));
    await expect(archive.downloadOutput(context, output(4), given)).rejects.toThrow('offline');
  });

  it('never share a file', async () => {
    const file = (name: string, text: string) => ({ name, bytes: new TextEncoder().encode(text) });
    const save = async (text: string) => (await archive.saveOutputFiles(context, [file('sheet.png', text)]))?.[0];
    expect(await Promise.all([save('a'), save('b')])).toEqual(['/p/Sky/2d/sheet.png', '/p/Sky/2d/sheet (2).png']);
    expect(resultFiles().map((path) => disk.texts()[path])).toEqual(['b', 'a']);

    // Nor a place whose file another program has taken away.
    const saved = output(1, { url: undefined, localPath: '/p/Sky/2d/sheet.png' });
    await archive.archiveEntry(context, entry([saved]));
    await disk.rename('/p/Sky/2d/sheet.png', '/away');
    expect(await save('c')).toBe('/p/Sky/2d/sheet (3).png');
    // Also while the history is away with it.
    await disk.rename(MANIFEST, '/history');
    const look = vi.spyOn(disk, 'stat');
    const saving = save('d');
    await vi.waitFor(() => expect(look).toHaveBeenCalledWith(MANIFEST));
    await disk.rename('/history', MANIFEST);
    expect(await saving).toBe('/p/Sky/2d/sheet (4).png');
    const other = output(2, { name: 'sheet.png' });
    expect(await archive.downloadOutput(context, other)).toMatchObject({ localPath: '/p/Sky/2d/sheet (5).png' });

    // Those that belong together have the same number.
    await disk.writeTextFile('/p/Sky/2d/walk.json', 'of the last export');
    const both = [file('walk.png', 'e'), file('walk.json', 'f')];
    const paths = ['/p/Sky/2d/walk (2).png', '/p/Sky/2d/walk (2).json'];
    expect(await archive.saveOutputFiles(context, both)).toEqual(paths);
  });
});

it('keeps what people go on with for as long as its entry', async () => {
  const document = new TextEncoder().encode('layers');
  expect(await archive.listEntries(context)).toEqual([]);
  expect(await archive.readDocument(context, 'msg_1')).toBeNull();
  await archive.keepDocument(context, 'msg_1', document);
  await archive.archiveEntry(context, entry([output(1)]));
  expect(await archive.readDocument(context, 'msg_1')).toEqual(document);
  await archive.removeEntry(context, 'msg_1');
  expect(await archive.readDocument(context, 'msg_1')).toBeNull();
});

it('leaves everything as it is for a project without a folder', async () => {
  project = createProject({ name: 'Cloud' });
  const before = [...disk.changes];
  const given = entry([output(1)]);
  expect(await archive.archiveEntry(context, given)).toBe(given);
  expect(await archive.downloadOutput(context, output(1), given)).toEqual(output(1));
  expect(await archive.saveOutputFiles(context, [{ name: 'a', bytes: new Uint8Array() }])).toBeNull();
  await archive.keepDocument(context, 'msg_1', new Uint8Array());
  expect(await archive.listEntries(context)).toEqual([]);
  await archive.removeEntry(context, 'msg_1');
  expect(disk.changes).toEqual(before);
});

describe('a project that can not be reached', () => {
  const image = entry([output(1)]);
  const failure = "The project's folder is missing";

  it('takes nothing in silence', async () => {
    const unknown = new MediaHistoryArchive({ fs: disk, projects: { getById: async () => null } });
    await disk.rename('/p/Sky', '/p/Moved');
    const before = disk.texts();
    for (const one of [unknown, archive]) {
      await expect(one.archiveEntry(context, image, [new File(['a'], 'a.png')])).rejects.toThrow(failure);
      await expect(one.downloadOutput(context, output(1), image)).rejects.toThrow(failure);
      await expect(one.saveOutputFiles(context, [{ name: 'sheet.png', bytes: new Uint8Array(1) }])).rejects.toThrow(
        failure,
      );
    }
    expect(disk.texts()).toEqual(before);
    expect(await disk.exists('/p/Sky')).toBe(false);
  });

  it('gets no second folder when it moves during a download', async () => {
    const download = disk.downloadToFile.bind(disk);
    vi.spyOn(disk, 'downloadToFile').mockImplementation(async (url, path) => {
      if (await disk.exists('/p/Sky')) await disk.rename('/p/Sky', '/p/Moved');
      return download(url, path);
    });
    await expect(archive.archiveEntry(context, image)).rejects.toThrow(failure);
    expect(await disk.exists('/p/Sky')).toBe(false);
  });
});

it('keeps the history in memory without the desktop shell', async () => {
  const history = new MemoryMediaHistory();
  await history.archiveEntry(context, entry([]));
  await history.archiveEntry(context, entry([], { id: 'msg_2' }));
  await history.archiveEntry(context, entry([output(1)]));
  await history.appendOutput(context, 'msg_1', output(2));
  const listed = await history.listEntries(context);
  expect(listed.map(({ id, outputs }) => [id, outputs.length])).toEqual([
    ['msg_1', 2],
    ['msg_2', 0],
  ]);
  await history.removeEntry(context, 'msg_1');
  expect(await history.listEntries(context)).toHaveLength(1);
  expect(await history.listEntries({ ...context, pluginType: 'sound.bgm' })).toEqual([]);
});
