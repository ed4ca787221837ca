// @vitest-environment node
import { beforeEach, expect, it, vi } from 'vitest';
import { createLocalRepositories } from '../../boot/projects/createLocalRepositories';
import { createFolder, withFolderRemoteProject } from '../model/folder';
import type { StagedProject } from '../model/importTransaction';
import { createProject, withPluginBinding, withRemoteProject } from '../model/project';
import { createWorkChannelRecord, withRemoteWorkspace } from '../model/workChannel';
import { TestDisk } from './testing/testDisk';

type App = ReturnType<typeof createLocalRepositories>;

const newProject = (name: string) => createProject({ name, storageMode: 'local', quorvelRootPath: `/games/${name}` });

const newChannel = (projectId: string, name: string) =>
  createWorkChannelRecord({
    projectId,
    folderId: null,
    name,
    category: 'image',
    pluginType: 'image.artwork',
    inputMode: 'prompt_only',
  });

// The list of projects says when it can't be stored.
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}));

/** Two projects, with links to the server and with files of the user. */
async function prepare() {
  const disk = new TestDisk();
  disk.picked = '/games';
  await disk.selectDirectory();
  const app = createLocalRepositories(disk);
  const [sky, moon] = [newProject('Sky'), newProject('Moon')];
  for (const project of [sky, moon]) {
    const linked = withPluginBinding(withRemoteProject(project, 7, 'ann'), 'image.artwork', { remoteWorkspaceId: 70 });
    await app.projects.save(linked);
    await app.folders.save(withFolderRemoteProject(createFolder({ projectId: project.id, name: 'Bosses' }), 71));
    for (const name of ['Hero', 'Tree']) {
      await app.workChannels.save(withRemoteWorkspace(newChannel(project.id, name), 72, 'ART'));
    }
    await disk.writeTextFile(`/games/${project.name}/2d/hero.png`, 'picture');
  }
  await disk.writeTextFile('/games/notes.txt', 'notes');
  return { disk, app, sky, moon };
}

/**
 * Runs the operation once for every change after which the disk can stop, and once to its end. Each time it then starts
 * the application again and lets `check` look at what there is.
 */
async function stopEverywhere(
  run: (prepared: Awaited<ReturnType<typeof prepare>>) => Promise<unknown>,
  check: (prepared: Awaited<ReturnType<typeof prepare>>, before: Record<string, string>) => Promise<string>,
): Promise<string[]> {
  const outcomes: string[] = [];
  for (let changes = 0, finished = false; !finished; changes += 1) {
    const prepared = await prepare();
    const { disk } = prepared;
    const before = disk.below('/games');
    disk.stopAfter(changes, { torn: true });
    const operation = run(prepared);
    const failure = await operation.then(
      () => null,
      (reason: unknown) => reason,
    );
    finished = !disk.hasStopped;
    if (finished) expect(failure).toBeNull();
    disk.restart();
    const app = createLocalRepositories(disk);
    outcomes.push(await check({ ...prepared, app }, before));
    expect((await app.projects.list()).map(({ name }) => name)).toContain('Moon');
    const others = ([path]: [string, string]) => !path.startsWith('Sky/') && !path.startsWith('New/');
    expect(Object.entries(disk.below('/games')).filter(others)).toEqual(Object.entries(before).filter(others));
  }
  // The last run wasn't stopped, the first one before anything happened.
  expect(outcomes.length).toBeGreaterThan(2);
  return outcomes;
}

const listed = async (app: App, name: string) => (await app.projects.list()).find((project) => project.name === name);

/** What the user gets who opens the folder again. */
async function reopen({ disk, app }: { disk: TestDisk; app: App }, folder: string) {
  disk.picked = folder;
  return app.desktopProjectOps.openLocalProjectFolder();
}

it('creates a project whole, or leaves it to be created again', async () => {
  const outcomes = await stopEverywhere(
    ({ app }) => app.projects.save(newProject('New')),
    async ({ disk, app }) => {
      if (await listed(app, 'New')) return 'listed';
      if (disk.below('/games')['New/.quorvel/project.json']) {
        expect(await reopen({ disk, app }, '/games/New')).toMatchObject({ name: 'New', managedRoot: true });
        return 'on disk';
      }
      disk.picked = '/games';
      await disk.selectDirectory();
      await app.projects.save(newProject('New'));
      expect(await listed(app, 'New')).toBeDefined();
      return 'nothing';
    },
  );
  expect(new Set(outcomes)).toEqual(new Set(['nothing', 'on disk', 'listed']));
});

it('imports a project whole, or leaves nothing and offers it again', async () => {
  const fill = async ({ project, folders, workChannels }: StagedProject) => {
    await folders.save(createFolder({ projectId: project.id, name: 'Bosses' }));
    await workChannels.save(newChannel(project.id, 'Hero'));
    return project;
  };
  const outcomes = await stopEverywhere(
    ({ app }) => app.projectImportTransaction.run(8, '/games', 'New', fill),
    async ({ disk, app }, before) => {
      expect(await app.projectImportTransaction.recoveries()).toEqual(new Set());
      expect(await app.projectImportTransaction.hasImportRecord(8)).toBe(false);
      disk.picked = '/games';
      await disk.selectDirectory();
      const project = await listed(app, 'New');
      if (project) {
        expect(await app.folders.listByProject(project.id)).toHaveLength(1);
        expect(await app.workChannels.listByProject(project.id)).toHaveLength(1);
        expect(await disk.exists('/games/New/.quorvel-import-owner.json')).toBe(false);
        return 'imported';
      }
      expect(disk.below('/games')).toEqual(before);
      expect((await disk.listDir('/games')).map(({ name }) => name).sort()).toEqual(['Moon', 'Sky', 'notes.txt']);
      await app.projectImportTransaction.run(8, '/games', 'New', fill);
      expect(await listed(app, 'New')).toBeDefined();
      return 'nothing';
    },
  );
  expect([outcomes[0], ...outcomes.slice(-4)]).toEqual(['nothing', 'nothing', 'imported', 'imported', 'imported']);
});

it('disconnects a project whole, or not at all', async () => {
  const outcomes = await stopEverywhere(
    ({ app, sky }) => app.localProjectConnection.unlinkLocal(sky.id),
    async ({ disk, app, sky }, before) => {
      const isListed = (await listed(app, 'Sky')) !== undefined;
      const after = disk.below('/games/Sky');
      if (isListed) {
        expect(disk.below('/games')).toEqual(before);
        return 'linked';
      }
      expect(Object.keys(after)).toHaveLength(5);
      expect(after['2d/hero.png']).toBe('picture');
      expect(Object.values(after).join()).not.toMatch(/"remote|"ann"/);
      expect(await reopen({ disk, app }, '/games/Sky')).toMatchObject({ id: sky.id, syncState: 'unlinked' });
      // Nothing of the journal comes back to life.
      expect(await app.projects.getById(sky.id)).not.toHaveProperty('remoteProjectId');
      return 'disconnected';
    },
  );
  expect(outcomes.slice(-2)).toEqual(['disconnected', 'disconnected']);
  expect(new Set(outcomes.slice(0, -2))).toEqual(new Set(['linked']));
});

it('deletes a project whole, or leaves it whole: in the list, or to be opened again', async () => {
  const outcomes = await stopEverywhere(
    ({ app, sky }) => app.projects.delete(sky.id),
    async ({ disk, app, sky }, before) => {
      const isListed = (await listed(app, 'Sky')) !== undefined;
      if (Object.keys(disk.below('/games/Sky')).length === 0) {
        expect(isListed).toBe(false);
        return 'deleted';
      }
      expect(disk.below('/games')).toEqual(before);
      if (!isListed) expect(await reopen({ disk, app }, '/games/Sky')).toMatchObject({ id: sky.id });
      return isListed ? 'listed' : 'on disk';
    },
  );
  expect(outcomes[0]).toBe('listed');
  expect(outcomes.slice(-2)).toEqual(['on disk', 'deleted']);
});

it('is back in the list when its folder can not be removed', async () => {
  const { disk, app, sky } = await prepare();
  const before = disk.below('/games');
  vi.spyOn(disk, 'delete').mockImplementation(async (path) => {
    if (path === '/games/Sky') throw new Error('Another program is using this file or folder');
  });
  await expect(app.projects.delete(sky.id)).rejects.toThrow('Another program');
  expect(await listed(app, 'Sky')).toMatchObject({ id: sky.id });
  expect(disk.below('/games')).toEqual(before);
  await app.projects.save({ ...sky, name: 'Sky' });
});

it("never touches the files in a user's own folder when its project is deleted", async () => {
  const outcomes = await stopEverywhere(
    async ({ app, sky }) => {
      await app.projects.save({ ...sky, managedRoot: false });
      await app.projects.delete(sky.id);
    },
    async ({ disk, app, sky }) => {
      const isListed = (await listed(app, 'Sky')) !== undefined;
      expect(disk.below('/games/Sky')['2d/hero.png']).toBe('picture');
      if (isListed) expect(await app.projects.getById(sky.id)).toMatchObject({ name: 'Sky' });
      return isListed ? 'listed' : 'deleted';
    },
  );
  expect(outcomes.at(-1)).toBe('deleted');
});
