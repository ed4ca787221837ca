import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { DEMO_EMAIL, SECOND_EMAIL } from '../service/seed';
import { Application, savedFiles, waitFor } from './application';

// Each test goes on with the folders that the ones before it have left.
let app: Application;
let games: string;

const channel = (id: number, pluginKey = 'ART_GENERATOR') => ({ id, name: `채널 ${id}`, plugin: { pluginKey } });
const lowest = { id: 404, name: 'Lowest', workChannels: [channel(4)], projects: [] };
const lower = { id: 403, name: 'Lower', workChannels: [channel(3)], projects: [lowest] };
const child = { id: 402, name: 'Bosses', workChannels: [channel(2)], projects: [lower] };
const moon = { id: 401, name: 'Moon', workChannels: [channel(1), channel(5, 'UNKNOWN')], projects: [child] };
const mars = { id: 411, name: 'Mars', workChannels: [channel(6)], projects: [] };
// There is always another one on the server.
const other = { id: 421, name: 'Venus', workChannels: [], projects: [] };
const setProjects = (...projects: (typeof moon | typeof mars)[]) =>
  app.control.change({ accounts: [{ email: DEMO_EMAIL, projects: [...projects, other] }] });

beforeAll(async () => {
  app = await Application.launch();
  games = join(app.folder, '게임 games');
  mkdirSync(join(games, 'SkyForge'), { recursive: true });
  const many = Array.from({ length: 2000 }, (_, index) => channel(5000 + index));
  await setProjects(moon, { ...mars, workChannels: many });
  await app.signIn();
  await openProjects();
});
afterAll(() => app?.close());

const button = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true }).first();
const dialog = () => app.page.getByRole('dialog');
const recordOf = (folder: string) => JSON.parse(readFileSync(join(games, folder, '.quorvel/project.json'), 'utf8'));
const card = (name: string) => app.page.getByRole('button', { name: `Open ${name}`, exact: true });

async function openProjects(): Promise<void> {
  await app.visit('/projects');
  // The projects on the server come last.
  await button(/^Import cloud project/).waitFor();
}

async function openSettings(name: string): Promise<void> {
  await openProjects();
  await button(`Open ${name}`).click();
  await button('Project settings').click();
}

async function createProject(name: string): Promise<void> {
  app.answerFolderDialogs(games);
  await button('New Project').click();
  await dialog().getByRole('textbox').first().fill(name);
  await dialog().getByRole('button', { name: 'Browse' }).click();
  await dialog().getByRole('button', { name: 'Create Project' }).click();
}

it('creates a project here and on the server, or nowhere', async () => {
  await app.control.answer({ method: 'POST', path: '/ai-workspace/projects', status: 500 });
  await createProject('Sky:Forge?');
  await dialog().getByText('Could not create the project on the server. Please try again.').waitFor();
  expect(readdirSync(games)).toEqual(['SkyForge']);

  await app.control.clearRequests();
  await dialog().getByRole('button', { name: 'Create Project' }).click();
  await app.page.waitForURL(/\/projects\/prj_/);
  const created = await app.control.requests('POST /ai-workspace/projects');
  expect(created.map(({ body }) => body)).toEqual(['{"name":"Sky:Forge?"}']);
  expect(recordOf('SkyForge (2)')).toMatchObject({
    name: 'Sky:Forge?',
    managedRoot: true,
    remoteProjectId: expect.any(Number),
  });
  await openProjects();
  await card('Sky:Forge?').waitFor();
});

async function startImport(name: string): Promise<void> {
  await openProjects();
  app.answerFolderDialogs(games);
  await button(`Import cloud project ${name}`).click();
  await dialog().getByRole('button', { name: 'Import', exact: true }).click();
}

it('imports a project from the server', async () => {
  await startImport('Moon');
  await app.page.waitForURL(/\/projects\/prj_/);
  expect(readdirSync(games).sort()).toEqual(['Moon', 'SkyForge', 'SkyForge (2)']);
  expect(readdirSync(join(games, 'Moon')).sort()).toEqual(['.quorvel', 'Bosses', '채널 1', '채널 2', '채널 3']);
});

it('changes the server side of a project only for the account that owns it', async () => {
  const rename = async (from: string, to: string) => {
    await openSettings(from);
    await app.page.getByRole('textbox', { name: 'Project name' }).fill(to);
    await button('Save').click();
    await waitFor(() => recordOf('Moon').name === to, 'the new name');
  };
  const links = ({ remoteProjectId, remoteAccountId }: Record<string, unknown>) => [remoteProjectId, remoteAccountId];
  const before = links(recordOf('Moon'));
  await app.signIn(SECOND_EMAIL);
  await rename('Moon', 'Mine');
  await app.signIn();
  await rename('Mine', '달');
  await app.control.waitForRequests('PATCH /ai-workspace/projects/401');
  const sent = (await app.control.requests()).filter(({ method }) => method === 'PATCH');
  expect(sent.map(({ body }) => body)).toEqual(['{"name":"달","description":null}']);
  expect(links(recordOf('Moon'))).toEqual(before);
});

it('disconnects a project from the server, whose folder can be moved and opened again', async () => {
  writeFileSync(join(games, 'Moon/채널 1/hero.png'), 'picture');
  await openSettings('달');
  await button('Disconnect local project').click();
  await dialog().getByRole('button', { name: 'Disconnect local project' }).click();
  await dialog().waitFor({ state: 'detached' });
  expect(recordOf('Moon')).not.toHaveProperty('remoteProjectId');
  await openProjects();
  await card('달').waitFor({ state: 'detached' });

  renameSync(join(games, 'Moon'), join(app.folder, 'Moon'));
  app.answerFolderDialogs(join(app.folder, 'Moon'));
  await app.visit('/');
  await button('Open project folder').click();
  await app.page.waitForURL(/\/projects\/prj_/);
});

it('has every project after a power cut, and starts an import again that it has stopped', async () => {
  await startImport('Mars');
  const staged = () => readdirSync(games).find((name) => name.startsWith('.quorvel-import-'));
  await waitFor(() => staged() && existsSync(join(games, staged()!, '채널 5000')), 'the first channels');
  await app.kill();
  expect(staged()).toBeDefined();
  await setProjects(mars);
  await app.start();
  // The browser may not have stored the sign-in yet.
  await app.signIn();
  await openProjects();
  for (const name of ['Sky:Forge?', '달']) await card(name).waitFor();

  await startImport('Mars');
  await app.page.waitForURL(/\/projects\/prj_/);
  expect(readdirSync(games).sort()).toEqual(['Mars', 'SkyForge', 'SkyForge (2)']);
  expect(readdirSync(join(games, 'Mars')).sort()).toEqual(['.quorvel', '채널 6']);
});

it('deletes a project with its folder, but no folder that the user has made', async () => {
  // Links go with the folder, what they lead to stays.
  symlinkSync(join(app.folder, 'Moon'), join(games, 'SkyForge (2)/moon'));
  symlinkSync(join(app.folder, 'nowhere'), join(games, 'SkyForge (2)/nowhere'));
  const names = ['달', 'Sky:Forge?'];
  for (const name of names) {
    await openSettings(name);
    await button('Delete').click();
    await dialog().getByRole('button', { name: 'Delete local files' }).click();
    await dialog().waitFor({ state: 'detached' });
  }
  await openProjects();
  for (const name of names) await card(name).waitFor({ state: 'detached' });
  expect(readdirSync(games).sort()).toEqual(['Mars', 'SkyForge']);
  expect(readdirSync(join(app.folder, 'Moon')).sort()).toEqual(['Bosses', '채널 1', '채널 2', '채널 3']);
  expect(readFileSync(join(app.folder, 'Moon/채널 1/hero.png'), 'utf8')).toBe('picture');
});

it('goes on with a project that was deleted on the server from elsewhere', async () => {
  await openProjects();
  await createProject('Adrift');
  await app.page.waitForURL(/\/projects\/prj_/);
  const { remoteProjectId } = recordOf('Adrift');
  const pictures = () => savedFiles(join(games, 'Adrift/2d')).length;
  const paint = async (words: string) => {
    const before = pictures();
    const prompt = app.page.getByRole('textbox', { name: 'Prompt' });
    await prompt.fill(words);
    await waitFor(() => button(/^Generate - \d+$/).isEnabled(), 'the button');
    await prompt.press('Enter');
    await waitFor(() => pictures() > before, 'the picture');
  };
  await button('2D').click();
  await paint('A harbour in the mist');
  await app.call('quorvel:api', 'request', { method: 'DELETE', path: `/ai-workspace/projects/${remoteProjectId}` });
  await paint('A tower above the clouds');
  expect(recordOf('Adrift').remoteProjectId).not.toBe(remoteProjectId);
  expect(await app.control.requests('POST /plugins/art-generator')).toHaveLength(3);
});
