/*
 * Checks what a page keeps in memory and in local storage. The tests build a `MockDatabase` of
 * their own and put repositories over it, so changes don't leak through the shared one. A page
 * reload is imitated by new objects over the same local storage, and the desktop shell by a
 * stubbed global.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { MockScopedFileSystem } from '../../core/ports/mockScopedFileSystem';
import { parseCurationSession } from '../model/curationSession';
import { createProject, withProjectDetails } from '../model/project';
import { newAudit } from '../model/recordValues';
import { FileArtifactRepository } from '../results/fileArtifactRepository';
import { FileJobQueue } from '../results/fileJobQueue';
import { createStoreServices } from './createStoreServices';
import { LocalStorageProjectsStore } from './localStorageProjectsStore';
import { MockDatabase } from './mockDatabase';
import {
  MemoryArtifactRepository,
  MemoryCurationSessionRepository,
  MockFolderRepository,
  MockProjectRepository,
  MockQueueRepository,
  MockWorkChannelRepository,
} from './mockRepositories';
import { PersistedMockProjectRepository } from './persistedMockProjectRepository';

/**
 * The tests of broken lists write under this key themselves, past the store.
 */
const KEY = 'quorvel_mock_db_v1';

// Local storage outlives a single test, and a list left there would replace the demo projects in
// the next.
beforeEach(() => localStorage.clear());

describe('the demo content', () => {
  it('fills the screens of a fresh page', async () => {
    const db = new MockDatabase();
    expect(
      (await new MockProjectRepository(db).list()).map(({ name, schemaVersion }) => [name, schemaVersion]),
    ).toEqual([
      ['Skyforge', 2],
      ['PixelQuest', 2],
    ]);
    const channels = new MockWorkChannelRepository(db);
    expect(await channels.listByFolder('fld_characters')).toHaveLength(2);
    // Only channels whose folder is null count as lying at the root.
    expect((await channels.listAtProjectRoot('prj_skyforge')).map(({ name }) => name)).toEqual(['Game Design Doc']);
    const queue = new MockQueueRepository(db);
    expect((await queue.listByProject('prj_skyforge')).map(({ progress }) => progress)).toEqual([42, 100]);
  });

  it('goes with its project', async () => {
    const db = new MockDatabase();
    await new MockProjectRepository(db).delete('prj_skyforge');
    expect(await new MockFolderRepository(db).listByProject('prj_skyforge')).toEqual([]);
    // What is left is the other project and its one channel; the demo assets and jobs all belonged
    // to the deleted project.
    expect([db.projects, db.workChannels, db.assets, db.queue].map(({ length }) => length)).toEqual([1, 1, 0, 0]);
  });
});

describe('the stored project list', () => {
  // A new database holds the demo content again, so whatever else a reloaded list shows must come
  // from local storage.
  const reload = () =>
    new PersistedMockProjectRepository(
      new MockProjectRepository(new MockDatabase()),
      new LocalStorageProjectsStore(KEY),
    );
  const names = async (projects = reload()) => (await projects.list()).map(({ name }) => name);
  const first = createProject({ name: 'First' });
  const second = createProject({ name: 'Second' });

  it('survives every reload, also when the first thing after it is a change', async () => {
    // Each change goes to a repository that hasn't listed anything yet. It has to take in the
    // stored list first, or saving the second project would lose the first.
    await reload().save(first);
    await reload().save(second);
    expect(await names()).toEqual(['Skyforge', 'PixelQuest', 'First', 'Second']);
    await reload().delete(first.id);
    // The renamed project keeps its id and therefore replaces 'Second' instead of joining it.
    await reload().save(withProjectDetails(second, { name: 'Renamed' }));
    expect(await names()).toEqual(['Skyforge', 'PixelQuest', 'Renamed']);
  });

  // The first list holds a valid project and fails by its version alone. The second has the right
  // version but one project with an empty name, and that is enough to drop the whole list.
  it.each([
    ['of another version', { schemaVersion: 2, projects: [first] }],
    ['with a project that is none', { schemaVersion: 1, projects: [{ ...first, name: '' }] }],
  ])('counts for nothing when it is one %s', async (_what, stored) => {
    localStorage.setItem(KEY, JSON.stringify(stored));
    expect(await names()).toEqual(['Skyforge', 'PixelQuest']);
  });
});

it('keeps one curation session for each project plugin', async () => {
  const sessions = new MemoryCurationSessionRepository(new MockDatabase());
  // Fills in what the schema requires, so that a test gives only what ties the session to its
  // owner.
  const session = (id: string, given: object) =>
    parseCurationSession({ schemaVersion: 1, id, phase: 'empty', audit: newAudit(), ...given });
  const plugin = { projectId: 'prj_1', pluginType: 'three_d.prop_curation' };
  await sessions.save(session('cs_1', plugin));
  // The ids differ, yet the second session takes the first one's place, because project and plugin
  // are the same.
  const latest = await sessions.save(session('cs_2', plugin));
  expect(await sessions.getByProjectPlugin('prj_1', 'three_d.prop_curation')).toBe(latest);
  // Neither session has a project or a plugin. If they were compared by those, undefined would
  // equal undefined, 'wc_b' would replace 'wc_a' and the lookup below would find null.
  const [a, b] = ['wc_a', 'wc_b'].map((legacyWorkChannelId) => session(legacyWorkChannelId, { legacyWorkChannelId }));
  for (const old of [a, b]) if (old) await sessions.save(old);
  expect(await sessions.getByLegacyChannel('wc_a')).toBe(a);
});

it('keeps jobs and artifacts in files only inside the desktop shell', () => {
  const scopedFs = new MockScopedFileSystem();
  expect(createStoreServices({ scopedFs })).toMatchObject({
    queue: expect.any(MockQueueRepository),
    artifacts: expect.any(MemoryArtifactRepository),
  });
  // The shell is looked for at each call of `createStoreServices`, so stubbing the global between
  // two calls is enough.
  vi.stubGlobal('quorvelDesktop', { isDesktopShell: true });
  expect(createStoreServices({ scopedFs })).toMatchObject({
    queue: expect.any(FileJobQueue),
    artifacts: expect.any(FileArtifactRepository),
  });
  vi.unstubAllGlobals();
});
