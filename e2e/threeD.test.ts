import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { drawPng } from '../renderer/sprite/testing/writeApng';
import { Application, waitFor } from './application';

// One model, from its picture on.
let app: Application;
let folder: string;

beforeAll(async () => {
  app = await Application.launch();
  const games = join(app.folder, 'games');
  folder = join(games, 'Skyforge');
  mkdirSync(games);
  await app.signIn();
  await app.page.goto(new URL('/projects', app.page.url()).href);
  await button('New Project').click();
  const dialog = app.page.getByRole('dialog');
  await dialog.getByRole('textbox').first().fill('Skyforge');
  app.answerFolderDialogs(games);
  await dialog.getByRole('button', { name: 'Browse' }).click();
  await dialog.getByText(folder).waitFor();
  await dialog.getByRole('button', { name: 'Create Project' }).click();
  await app.page.waitForURL(/\/projects\/prj_/);
  await app.page.goto(`${app.page.url().split('?')[0]}?category=3d&plugin=three_d.ai_maker`);
});
afterAll(() => app?.close());

const button = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true }).first();
const tab = (name: string) => app.page.getByRole('tab', { name, exact: true });
const generate = () => button(/^Generate - \d+$/);
const history = (): { id: string }[] => {
  const file = join(folder, '.quorvel/plugins/three_d.ai_maker/history.json');
  return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')).entries : [];
};
const models = () => (existsSync(join(folder, '3d')) ? readdirSync(join(folder, '3d')) : []);
const finished = () => app.page.getByText('Completed — recorded in the channel history.').waitFor({ timeout: 50_000 });

it('makes a model from a picture, shows it and saves it in the project', async () => {
  const { page, control } = app;
  await tab('Input').waitFor();
  expect(await tab('Remesh').isDisabled()).toBe(true);
  const picture = join(app.folder, 'hero.png');
  writeFileSync(picture, drawPng(64, 64, 1));
  await app.pickFiles('input[type=file][accept="image/*"]', [picture]);
  await control.planGeneration({ workChannelId: 9, messageId: 70 });
  await generate().click();
  await finished();
  await page.getByText('Loading model…').waitFor({ state: 'detached' });
  expect(await page.getByRole('alert').count()).toBe(0);
  await waitFor(() => models().length === 1, 'the saved model');
  expect(models()[0]).toMatch(/^GENERAL_3D_GENERATOR_[\d_-]+\.glb$/);
  expect(history()[0]?.id).toBe('msg_3d_70');
  const [sent] = await control.requests('POST /plugins/3d-generator');
  expect(sent?.parts?.map(({ name, text }) => (name === 'image' ? name : [name, text]))).toEqual([
    ['projectId', expect.stringMatching(/^\d+$/)],
    ['viewMode', 'single'],
    ['topology', 'quad'],
    'image',
  ]);
});

it('keeps the number of faces within what the topology allows', async () => {
  await tab('Remesh').click();
  await button('triangle').click();
  const faces = app.page.getByRole('spinbutton', { name: 'Face count' });
  await faces.fill('1000000');
  await button('quad').click();
  expect(await faces.inputValue()).toBe('150000');
  await button('triangle').click();
  expect(await faces.inputValue()).toBe('150000');
});

it('rigs the model and lets it walk', async () => {
  await tab('Rig').click();
  await generate().click();
  await finished();
  await waitFor(() => tab('Animation').isEnabled(), 'the rigged model');
  await tab('Animation').click();
  await app.page.locator('summary').nth(1).click();
  const walk = app.page.getByRole('button', { name: 'Walk', exact: true });
  await walk.click();
  await app.page.locator('summary').first().click();
  await waitFor(async () => (await walk.count()) === 1 && (await walk.isEnabled()), 'the finished animation');
  await walk.click();
  expect(await walk.getAttribute('aria-pressed')).toBe('true');
});
