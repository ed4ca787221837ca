import { expect, it } from 'vitest';
import { createProject } from '../model/project';
import { createProjectRepositories } from './createProjectRepositories';
import { TestDisk } from './testing/testDisk';

it('keeps projects in folders where there are any, and in the page elsewhere', async () => {
  const scopedFs = new TestDisk();
  await scopedFs.registerProjectRoot('/games');
  const project = createProject({ name: 'Sky', storageMode: 'local', quorvelRootPath: '/games/Sky' });

  const desktop = createProjectRepositories({ useDesktop: true, scopedFs });
  await desktop.projects.save(project);
  expect(await desktop.projects.list()).toEqual([project]);
  expect(scopedFs.json('/games/Sky/.quorvel/project.json')).toEqual(project);
  expect(desktop.desktopProjectOps.openLocalProjectFolder).toBeDefined();

  const files = scopedFs.texts();
  const browser = createProjectRepositories({ useDesktop: false, scopedFs });
  await browser.projects.save(project);
  expect(await browser.projects.list()).toContainEqual(project);
  expect(scopedFs.texts()).toEqual(files);
  expect(browser.desktopProjectOps).toEqual({});
  expect(browser).not.toHaveProperty('projectImportTransaction');
  expect(browser).not.toHaveProperty('localProjectConnection');
});
