import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { Application, waitFor } from './application';

// Each test goes on with the projects that the ones before it have left.
let app: Application;
let games: string;

const readJson = (...path: string[]) => JSON.parse(readFileSync(join(...path), 'utf8'));
const recordOf = (folder: string) => readJson(games, folder, '.quorvel/project.json');
const card = (name: string) => app.page.getByRole('button', { name: `Open ${name}`, exact: true });

async function openProjects(): Promise<void> {
  await app.page.goto(new URL('/projects', app.page.url()).href);
  await app.page.getByRole('heading', { name: 'Projects' }).waitFor();
}

beforeAll(async () => {
  app = await Application.launch();
  games = join(app.folder, '게임 games');
  mkdirSync(join(games, 'SkyForge'), { recursive: true });
  await app.signIn();
  await openProjects();
});
afterAll(() => app?.close());

it('x', async () => {
  const { page } = app;
  await page.getByRole('button', { name: 'New Project' }).first().click();
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('textbox').first().fill('Sky:Forge?');
  app.answerFolderDialogs(games);
  await dialog.getByRole('button', { name: 'Browse' }).click();
  await page.screenshot({ path: '/tmp/aud/1.png' });
  await dialog.getByRole('button', { name: 'Create Project' }).click();
  await page.waitForURL(/projects\/prj_/);
  await page.waitForTimeout(1500);
  await page.screenshot({ path: '/tmp/aud/2.png' });
  console.log(page.url(), readdirSync(games), recordOf('SkyForge (2)'));
  await openProjects();
  await page.waitForTimeout(1000);
  console.log(await page.locator('main').ariaSnapshot());
  await card('Sky:Forge?').click();
  await page.waitForTimeout(1000);
  console.log(page.url(), await page.locator('main').ariaSnapshot());
});
