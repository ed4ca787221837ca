import { beforeEach, describe, expect, it, vi } from 'vitest';
import { FaultyFileSystem } from '../../core/testing/faultyFileSystem';
import { createProject, withProjectSettings } from '../../projects/model/project';
import {
  autosavePlanningDocuments,
  findSavedPlanningDocument,
  mergeDocumentsById,
  planningDocumentFileName,
  planningDocumentFileSuffix,
} from './planningDocuments';

const FOLDER = '/p/Sky/game-design';
const RECORD = '/p/Sky/.quorvel/project.json';
const SAVED = `${FOLDER}/Plan__646f632d31_v3.md`;
const plan = { id: 'doc-1', name: 'Plan.MD', version: 3, markdown: '# Plan' };
const other = { id: '7', name: 'World', version: 1, markdown: '# World' };
const project = createProject({ name: 'Sky', storageMode: 'local', quorvelRootPath: '/p/Sky' });

describe('planningDocumentFileName', () => {
  const nameFor = (name: string) => planningDocumentFileName({ ...other, name });

  it.each([
    ['Plan.MD', 'Plan__37_v1.md'],
    ['quorvel.project.json', 'game-plan__37_v1.md'],
    ['../:?', 'game-plan__37_v1.md'],
    ['x'.repeat(100), `${'x'.repeat(80)}__37_v1.md`],
  ])('names %j', (name, expected) => {
    expect(nameFor(name)).toBe(expected);
  });

  it('keeps long names in other scripts short enough for every disk', () => {
    const name = planningDocumentFileName({ name: '용'.repeat(100), id: '1234567', version: 12 });
    expect(name).toMatch(/^용{60,}__31323334353637_v12\.md$/);
    expect(new TextEncoder().encode(`${name}.tmp-1767225600000-100`).length).toBeLessThanOrEqual(255);
  });

  it('tells ids apart that look alike', () => {
    expect(planningDocumentFileSuffix({ id: 'é/', version: 2 })).toBe('__c3a92f_v2.md');
  });
});

describe('on disk', () => {
  let disk: FaultyFileSystem;
  beforeEach(async () => {
    disk = new FaultyFileSystem();
    await disk.writeTextFile(RECORD, '{}');
    vi.stubGlobal('quorvelDesktop', { isDesktopShell: true });
    return () => vi.unstubAllGlobals();
  });

  it('finds a version under an older name and beside copies, and no other version', async () => {
    await disk.writeTextFile(`${FOLDER}/Old name__646f632d31_v3 (2).md`, 'x');
    await disk.mkdir(`${FOLDER}/Plan__646f632d31_v4.md`);
    const find = (version: number) => findSavedPlanningDocument(disk, FOLDER, { ...plan, version });
    expect(await find(3)).toBe(`${FOLDER}/Old name__646f632d31_v3 (2).md`);
    expect(await find(4)).toBeNull();
    expect(await findSavedPlanningDocument(disk, '/p/none', plan)).toBeNull();
  });

  it('writes each version once, and leaves it to the user from then on', async () => {
    await autosavePlanningDocuments(disk, project, [plan]);
    await disk.writeTextFile(SAVED, 'edited by hand');
    await autosavePlanningDocuments(disk, project, [{ ...plan, name: 'Renamed' }, other]);
    expect(disk.texts()).toEqual({
      [RECORD]: '{}',
      [SAVED]: 'edited by hand',
      [`${FOLDER}/World__37_v1.md`]: '# World',
    });
  });

  it('writes nothing where nothing is wanted', async () => {
    const cloud = createProject({ name: 'Sky' });
    for (const unwanted of [null, cloud, withProjectSettings(project, { autoSaveResults: false })]) {
      await autosavePlanningDocuments(disk, unwanted, [plan]);
    }
    await autosavePlanningDocuments(disk, project, []);
    vi.stubGlobal('quorvelDesktop', undefined);
    await autosavePlanningDocuments(disk, project, [plan]);
    expect(disk.changes).toHaveLength(1);
  });

  it('begins no second project where the folder was before', async () => {
    await disk.rename('/p/Sky', '/p/Moved');
    await expect(autosavePlanningDocuments(disk, project, [plan])).rejects.toThrow("The project's folder is missing.");
    expect(await disk.exists('/p/Sky')).toBe(false);
  });

  it('has every document whole after the next call, wherever the first one was cut off', async () => {
    for (let changes = 0, finished = false; !finished; changes += 1) {
      disk = new FaultyFileSystem();
      await disk.writeTextFile(RECORD, '{}');
      disk.stopAfter(changes, { torn: true });
      const failure = await autosavePlanningDocuments(disk, project, [plan, other]).catch((error: unknown) => error);
      finished = !disk.hasStopped;
      expect(failure instanceof Error).toBe(!finished);
      disk.restart();
      await autosavePlanningDocuments(disk, project, [plan, other]);
      expect(disk.texts()).toMatchObject({ [SAVED]: '# Plan', [`${FOLDER}/World__37_v1.md`]: '# World' });
    }
  });
});

it('puts newer documents in the place of older ones', () => {
  const [a, b, newB, c] = [{ id: 'a' }, { id: 'b' }, { id: 'b', isNew: true }, { id: 'c' }];
  expect(mergeDocumentsById<{ id: string }>([a, b], [newB, c])).toEqual([a, newB, c]);
});
