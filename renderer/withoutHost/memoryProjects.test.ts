/*
 * Checks the mock repositories over one shared database, and the stored project list across
 * reloads. A reload is played by building a new database and repository over the same
 * localStorage, so whatever carries over must have come from the storage. The expected names and
 * numbers belong to the demo content, and must change along with it.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { createProject, withProjectDetails } from '../projects/model/project';
import {
  MockDatabase,
  MockFolderRepository,
  MockProjectRepository,
  MockQueueRepository,
  MockWorkChannelRepository,
} from './mockRepositories';
import { LocalStorageProjectsStore, PersistedMockProjectRepository } from './persistedMockProjectRepository';

const KEY = 'quorvel_mock_db_v1';

// Without this, projects saved by one test would show up in the next one's list.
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
    expect((await channels.listAtProjectRoot('prj_skyforge')).map(({ name }) => name)).toEqual(['Game Design Doc']);
    const queue = new MockQueueRepository(db);
    expect((await queue.listByProject('prj_skyforge')).map(({ progress }) => progress)).toEqual([42, 100]);
  });

  it('goes with its project', async () => {
    const db = new MockDatabase();
    await new MockProjectRepository(db).delete('prj_skyforge');
    expect(await new MockFolderRepository(db).listByProject('prj_skyforge')).toEqual([]);
    // One project and its one work channel are left; the assets and the queue entries all belonged
    // to the deleted project.
    expect([db.projects, db.workChannels, db.assets, db.queue].map(({ length }) => length)).toEqual([1, 1, 0, 0]);
  });
});

describe('the stored project list', () => {
  // Each call starts from fresh demo content, so nothing is shared with an earlier repository but
  // the stored text under KEY.
  const reload = () =>
    new PersistedMockProjectRepository(
      new MockProjectRepository(new MockDatabase()),
      new LocalStorageProjectsStore(KEY),
    );
  const names = async (projects = reload()) => (await projects.list()).map(({ name }) => name);
  const first = createProject({ name: 'First' });
  const second = createProject({ name: 'Second' });

  it('survives every reload, also when the first thing after it is a change', async () => {
    // Saves without listing first, so the stored list has to be taken in before the change is
    // written, or the second save would lose First.
    await reload().save(first);
    await reload().save(second);
    expect(await names()).toEqual(['Skyforge', 'PixelQuest', 'First', 'Second']);
    await reload().delete(first.id);
    await reload().save(withProjectDetails(second, { name: 'Renamed' }));
    expect(await names()).toEqual(['Skyforge', 'PixelQuest', 'Renamed']);
  });

  // The first fails on the version literal, the second on the empty name. Either way load gives
  // null and the demo projects appear.
  it.each([
    ['of another version', { schemaVersion: 2, projects: [first] }],
    ['with a project that is none', { schemaVersion: 1, projects: [{ ...first, name: '' }] }],
  ])('counts for nothing when it is one %s', async (_what, stored) => {
    localStorage.setItem(KEY, JSON.stringify(stored));
    expect(await names()).toEqual(['Skyforge', 'PixelQuest']);
  });
});
