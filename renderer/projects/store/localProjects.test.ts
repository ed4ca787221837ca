// @vitest-environment node
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { createLocalRepositories } from '../../boot/projects/createLocalRepositories';
import { SessionStore } from '../../core/sessionStore';
import { gate } from '../../core/testing/gate';
import { ProjectFolderMissingError } from '../model/files/projectFolder';
import { createFolder } from '../model/folder';
import { createProject, type Project, withProjectDetails, withRemoteProject } from '../model/project';
import { setAsideStore } from '../model/setAsideStore';
import { createWorkChannelRecord, type NewWorkChannel } from '../model/workChannel';
import { TestDisk } from './testing/testDisk';

const INDEX = '/mock/userData/quorvel.projects.index.json';

let disk: TestDisk;
let app: ReturnType<typeof createLocalRepositories>;
let sky: Project;

const localProject = (rootPath: string) =>
  createProject({ name: rootPath.replace(/.*\//, ''), storageMode: 'local', quorvelRootPath: rootPath });

const restart = () => {
  disk.restart();
  app = createLocalRepositories(disk);
};

const names = async () => (await app.projects.list()).map(({ name }) => name);

const open = (folder: string | null) => {
  disk.picked = folder;
  return app.desktopProjectOps.openLocalProjectFolder();
};

beforeEach(async () => {
  disk = new TestDisk();
  disk.picked = '/games';
  await disk.selectDirectory();
  app = createLocalRepositories(disk);
  sky = await app.projects.save(localProject('/games/Sky'));
});

describe('the list of projects', () => {
  it('keeps each project in its place, whatever is saved', async () => {
    await app.projects.save(localProject('/games/Moon'));
    await app.projects.save(withProjectDetails(sky, { name: 'Sky 2' }));
    restart();
    expect(await names()).toEqual(['Sky 2', 'Moon']);
    expect(disk.json('/games/Sky/.quorvel/project.json')).toMatchObject({ name: 'Sky 2', managedRoot: true });
    await expect(app.projects.save({ ...sky, quorvelRootPath: undefined })).rejects.toThrow(
      'LocalProjectRepository.save requires project.quorvelRootPath.',
    );
    await expect(app.projects.save({ ...sky, name: '' })).rejects.toThrow();
    restart();
    expect(await names()).toEqual(['Sky 2', 'Moon']);
  });

  it.each<[string, () => unknown, () => unknown]>([
    ['missing', () => disk.rename('/games/Sky', '/games/Away'), () => disk.rename('/games/Away', '/games/Sky')],
    ['refused by the host', () => Object.assign(disk, { unplugged: '/games/Sky' }), () => (disk.unplugged = null)],
  ])('leaves out a project whose disk is unplugged, until it is back: %s', async (_, unplug, plug) => {
    await app.projects.save(localProject('/games/Moon'));
    restart();
    disk.picked = '/games';
    await disk.selectDirectory();
    await unplug();
    const before = disk.texts();
    expect(await names()).toEqual(['Moon']);
    expect(await app.projects.getById(sky.id)).toBeNull();
    await expect(app.projects.save(sky)).rejects.toThrow(ProjectFolderMissingError);
    await expect(app.folders.save(createFolder({ projectId: sky.id, name: 'Bosses' }))).rejects.toThrow();
    expect(disk.texts()).toEqual(before);
    await plug();
    expect(await names()).toEqual(['Sky', 'Moon']);
    expect(await app.projects.save(sky)).toEqual(sky);
  });

  it('takes a folder without a record for no project, also when something has been written there since', async () => {
    await disk.rename('/games/Sky', '/games/Moved');
    await disk.writeTextFile('/games/Sky/2d/late.png', 'picture');
    expect(await names()).toEqual([]);
    expect(await app.projects.getById(sky.id)).toBeNull();
    expect(await app.projectFolders.findObstacle(sky.id)).toBe('folder-missing');
    await expect(app.projects.save(sky)).rejects.toThrow("The project's folder is missing.");
    expect(disk.below('/games/Sky')).toEqual({ '2d/late.png': 'picture' });

    await open('/games/Moved');
    expect(await app.projectFolders.findObstacle(sky.id)).toBeNull();
    await disk.rename('/games/Moved', '/games/Away');
    const before = disk.below('/games');
    await app.projectFolders.removeFromList(sky.id);
    expect(await app.projects.list({ includeUnreachable: true })).toEqual([]);
    expect(disk.below('/games')).toEqual(before);
  });

  it('gives the place of a vanished project to the one that is made there', async () => {
    await disk.delete('/games/Sky');
    await app.projects.save(localProject('/games/Sky'));
    expect(await names()).toEqual(['Sky']);
    await expect(app.projects.save(sky)).rejects.toThrow('The folder holds another project: /games/Sky');
  });

  it('never takes another project for its own, also when that has come into its folder', async () => {
    const other = JSON.stringify({ ...sky, id: 'prj_other' });
    await disk.writeTextFile('/games/Sky/.quorvel/project.json', other);
    expect(await app.projects.getById(sky.id)).toBeNull();
    await expect(app.localProjectConnection.unlinkLocal(sky.id)).rejects.toThrow('Local project metadata not found.');
    expect(disk.below('/games/Sky')).toEqual({ '.quorvel/project.json': other });
    await open('/games/Sky');
    expect((await app.projects.list()).map(({ id }) => id)).toEqual(['prj_other']);
  });

  it('starts anew from a file that it can not understand, and keeps that file', async () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    for (const text of ['{', '{"schemaVersion":2,"projects":[]}']) {
      await disk.writeTextFile(INDEX, text);
      restart();
      expect(await names()).toEqual([]);
      await open('/games/Sky');
      expect(await names()).toEqual(['Sky']);
      expect(Object.values(disk.texts())).toContain(text);
    }
  });

  it('loses no other project over one that can not be read, and says where that is', async () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    const text = JSON.stringify({
      schemaVersion: 1,
      projects: [
        { rootPath: '/games/Moon', project: { name: 'Moon' } },
        { rootPath: '/games/Sky', project: sky },
      ],
    });
    await disk.writeTextFile(INDEX, text);
    restart();
    expect(await names()).toEqual(['Sky']);
    const [{ list, copy } = { list: '', copy: '' }] = setAsideStore.getState().found.slice(-1);
    expect([list, disk.texts()[copy]]).toEqual(['projects', text]);
    await app.projects.save(localProject('/games/Star'));
    restart();
    expect(await names()).toEqual(['Sky', 'Star']);
    expect(disk.texts()[copy]).toBe(text);
  });

  it('keeps nobody from a project when it can not be stored', async () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    const rename = disk.rename.bind(disk);
    const refusal = vi.spyOn(disk, 'rename').mockImplementation(async (from, to) => {
      if (to === INDEX) throw new Error('The disk is full');
      return rename(from, to);
    });
    const renamed = await app.projects.save(withProjectDetails(sky, { name: 'Renamed' }));
    expect(await app.projects.getById(sky.id)).toEqual(renamed);
    expect(await names()).toEqual(['Renamed']);
    await expect(app.projects.save(localProject('/games/Moon'))).rejects.toThrow('The disk is full');
    refusal.mockRestore();
    await app.projects.save(localProject('/games/Star'));
    restart();
    expect(await names()).toEqual(['Renamed', 'Star']);
  });

  it('is not taken for empty when it can not be reached', async () => {
    restart();
    vi.spyOn(disk, 'readTextFile').mockRejectedValueOnce(new Error('EBUSY'));
    await expect(app.projects.list()).rejects.toThrow('EBUSY');
    expect(await names()).toEqual(['Sky']);
  });
});

describe('a project', () => {
  it('is read from its folder, or from the list when its record is damaged', async () => {
    const renamed = { ...sky, name: 'Renamed elsewhere' };
    await disk.writeTextFile('/games/Sky/.quorvel/project.json', JSON.stringify(renamed));
    expect(await app.projects.getById(sky.id)).toEqual(renamed);
    expect(await names()).toEqual(['Renamed elsewhere']);
    const changes = disk.changes.length;
    await disk.writeTextFile('/games/Sky/.quorvel/project.json', '{');
    expect(await app.projects.getById(sky.id)).toEqual(renamed);
    expect(disk.changes).toHaveLength(changes + 1);
    // The damaged record may still tell somebody something.
    await app.projects.save(sky);
    expect(Object.values(disk.below('/games/Sky')).sort()).toEqual(['{', JSON.stringify(sky, null, 2)]);
  });

  it('keeps its side on the server for its account, whatever colleagues do who share the folder', async () => {
    const { setAccount } = SessionStore.getState();
    const record = '/games/Sky/.quorvel/project.json';
    const linked = await app.projects.save(withRemoteProject(sky, 7, 'cus_ana'));
    // Disconnected on another computer.
    await disk.writeTextFile(record, JSON.stringify(sky));
    for (const [accountId, remoteProjectId] of [
      ['cus_ben', undefined],
      [null, undefined],
      ['cus_ana', 7],
    ] as const) {
      setAccount(accountId);
      expect((await app.projects.getById(sky.id))?.remoteProjectId).toBe(remoteProjectId);
    }
    // Connected to the colleague's account, and read while nobody is signed in.
    await disk.writeTextFile(record, JSON.stringify(withRemoteProject(sky, 8, 'cus_ben')));
    setAccount(null);
    await app.projects.getById(sky.id);
    setAccount('cus_ana');
    expect(await app.projects.getById(sky.id)).toMatchObject({ remoteProjectId: 7, remoteAccountId: 'cus_ana' });
    await app.projects.save(withProjectDetails(linked, { name: 'Renamed' }));
    expect(disk.json(record)).toMatchObject({ remoteProjectId: 7, name: 'Renamed' });
    // Connected anew by the same account.
    await disk.writeTextFile(record, JSON.stringify(withRemoteProject(sky, 9, 'cus_ana')));
    expect(await app.projects.getById(sky.id)).toMatchObject({ remoteProjectId: 9 });
    setAccount(null);
  });

  it('stays disconnected when a colleague who shares the folder saves their own connection', async () => {
    await app.projects.save(withRemoteProject(sky, 7, 'cus_ana'));
    await app.localProjectConnection.unlinkLocal(sky.id);
    await open('/games/Sky');
    SessionStore.getState().setAccount('cus_ben');
    await disk.writeTextFile('/games/Sky/.quorvel/project.json', JSON.stringify(withRemoteProject(sky, 7, 'cus_ana')));
    for (const _ of ['now', 'after a restart']) {
      expect(await app.projects.getById(sky.id)).not.toHaveProperty('remoteProjectId', 7);
      restart();
    }
    SessionStore.getState().setAccount(null);
  });

  it('is not written over while its record can not be read', async () => {
    const renamed = JSON.stringify({ ...sky, name: 'Renamed elsewhere' });
    await disk.writeTextFile('/games/Sky/.quorvel/project.json', renamed);
    vi.spyOn(disk, 'readTextFile').mockRejectedValueOnce(new Error('EBUSY'));
    const shown = await app.projects.getById(sky.id);
    expect(shown).toEqual(sky);
    await expect(app.projects.save(withProjectDetails(sky, { description: 'New' }))).rejects.toThrow('Try again');
    expect(disk.below('/games/Sky')).toEqual({ '.quorvel/project.json': renamed });
    expect(await app.projects.getById(sky.id)).toMatchObject({ name: 'Renamed elsewhere' });
    await app.projects.save(sky);
  });

  it('keeps what a newer application has written before it is changed', async () => {
    const folder = createFolder({ projectId: sky.id, name: 'Bosses' });
    const newer = [
      ['project.json', JSON.stringify({ ...sky, schemaVersion: 3, palette: ['red'] })],
      [`folders/${folder.id}.json`, JSON.stringify({ ...folder, schemaVersion: 2, mood: 'dark' })],
    ] as const;
    for (const [name, text] of newer) await disk.writeTextFile(`/games/Sky/.quorvel/${name}`, text);
    for (const name of ['Sky 2', 'Sky 3']) {
      const project = await app.projects.getById(sky.id);
      if (project) await app.projects.save(withProjectDetails(project, { name }));
      await app.folders.save({ ...folder, name });
    }
    const texts = disk.below('/games/Sky');
    expect(Object.keys(texts)).toHaveLength(4);
    expect(Object.values(texts)).toEqual(expect.arrayContaining(newer.map(([, text]) => text)));
    expect(JSON.parse(texts['.quorvel/project.json'] ?? '')).toMatchObject({ schemaVersion: 2, name: 'Sky 3' });
  });

  it('leaves nothing behind when it can not be created', async () => {
    const before = [disk.texts(), await disk.listDir('/games')];
    for (let changes = 0; ; changes += 1) {
      disk.failAfter(changes);
      const failure = await app.projects.save(localProject('/games/Moon')).then(
        () => null,
        (reason: unknown) => reason,
      );
      if (!failure) break;
      expect(failure).toMatchObject({ message: expect.stringContaining('The disk failed') });
      expect([disk.texts(), await disk.listDir('/games')]).toEqual(before);
    }
    expect(await names()).toEqual(['Sky', 'Moon']);
  });

  it('tells git what belongs to one computer', async () => {
    await disk.writeTextFile('/games/Old/project.godot', '');
    await app.projects.save(localProject('/games/Old'));
    for (const folder of ['/games/Sky', '/games/Old'])
      expect((await disk.readTextFile(`${folder}/.quorvel/.gitignore`)).split('\n')).toContain('chat.json');
  });

  it('never owns a folder that the user had before', async () => {
    await disk.writeTextFile('/games/Old/hero.png', 'picture');
    const project = await app.projects.save(localProject('/games/Old'));
    expect(project.managedRoot).toBe(false);
    await app.projects.delete(project.id);
    expect(disk.below('/games/Old')).toEqual({ 'hero.png': 'picture' });
  });

  it('does not come back into the list by a read or a save that was under way', async () => {
    const { passed, open: goOn } = gate();
    vi.spyOn(disk, 'exists').mockImplementationOnce(async () => {
      await passed;
      return true;
    });
    const pending = [app.projects.getById(sky.id), app.projects.delete(sky.id), app.projects.save(sky)];
    const settled = Promise.allSettled(pending);
    goOn();
    expect((await settled).map(({ status }) => status)).toEqual(['fulfilled', 'fulfilled', 'rejected']);
    expect(await names()).toEqual([]);
    expect(await disk.exists('/games/Sky')).toBe(false);
  });

  it('is only deleted with its folder when the folder is its own', async () => {
    const record = '/games/Sky/.quorvel/project.json';
    const refusal = 'Project ownership could not be verified. The folder was not deleted.';
    for (const foreign of ['{', { ...sky, id: 'prj_other' }, { ...sky, quorvelRootPath: '/games/Skyline' }]) {
      await disk.writeTextFile(record, JSON.stringify(foreign));
      const before = disk.texts();
      await expect(app.projects.delete(sky.id)).rejects.toThrow(refusal);
      expect(disk.texts()).toEqual(before);
    }

    await disk.writeTextFile(record, JSON.stringify({ ...sky, quorvelRootPath: '\\games\\SKY\\' }));
    await disk.writeTextFile('/games/Sky/2d/hero.png', 'picture');
    await app.projects.save(localProject('/games/Sky/Inner'));
    await app.projects.delete(sky.id);
    expect(Object.keys(disk.below('/games/Sky'))).toEqual(['2d/hero.png', 'Inner/.quorvel/project.json']);
    expect(await names()).toEqual(['Inner']);
  });

  it('is deleted without its folder while that holds a project that was disconnected', async () => {
    const inner = await app.projects.save(localProject('/games/Sky/levels/Inner'));
    await app.localProjectConnection.unlinkLocal(inner.id);
    await app.projects.delete(sky.id);
    expect(Object.keys(disk.below('/games/Sky'))).toEqual(['levels/Inner/.quorvel/project.json']);
  });

  it('is deleted with its folder beside one whose name differs in case only', async () => {
    await app.projects.save(localProject('/games/SKY/Moon'));
    await app.projects.delete(sky.id);
    expect(disk.below('/games/Sky')).toEqual({});
    expect(Object.keys(disk.below('/games/SKY'))).toEqual(['Moon/.quorvel/project.json']);
  });

  it('leaves the list alone when its folder is gone', async () => {
    await disk.delete('/games/Sky');
    await app.projects.delete(sky.id);
    expect(disk.json(INDEX)).toEqual({ schemaVersion: 1, projects: [] });
  });
});

describe('opening a folder', () => {
  it('adds a moved folder under its new place, as one that the user made', async () => {
    sky = await app.projects.save({ ...sky, codeSourceRoots: { 'code.godot': '/games/Sky/godot', 'code.b': '/code' } });
    await app.folders.save(createFolder({ projectId: sky.id, name: 'Bosses' }));
    await disk.rename('/games/Sky', '/games/Old/Sky');
    const folderId = (await app.folders.listByProject(sky.id))[0]?.id;
    await disk.delete(`/games/Old/Sky/.quorvel/folders/${folderId}.json`);

    const codeSourceRoots = { 'code.godot': '/games/Old/Sky/godot', 'code.b': '/code' };
    const moved = { ...sky, quorvelRootPath: '/games/Old/Sky', managedRoot: false, codeSourceRoots };
    expect(await open('/games/Old/Sky')).toEqual(moved);
    expect(await app.folders.listByProject(sky.id)).toEqual([]);
    // Whoever shares it by git has it elsewhere, and would change it back.
    expect(disk.json('/games/Old/Sky/.quorvel/project.json')).toEqual(sky);
    expect(disk.json(INDEX)).toEqual({ schemaVersion: 1, projects: [{ project: moved, rootPath: '/games/Old/Sky' }] });

    await disk.writeTextFile('/games/Old/Sky/2d/hero.png', 'picture');
    await disk.copyFile('/games/Old/Sky/.quorvel/project.json', '/games/Copy/.quorvel/project.json');
    await app.projects.delete(sky.id);
    expect(disk.below('/games/Old/Sky')).toEqual({ '2d/hero.png': 'picture' });

    // A screen may still hold the stale record.
    expect(await open('/games/Copy')).toMatchObject({ quorvelRootPath: '/games/Copy' });
    const renamed = withProjectDetails(sky, { name: 'Sky 2' });
    expect(await app.projects.save(renamed)).toMatchObject({ quorvelRootPath: '/games/Copy', managedRoot: false });
    expect(disk.json('/games/Copy/.quorvel/project.json')).toEqual(renamed);
  });

  it('keeps the code folders of each computer that shares a project by git', async () => {
    const record = '/games/Sky/.quorvel/project.json';
    sky = await app.projects.save({ ...sky, codeSourceRoots: { 'code.godot': '/code' } });
    const pulled = { 'code.godot': '/home/ben/code', 'code.unity': '/home/ben/unity', 'code.roblox': '/games/Sky/lua' };
    await disk.writeTextFile(record, JSON.stringify({ ...sky, codeSourceRoots: pulled }));
    const codeSourceRoots = { 'code.godot': '/code', 'code.roblox': '/games/Sky/lua' };
    expect(await app.projects.getById(sky.id)).toMatchObject({ codeSourceRoots });

    const theirs = {
      quorvelRootPath: '/home/ben/Sky',
      codeSourceRoots: { ...pulled, 'code.roblox': '/home/ben/Sky/lua' },
    };
    await disk.writeTextFile(record, JSON.stringify({ ...sky, ...theirs }));
    await app.projects.save({ ...sky, name: 'Sky 2', codeSourceRoots });
    expect(disk.json(record)).toMatchObject({ name: 'Sky 2', ...theirs });
  });

  it('lists a copy in place of its original, which stays as it is and can be opened again', async () => {
    const original = disk.below('/games/Sky');
    await disk.writeTextFile('/games/Backup/.quorvel/project.json', JSON.stringify(sky));
    for (const quorvelRootPath of ['/games/Backup', '/games/Sky']) {
      expect(await open(quorvelRootPath)).toMatchObject({ id: sky.id, quorvelRootPath });
      expect(await app.projects.list()).toMatchObject([{ id: sky.id, quorvelRootPath }]);
      expect(disk.below('/games/Sky')).toEqual(original);
    }
  });

  it('moves the record of an earlier version, and refuses a folder without any', async () => {
    const { quorvelRootPath: _, ...old } = { ...sky, id: 'prj_old', schemaVersion: 1, localRootPath: '/games/Old' };
    await disk.writeTextFile('/games/Old/quorvel.project.json', JSON.stringify(old));
    expect(await open('/games/Old')).toMatchObject({ id: 'prj_old', schemaVersion: 2, quorvelRootPath: '/games/Old' });
    expect(Object.keys(disk.below('/games/Old'))).toEqual(['.quorvel/project.json']);

    await disk.mkdir('/games/Empty');
    const before = disk.texts();
    await expect(open('/games/Empty')).rejects.toThrow(
      'No QUORVEL project metadata (.quorvel/project.json) found in the selected folder.',
    );
    expect(disk.texts()).toEqual(before);
    expect(await open(null)).toBeNull();
  });
});

describe('folders and work channels', () => {
  const channel = (name: string, given: Partial<NewWorkChannel> = {}) =>
    createWorkChannelRecord({
      projectId: sky.id,
      folderId: null,
      name,
      category: 'image',
      pluginType: 'image.artwork',
      inputMode: 'prompt_only',
      ...given,
    });

  it('have directories with their own free names', async () => {
    await disk.mkdir('/games/Sky/sound');
    const saved = await Promise.all(
      ['Art', 'Art', 'sound', '.Quorvel', '?'].map((name) => app.workChannels.save(channel(name))),
    );
    expect(saved.map(({ channelMirrorPath }) => channelMirrorPath)).toEqual([
      'Art',
      'Art (2)',
      'sound (2)',
      'untitled',
      'untitled (2)',
    ]);
    const [, second] = saved;
    if (!second) throw new Error();
    await disk.writeTextFile('/games/Sky/Art (2)/a.png', 'picture');
    expect(await app.workChannels.save(second)).toEqual(second);
    expect(await app.workChannels.save({ ...second, name: 'Tree' })).toMatchObject({ channelMirrorPath: 'Tree' });
    expect(await disk.readTextFile('/games/Sky/Tree/a.png')).toBe('picture');

    restart();
    expect(await app.workChannels.getById(second.id)).toBeNull();
    expect(await app.workChannels.listAtProjectRoot(sky.id)).toHaveLength(5);
    expect(await app.workChannels.getById(second.id)).toMatchObject({ name: 'Tree' });
    await app.workChannels.delete(second.id);
    expect(await disk.exists('/games/Sky/Tree')).toBe(false);
    expect(await app.workChannels.listByProject(sky.id)).toHaveLength(4);
  });

  it('have hundreds of directories of one name without asking for each of them', async () => {
    for (let made = 1; made <= 300; made += 1)
      await disk.mkdir(made === 1 ? '/games/Sky/Art' : `/games/Sky/Art (${made})`);
    const exists = vi.spyOn(disk, 'exists');
    expect(await app.workChannels.save(channel('Art'))).toMatchObject({ channelMirrorPath: 'Art (301)' });
    expect(exists.mock.calls.length).toBeLessThan(20);
  });

  it('keep a directory whose name had to be cut', async () => {
    const sentence = '영'.repeat(200);
    await app.workChannels.save(channel(sentence));
    const second = await app.workChannels.save(channel(sentence));
    expect(second.channelMirrorPath).toBe(`${'영'.repeat(80)} (2)`);
    expect(await app.workChannels.save(second)).toEqual(second);
  });

  it('move with the folder that they are in', async () => {
    const save = (name: string, parentFolderId: string | null = null) =>
      app.folders.save(createFolder({ projectId: sky.id, name, parentFolderId }));
    const bosses = await save('Bosses');
    const fire = await save('Fire', bosses.id);
    const red = await save('Red', fire.id);
    expect(red.diskPath).toBe('Bosses/Fire/Red');
    const old = { ...channel('Old'), channelMirrorPath: 'Bosses/Fire/Old' };
    await disk.writeTextFile(`/games/Sky/.quorvel/workchannels/${old.id}/channel.json`, JSON.stringify(old));
    await disk.writeTextFile('/games/Sky/Bosses/Fire/Old/a.png', 'picture');

    await app.folders.save({ ...fire, name: 'Ice', parentFolderId: null });
    restart();
    expect((await app.folders.listByProject(sky.id)).map(({ diskPath }) => diskPath)).toEqual([
      'Bosses',
      'Ice',
      'Ice/Red',
    ]);
    expect(await disk.exists('/games/Sky/Ice/Red')).toBe(true);
    expect(await app.workChannels.listByProject(sky.id)).toMatchObject([{ channelMirrorPath: 'Ice/Old' }]);
    await app.workChannels.save(old);
    expect(await disk.readTextFile('/games/Sky/Old/a.png')).toBe('picture');
  });

  it('never lead out of the project, whatever a received record says', async () => {
    await disk.writeTextFile('/games/notes.txt', 'notes');
    for (const channelMirrorPath of ['..', '../notes.txt', '.quorvel', 'a/../../notes.txt']) {
      const foreign = { ...channel('Trap'), channelMirrorPath };
      await disk.writeTextFile(`/games/Sky/.quorvel/workchannels/${foreign.id}/channel.json`, JSON.stringify(foreign));
    }
    for (const { id } of await app.workChannels.listByProject(sky.id)) await app.workChannels.delete(id);
    expect(Object.keys(disk.below('/games'))).toEqual(['Sky/.quorvel/project.json', 'notes.txt']);
  });

  it('are read once, and again after a failure', async () => {
    await app.workChannels.save(channel('Art'));
    restart();
    const listDir = vi.spyOn(disk, 'listDir').mockRejectedValueOnce(new Error('EBUSY'));
    const failed = [app.workChannels.listByProject(sky.id), app.workChannels.listByProject(sky.id)];
    expect((await Promise.allSettled(failed)).map(({ status }) => status)).toEqual(['rejected', 'rejected']);
    const read = [app.workChannels.listByProject(sky.id), app.workChannels.listByProject(sky.id)];
    expect((await Promise.all(read)).map(({ length }) => length)).toEqual([1, 1]);
    expect(listDir).toHaveBeenCalledTimes(2);
  });

  it('are read again for the next account, which may have another copy in the same place', async () => {
    await app.workChannels.save(channel('Art'));
    await disk.delete('/games/Sky/.quorvel/workchannels');
    SessionStore.getState().setAccount('ben');
    expect(await app.workChannels.listByProject(sky.id)).toEqual([]);
    SessionStore.getState().setAccount(null);
  });

  it('need a project that is in the list', async () => {
    await expect(app.folders.save(createFolder({ projectId: 'prj_x', name: 'A' }))).rejects.toThrow(
      'LocalFolderRepository.save: unknown project root for prj_x.',
    );
    await expect(app.workChannels.save(channel('A', { projectId: 'prj_x' }))).rejects.toThrow(
      'LocalLegacyWorkChannelRepository.save: unknown project root for prj_x.',
    );
  });
});
