// @vitest-environment node
import { beforeEach, expect, it, vi } from 'vitest';
import { createLocalRepositories } from '../../boot/projects/createLocalRepositories';
import { gate } from '../../core/testing/gate';
import { createFolder } from '../model/folder';
import type { StagedProject } from '../model/importTransaction';
import { TestDisk } from './testing/testDisk';

const JOURNAL = '/mock/userData/quorvel.project-import-7.json';

let disk: TestDisk;
let app: ReturnType<typeof createLocalRepositories>;

const fill = async ({ project }: StagedProject) => project;
/**
 * Every call imports server project 7 as 'Sky?', which ends up in the folder Sky, or in Sky (2) if
 * that name is taken.
 */
const run = (...[given, options]: [given?: typeof fill, options?: { assertActive?: () => void }]) =>
  app.projectImportTransaction.run(7, '/games', 'Sky?', given ?? fill, { accountId: 'ann', ...options });

/**
 * The disk forgets its allowed folders, so /games has to be picked again. The new repositories
 * hold no running imports and no cached index: what they know comes from the disk.
 */
const restart = async () => {
  disk.restart();
  disk.picked = '/games';
  await disk.selectDirectory();
  app = createLocalRepositories(disk);
};

beforeEach(async () => {
  disk = new TestDisk();
  await restart();
});

it('puts the project under a free name, with what it was filled with', async () => {
  await disk.mkdir('/games/Sky');
  const project = await run(async (staged) => {
    const folder = await staged.folders.save(createFolder({ projectId: staged.project.id, name: 'Bosses' }));
    expect(await staged.folders.listByProject(staged.project.id)).toEqual([folder]);
    // While fill runs, the project exists only in the staging folder, so the list is still empty
    // although the import already has a record.
    expect(await app.projects.list()).toEqual([]);
    expect(await app.projectImportTransaction.hasImportRecord(7)).toBe(true);
    await expect(staged.folders.save(createFolder({ projectId: 'prj_x', name: 'A' }))).rejects.toThrow('prj_x');
    return staged.project;
  });
  expect(project).toMatchObject({
    name: 'Sky?',
    quorvelRootPath: '/games/Sky (2)',
    managedRoot: true,
    remoteProjectId: 7,
    remoteAccountId: 'ann',
  });
  expect(await app.projects.getById(project.id)).toEqual(project);
  expect(await app.folders.listByProject(project.id)).toMatchObject([{ diskPath: 'Bosses' }]);
  expect((await disk.listDir('/games')).map(({ name }) => name).sort()).toEqual(['Sky', 'Sky (2)']);
  expect(await app.projectImportTransaction.hasImportRecord(7)).toBe(false);
});

it('leaves nothing behind when it fails at any place', async () => {
  await disk.writeTextFile('/games/notes.txt', 'notes');
  await app.projectImportTransaction.run(8, '/games', 'Moon', fill);
  const before = [disk.texts(), await disk.listDir('/games')];
  const refused = new Error('Another account');
  // run calls assertActive before and after it looks for the target folder. Refused at either
  // call, it must clean up and rethrow the very same error.
  for (const refusedCheck of [1, 2]) {
    let checks = 0;
    const assertActive = () => {
      checks += 1;
      if (checks === refusedCheck) throw refused;
    };
    await expect(run(fill, { assertActive })).rejects.toBe(refused);
  }
  // Each round lets the disk fail one change later, until an import gets through. The check at the
  // top of the next round proves that the failed one left the disk as it was.
  for (let changes = 0; ; changes += 1) {
    expect([disk.texts(), await disk.listDir('/games')]).toEqual(before);
    disk.failAfter(changes);
    const failure = await run().then(
      () => null,
      (reason: unknown) => reason,
    );
    if (!failure) break;
    // The disk's own message shows that the cleanup worked: otherwise run would throw the recovery
    // error, with this one as its cause.
    expect(failure).toMatchObject({ message: expect.stringContaining('The disk failed') });
  }
  expect(await app.projects.list()).toHaveLength(2);
  // A marker or journal that could not be removed doesn't fail the import.
  await app.projectImportTransaction.recoveries();
  expect(await disk.exists(JOURNAL)).toBe(false);
});

it('runs once at a time for each server project', async () => {
  const { passed, open } = gate();
  const first = run(async ({ project }) => {
    await passed;
    return project;
  });
  // run marks the id as active before its first await, so this second call is refused at once
  // instead of waiting for the first.
  await expect(run()).rejects.toThrow('Import is still running.');
  await expect(app.projectImportTransaction.retryCleanup(7)).rejects.toThrow('Import is still running.');
  expect(await app.projectImportTransaction.hasImportRecord(7)).toBe(true);
  expect(await app.projectImportTransaction.recoveries()).toEqual(new Set());
  open();
  await first;
  expect(await app.projects.list()).toHaveLength(1);
});

it("stops before a folder that came into its way, and never deletes somebody else's", async () => {
  const failure = run(async ({ project }) => {
    // Sky was free when run chose it, but is taken by the time fill returns. The second look at
    // the target, before the rename, catches this.
    await disk.writeTextFile('/games/Sky/notes.txt', 'notes');
    return project;
  });
  await expect(failure).rejects.toMatchObject({
    message: 'Import failed and cleanup requires recovery.',
    cause: { message: 'Import target already exists.' },
  });
  // Cleanup removed the staging folder, then stopped at Sky, which holds a file but no marker. The
  // journal therefore stays and blocks the next run.
  expect(disk.below('/games')).toEqual({ 'Sky/notes.txt': 'notes' });
  await expect(run()).rejects.toThrow('An earlier import needs recovery before retrying.');
  expect(await app.projectImportTransaction.recoveries()).toEqual(new Set([7]));
  await disk.rename('/games/Sky', '/games/Mine');
  expect(await app.projectImportTransaction.recoveries()).toEqual(new Set());
  await run();
});

// Each case trips one check in clear: no marker, a marker with another token, a file of the
// user's, or a plugins folder, which is looked for separately.
it.each<[string, (folder: string) => Promise<unknown>]>([
  ['ownership marker missing.', (folder) => disk.delete(`${folder}/.quorvel-import-owner.json`)],
  [
    'ownership marker mismatch.',
    (folder) => disk.writeTextFile(`${folder}/.quorvel-import-owner.json`, '{"token":"x"}'),
  ],
  ['the folder is in use.', (folder) => disk.writeTextFile(`${folder}/2d/hero.png`, 'picture')],
  ['the folder is in use.', (folder) => disk.writeTextFile(`${folder}/.quorvel/plugins/a/chat.json`, '{}')],
])('leaves a folder to the user: %s', async (reason, change) => {
  const folder = await interruptBeforeIndex();
  await change(folder);
  const before = disk.texts();
  await expect(app.projectImportTransaction.retryCleanup(7)).rejects.toThrow(
    `Import cleanup requires manual recovery: ${reason}`,
  );
  expect(disk.texts()).toEqual(before);
});

it('does not trust a journal of another project', async () => {
  await interruptBeforeIndex();
  // The file name now says 8 while the contents still say 7, so cleanup must not act on either.
  await disk.rename(JOURNAL, JOURNAL.replace('7', '8'));
  await expect(app.projectImportTransaction.retryCleanup(8)).rejects.toThrow('Import journal mismatch.');
  expect(await app.projectImportTransaction.recoveries()).toEqual(new Set([8]));
});

it('cleans up to the end, also when that is cut off', async () => {
  // Round n cuts the cleanup off after n changes, and a second cleanup after a restart must finish
  // from whatever was left. The loop ends with the first round that wasn't cut off.
  for (let changes = 0, finished = false; !finished; changes += 1) {
    disk = new TestDisk();
    await restart();
    await interruptBeforeIndex();
    disk.stopAfter(changes);
    await app.projectImportTransaction.recoveries();
    finished = !disk.hasStopped;
    await restart();
    expect(await app.projectImportTransaction.recoveries()).toEqual(new Set());
    expect(disk.below('/games')).toEqual({});
  }
});

it('is not kept from running by a journal that a power cut has emptied', async () => {
  await disk.writeTextFile(JOURNAL, '');
  // An emptied journal reads as null, so cleanup skips the folders and deletes just the file.
  expect(await app.projectImportTransaction.recoveries()).toEqual(new Set());
  expect(await app.projectImportTransaction.hasImportRecord(7)).toBe(false);
});

it('takes its traces out of a project before that leaves the list', async () => {
  const remove = disk.delete.bind(disk);
  // Marker and journal both have "import" in their names, so neither can be deleted. The import
  // still succeeds, as run ignores a cleanup that fails after the index entry.
  const spy = vi.spyOn(disk, 'delete').mockImplementation(async (path) => {
    if (path.includes('import')) throw new Error('EBUSY');
    return remove(path);
  });
  const { id } = await run();
  expect(disk.below('/games/Sky')).toHaveProperty(['.quorvel-import-owner.json']);
  // If the project left the list while marker and journal remained, the next cleanup would take
  // its folder for an unfinished import and delete it. So unlinking has to fail first.
  await expect(app.localProjectConnection.unlinkLocal(id)).rejects.toThrow('EBUSY');
  expect(await app.projects.list()).toHaveLength(1);

  spy.mockRestore();
  await app.localProjectConnection.unlinkLocal(id);
  expect(await app.projectImportTransaction.recoveries()).toEqual(new Set());
  expect(Object.keys(disk.below('/games/Sky'))).toEqual(['.quorvel/project.json']);
});

/** The application ends when the folder has its final name, but isn't a project yet. */
async function interruptBeforeIndex(): Promise<string> {
  const rename = disk.rename.bind(disk);
  vi.spyOn(disk, 'rename').mockImplementation(async (from, to) => {
    await rename(from, to);
    // The rename goes through, but no change after it does. The index entry isn't stored and the
    // cleanup inside run can't work either, so journal and marked folder outlast the restart.
    if (to === '/games/Sky') disk.stopAfter(0);
    return to;
  });
  await expect(run()).rejects.toThrow();
  await restart();
  expect(await app.projects.list()).toEqual([]);
  return '/games/Sky';
}
