import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { Application, waitFor } from './application';

// The tests go on with the project that the first one creates.
let app: Application;
let games: string;

beforeAll(async () => {
  app = await Application.launch();
  games = join(app.folder, 'games');
  mkdirSync(games);
  await app.signIn();
});
afterAll(() => app?.close());

const button = (name: string) => app.page.getByRole('button', { name, exact: true }).first();
const dialog = () => app.page.getByRole('dialog');
const topBar = () => app.page.getByRole('navigation', { name: 'Primary navigation' });

async function openSettings(name: string): Promise<void> {
  await app.visit('/projects');
  await button(`Open ${name}`).click();
  await button('Project settings').click();
}

it('leads from a plugin of the library over a new project into its workspace', async () => {
  const { page, control } = app;
  await app.visit('/library');
  await page.getByRole('article').filter({ hasText: 'Artwork' }).getByRole('button', { name: 'Start' }).click();
  await dialog().getByText('Create a Project before starting a plugin.').waitFor();
  await dialog().getByRole('button', { name: 'New Project' }).click();

  const newProject = page.getByRole('dialog', { name: 'New Project' });
  await newProject.waitFor();
  await newProject.getByLabel('Project name').fill('Skyforge');
  app.answerFolderDialogs(games);
  await newProject.getByRole('button', { name: 'Browse' }).click();
  await waitFor(async () => (await newProject.getByLabel('Location').inputValue()) === games, 'the location');

  const chooseCover = async (name: string, contents: Buffer) => {
    const file = join(app.folder, name);
    writeFileSync(file, contents);
    await app.pickFiles('[role=dialog] input[type=file]', [file]);
  };
  await chooseCover('large.png', Buffer.alloc(5 * 1024 ** 2 + 1));
  await newProject.getByRole('button', { name: 'Create Project' }).click();
  await newProject.getByText('Cover image must be 5 MB or smaller.').waitFor();
  expect(existsSync(join(games, 'Skyforge'))).toBe(false);
  await chooseCover('cover.gif', Buffer.from('R0lGODlhAQABAIAAAP///wAAACwAAAAAAQABAAACAkQBADs=', 'base64'));
  await newProject.getByRole('button', { name: 'Create Project' }).click();
  await page.waitForURL(/\/projects\/prj_.*plugin=image\.artwork/);
  expect(await control.requests('POST /ai-workspace/projects')).toHaveLength(1);

  await app.visit('/recents');
  await button('Open Skyforge').locator('img[src^="data:image/gif"]').waitFor();
});

it('shows the workspaces that the server has for a project', async () => {
  const category = (categoryCode: string, sortNum: number, isActive = true) => ({
    categoryCode,
    displayName: 'From the server',
    sortNum,
    isActive,
  });
  await app.control.change({
    workspaceCategories: [
      category('GAME_DESIGN', 0, false),
      category('IMAGE_GENERATION', 2),
      category('SOUND_GENERATION', 1),
    ],
  });
  // Known for a while, they are read again at the next start.
  await app.page.reload();
  await button('Open Skyforge').click();
  // Until the server has answered, there are the usual ones.
  const names = async () => (await topBar().getByRole('button').allTextContents()).filter(Boolean).join(', ');
  await waitFor(async () => (await names()) === 'Skyforge, Sound, 2D, Code Editor, Sprite Editor', 'the workspaces');
});

it('sends a new name again that the server has refused', async () => {
  const { page, control } = app;
  const patches = async () => (await control.requests()).filter(({ method }) => method === 'PATCH');
  await control.answer({ method: 'PATCH', path: '/ai-workspace/projects/*', times: 2, status: 500 });
  await openSettings('Skyforge');
  await page.getByRole('textbox', { name: 'Project name' }).fill('Skyforge II');
  const refusal = page.getByText('Saved on this device, but not on the server. Check the connection and retry.');
  await button('Save').click();
  await refusal.waitFor();
  await topBar().getByRole('button', { name: 'Skyforge II' }).waitFor();

  await button('Save').click();
  await waitFor(async () => (await patches()).length === 2, 'the next try');
  await refusal.waitFor();
  await button('Retry server sync').click();
  await refusal.waitFor({ state: 'detached' });
  expect((await patches()).map(({ body, status }) => [JSON.parse(body ?? '').name, status])).toEqual([
    ['Skyforge II', 500],
    ['Skyforge II', 500],
    ['Skyforge II', 200],
  ]);
});

it('keeps what is being typed while the folder is away, and makes no second project in its place', async () => {
  const { page } = app;
  await openSettings('Skyforge II');
  const description = page.getByRole('textbox', { name: 'Description' });
  await description.fill('Islands above the clouds');
  renameSync(join(games, 'Skyforge'), join(games, 'Moved'));
  await button('Save').click();
  const notice = page.getByText('This project’s folder can’t be reached.');
  await notice.waitFor();
  expect(await description.inputValue()).toBe('Islands above the clouds');
  expect(existsSync(join(games, 'Skyforge'))).toBe(false);

  await app.visit('/projects');
  await page.getByText('Folder not found').waitFor();
  expect(await button('Open Skyforge II').isVisible()).toBe(false);
  app.answerFolderDialogs(join(games, 'Moved'));
  await button('Open project folder: Skyforge II').click();
  await button('Project settings').click();
  const index = JSON.parse(readFileSync(join(app.userDataDir, 'quorvel.projects.index.json'), 'utf8'));
  expect(index.projects).toMatchObject([{ rootPath: join(games, 'Moved'), project: { name: 'Skyforge II' } }]);
});

it('does not delete a folder that holds another project by now', async () => {
  const record = join(games, 'Moved/.quorvel/project.json');
  await openSettings('Skyforge II');
  await button('Delete').waitFor();
  writeFileSync(record, JSON.stringify({ ...JSON.parse(readFileSync(record, 'utf8')), id: 'prj_other' }));
  await button('Delete').click();
  await dialog().getByRole('button', { name: 'Delete local files' }).click();
  await dialog().getByText('Project not found.').waitFor();
  expect(existsSync(record)).toBe(true);
  await app.visit('/projects');
  await button('Open Skyforge II').waitFor();
});

it('lists a thousand projects', async () => {
  const indexFile = join(app.userDataDir, 'quorvel.projects.index.json');
  await app.quit();
  const index = JSON.parse(readFileSync(indexFile, 'utf8'));
  const [{ project }] = index.projects;
  for (let number = 1; number <= 1000; number += 1) {
    const rootPath = join(games, String(number));
    const named = { ...project, id: `prj_${number}`, name: `Level ${number}`, quorvelRootPath: rootPath };
    mkdirSync(join(rootPath, '.quorvel'), { recursive: true });
    writeFileSync(join(rootPath, '.quorvel/project.json'), JSON.stringify({ ...named, remoteProjectId: undefined }));
    index.projects.push({ rootPath, project: { ...named, remoteProjectId: undefined } });
  }
  writeFileSync(indexFile, JSON.stringify(index));
  await app.start();
  await app.visit('/projects');
  await app.page.getByRole('combobox', { name: 'Sort projects' }).click();
  await app.page.getByRole('option', { name: 'Name (A–Z)' }).click();
  const cards = app.page.getByRole('button', { name: /^Open Level/ });
  await button('Open Level 10').waitFor();
  expect((await cards.allTextContents()).slice(8, 10)).toEqual([
    expect.stringContaining('Level 9'),
    expect.stringContaining('Level 10'),
  ]);
  // Only those in sight are there, and the one with the focus.
  expect(await cards.count()).toBeLessThan(60);
  await button('Open Level 9').focus();
  await app.page.mouse.move(700, 500);
  await app.page.mouse.wheel(0, 1_000_000);
  await button('Open Level 1000').waitFor();
  expect(await app.page.evaluate(() => document.activeElement?.getAttribute('aria-label'))).toBe('Open Level 9');
  await button('Open Level 1000').click();
  await topBar().getByRole('button', { name: 'Level 1000' }).waitFor();
});
