import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { Application, waitFor } from './application';

// One project whose code is worked on from the first test to the last.
let app: Application;
let games: string;
let code: string;
let address: string;

beforeAll(async () => {
  app = await Application.launch();
  games = join(app.folder, 'games');
  code = join(games, 'Skyforge/code-editor');
  mkdirSync(games);
  await app.signIn();
  await app.page.goto(new URL('/projects', app.page.url()).href);
  await button('New Project').click();
  const dialog = app.page.getByRole('dialog');
  await dialog.getByRole('textbox').first().fill('Skyforge');
  app.answerFolderDialogs(games);
  await dialog.getByRole('button', { name: 'Browse' }).click();
  await dialog.getByText(join(games, 'Skyforge')).waitFor();
  await dialog.getByRole('button', { name: 'Create Project' }).click();
  await app.page.waitForURL(/\/projects\/prj_/);
  address = `${app.page.url().split('?')[0]}?category=code-editor&plugin=code.godot`;
  await app.page.goto(address);
});
afterAll(() => app?.close());

const button = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true }).first();
const dialogButton = (name: string) => app.page.getByRole('dialog').getByRole('button', { name, exact: true });
const editor = () => app.page.locator('.quorvel-editor__text');
const composer = () => app.page.getByRole('textbox', { name: 'Ask the code agent…' });
const read = (name: string) => (existsSync(join(code, name)) ? readFileSync(join(code, name), 'utf8') : null);

/** As somebody who writes at the end of the file. */
async function type(text: string): Promise<void> {
  await editor().click();
  await app.page.keyboard.press('Control+End');
  await app.page.keyboard.insertText(text);
}

async function ask(text: string): Promise<void> {
  await composer().fill(text);
  await button('Send').click();
}

it('makes a file, saves what is written in it, and shows it again after a restart', async () => {
  const { page } = app;
  await button('New file').click();
  await page.keyboard.type('a.gd');
  await page.keyboard.press('Enter');
  await page.locator('.monaco-editor.focused').waitFor();
  await page.keyboard.insertText('var speed = 10\n');
  await page.getByText('Unsaved').first().waitFor();
  await page.keyboard.press('Control+s');
  await waitFor(() => read('a.gd') === 'var speed = 10\n', 'the saved file');
  const layout = join(games, 'Skyforge/.quorvel/plugins/code.godot/workspace.json');
  await waitFor(() => existsSync(layout) && readFileSync(layout, 'utf8').includes('a.gd'), 'the remembered tab');
  await app.restart();
  await app.page.goto(address);
  await editor().getByText('speed = 10').waitFor();
});

it('lets the agent change a file that has unsaved edits, and keeps both', async () => {
  await type('var height = speed\n');
  await ask('Rename speed to pace in a.gd');
  await button('Approve a.gd').click();
  await dialogButton('Save & Apply').click();
  await app.page.getByText('Changes applied:').waitFor();
  expect(read('a.gd')).toBe('var pace = 10\nvar height = pace\n');
  await editor().getByText('height = pace').waitFor();
});

it('writes the approved changes of a patch together, once all are decided', async () => {
  const before = 'var depth = 3\n';
  for (const name of ['b.gd', 'c.gd', 'd.gd']) writeFileSync(join(code, name), before);
  await button('Refresh files').click();
  await button('d.gd').waitFor();
  await ask('Rename depth to rate in b.gd, c.gd and d.gd');
  await button('Approve b.gd').click();
  await button('Reject c.gd').click();
  expect(['b.gd', 'c.gd', 'd.gd'].map(read)).toEqual([before, before, before]);
  await button('Approve d.gd').click();
  await waitFor(() => read('d.gd') !== before, 'the last file');
  expect(['b.gd', 'c.gd', 'd.gd'].map(read)).toEqual(['var rate = 3\n', before, 'var rate = 3\n']);
});

it('loses no output of a shell whose view is left', async () => {
  const { page } = app;
  await page.locator('.xterm-screen').first().click();
  await page.keyboard.type('seq 1 200000');
  await page.keyboard.press('Enter');
  await button('Home').click();
  await page.getByText('Explorer').waitFor({ state: 'detached' });
  await new Promise((resolve) => setTimeout(resolve, 2000));
  await page.goBack();
  const rows = page.locator('.xterm-rows > div');
  const numbers = await waitFor(async () => {
    const shown = (await rows.allTextContents()).map((row) => row.trim()).filter((row) => /^\d+$/.test(row));
    return shown.at(-1) === '200000' ? shown.map(Number) : null;
  }, 'the last line');
  expect(numbers).toEqual(numbers.map((_, index) => 200_001 - numbers.length + index));
});

it('leaves every file whole when it is killed while a patch is applied', { timeout: 400_000 }, async () => {
  const names = ['k.gd', 'l.gd', 'm.gd'];
  const text = (name: string) => `var ${name} = 3\n${'# a line that makes the file large\n'.repeat(30_000)}`;
  for (const moment of [0, 20, 40, 60, 80, 110, 140, 180, 240, 320]) {
    for (const name of names) writeFileSync(join(code, name), text('depth'));
    await button('Refresh files').click();
    await button('m.gd').waitFor();
    await ask(`Rename depth to rate in k.gd, l.gd and m.gd`);
    for (const name of names) await button(`Approve ${name}`).click();
    await new Promise((resolve) => setTimeout(resolve, moment));
    await app.kill();
    for (const name of names) expect([text('depth'), text('rate')].indexOf(read(name) ?? '')).not.toBe(-1);
    await app.start();
    await app.page.goto(address);
  }
});

it('saves unsaved files into the old folder before another one is opened', async () => {
  const other = join(games, 'Other');
  mkdirSync(other);
  writeFileSync(join(other, 'other.gd'), '');
  await button('a.gd').click();
  await type('# last words\n');
  app.answerFolderDialogs(other);
  await button('Open working folder').click();
  const dialog = app.page.getByRole('dialog');
  await dialog.getByText('a.gd').first().waitFor();
  await dialog.getByRole('button', { name: 'Save', exact: true }).click();
  await button('other.gd').waitFor();
  expect(read('a.gd')).toMatch(/# last words\n$/);
  expect(readdirSync(other)).toEqual(['other.gd']);
  await app.page.locator('.xterm-rows').getByText('Other').first().waitFor();
});
