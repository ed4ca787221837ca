// @vitest-environment node
import { expect, it } from 'vitest';
import { createProject } from '../../projects/model/project';
import { createGenerationJob } from '../../projects/results/queueJobs';
import { TestDisk } from '../../projects/store/testing/testDisk';
import { createMemoryRecords } from '../../withoutHost';
import { createProjectRepositories, createStoreServices } from './createProjectRepositories';

it('keeps projects and jobs in files where there are any, and in the page elsewhere', async () => {
  const scopedFs = new TestDisk();
  await scopedFs.registerProjectRoot('/games');
  const project = createProject({ name: 'Sky', storageMode: 'local', quorvelRootPath: '/games/Sky' });
  const job = createGenerationJob(
    { projectId: project.id, pluginType: 'image.artwork', pluginName: 'Artwork' },
    'hero',
  );

  const desktop = createProjectRepositories({ scopedFs });
  await desktop.projects.save(project);
  await createStoreServices({ scopedFs }).queue.save(job);
  expect(await desktop.projects.list()).toEqual([project]);
  expect(scopedFs.json('/games/Sky/.quorvel/project.json')).toEqual(project);
  expect(scopedFs.json(await scopedFs.appDataDir(), 'quorvel.queue.json')).toMatchObject({ jobs: [{ id: job.id }] });
  expect(desktop.desktopProjectOps.openLocalProjectFolder).toBeDefined();

  const files = scopedFs.texts();
  const runtime = { scopedFs, memory: createMemoryRecords() };
  const browser = createProjectRepositories(runtime);
  const { queue } = createStoreServices(runtime);
  await browser.projects.save(project);
  await queue.save(job);
  expect(await browser.projects.list()).toContainEqual(project);
  expect(await queue.listByProject(project.id)).toEqual([job]);
  expect(scopedFs.texts()).toEqual(files);
  expect(browser.desktopProjectOps).toEqual({});
  expect(browser).not.toHaveProperty('projectImportTransaction');
  expect(browser).not.toHaveProperty('localProjectConnection');
});
