import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { lacks } from '../host/testing/lacks';
import { Application, keptRecord, waitFor } from './application';

// One project whose code is worked on from the first test to the last.
let app: Application;
let games: string;
let code: string;
let address: string;
/** The person's home folder: shells keep their history there. */
let home: string;

beforeAll(async () => {
  home = mkdtempSync(join(tmpdir(), 'quorvel-home-'));
  app = await Application.launch({ preparesAhead: true, env: { HOME: home } });
  const { folder } = await app.createProject();
  games = dirname(folder);
  code = join(folder, 'code-editor');
  address = `${app.page.url().split('?')[0]}?category=code-editor&plugin=code.godot`;
  await app.visit(address);
});
afterAll(async () => {
  await app?.close();
  rmSync(home, { recursive: true, force: true });
});

const button = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true }).first();
const dialogButton = (name: string) => app.page.getByRole('dialog').getByRole('button', { name, exact: true });
const editor = () => app.page.locator('.quorvel-editor__text');
const composer = () => app.page.getByRole('textbox', { name: 'Ask the code agent…' });
const read = (name: string) => (existsSync(join(code, name)) ? readFileSync(join(code, name), 'utf8') : null);

/** Whether the copies of what is unsaved hold this text. */
function isKept(text: string): boolean {
  const copies = join(app.userDataDir, 'unsaved');
  if (!existsSync(copies)) return false;
  const names = readdirSync(copies, { recursive: true, encoding: 'utf8' });
  const indexes = names.filter((name) => name.endsWith('index.json')).map((name) => keptRecord(join(copies, name)));
  return JSON.stringify(indexes).includes(text);
}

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

it('makes a file and saves what is written in it', async () => {
  const { page } = app;
  await button('New file').click();
  await page.keyboard.type('a.gd');
  await page.keyboard.press('Enter');
  await page.getByRole('tab', { name: 'a.gd' }).waitFor();
  await type('var speed\nvar speed_max\n');
  // Enter ends the line, though the word is suggested.
  await page.keyboard.type('s');
  await page.locator('.suggest-widget.visible').getByText('speed_max').waitFor();
  await page.keyboard.type('peed');
  await page.keyboard.press('Enter');
  await page.keyboard.press('Control+s');
  await waitFor(() => read('a.gd') === 'var speed\nvar speed_max\nspeed\n', 'the three lines');
  await page.keyboard.press('Control+a');
  await page.keyboard.insertText('var speed = 10\n');
  await page.getByText('Unsaved').first().waitFor();
  await page.keyboard.press('Control+s');
  await waitFor(() => read('a.gd') === 'var speed = 10\n', 'the saved file');
});

it('saves with Ctrl+S wherever the focus is, and lets people type after clicks on the open tab and on panels', async () => {
  const { page } = app;
  const tab = page.getByRole('tab', { name: /a\.gd/ });
  const places: Record<string, () => Promise<void>> = {
    'its own tab': () => tab.click(),
    'the chat': () => composer().click(),
    'the menu of a file': () => button('a.gd').click({ button: 'right' }),
    ...(!lacks.terminals && { 'the terminal': () => page.locator('.xterm-screen').first().click() }),
  };
  for (const [place, go] of Object.entries(places)) {
    await type(`# from ${place}\n`);
    await go();
    await page.keyboard.press('Control+s');
    await waitFor(() => read('a.gd')?.includes(`# from ${place}\n`), `the text saved from ${place}`);
  }
  await tab.click();
  await button('Hide bottom panel').click();
  await button('Show bottom panel').click();
  await page.keyboard.press('Control+a');
  await page.keyboard.insertText('var speed = 10\n');
  await page.keyboard.press('Control+s');
  await waitFor(() => read('a.gd') === 'var speed = 10\n', 'the saved file');
});

it.skipIf(lacks.unixPrograms)('takes what is pasted from the menu at a right click as it is', async () => {
  const { page } = app;
  const paste = async (text: string) => {
    await page.evaluate((text) => navigator.clipboard.writeText(text), text);
    await page.getByRole('menuitem', { name: 'Paste', exact: true }).click();
  };
  await button('New file').click();
  const name = page.getByRole('textbox', { name: 'New file' });
  await name.click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Select all', exact: true }).click();
  await name.click({ button: 'right' });
  await paste('new.txt');
  await waitFor(async () => (await name.inputValue()) === 'new.txt', 'the pasted name');
  await page.keyboard.press('Enter');
  await page.getByRole('tab', { name: 'new.txt' }).waitFor();

  await composer().click({ button: 'right' });
  const lines = '\n  <b>&amp;</b>\n\n한글 ';
  await paste(lines);
  await waitFor(async () => (await composer().inputValue()) === lines, 'the pasted lines');
  await page.keyboard.press('Control+z');
  await waitFor(async () => (await composer().inputValue()) === '', 'the empty composer');

  await page.locator('.xterm-screen').first().click({ button: 'right' });
  await paste('echo one > new.txt\necho two >> new.txt\n');
  await page.locator('.xterm-rows').getByText('echo two').first().waitFor();
  await page.keyboard.press('Enter');
  await waitFor(() => read('new.txt') === 'one\ntwo\n', 'both commands');
  await page.locator('.xterm-screen').first().click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Select all', exact: true }).click();
  await page.locator('.xterm-screen').first().click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Copy', exact: true }).click();
  expect(await page.evaluate(() => navigator.clipboard.readText())).toContain('echo two >> new.txt');
  await page.getByRole('button', { name: 'Close new.txt' }).click();
  rmSync(join(code, 'new.txt'));
});

it.skipIf(lacks.unixPrograms)('types nothing in a terminal, whose history holds what people typed', async () => {
  const { page } = app;
  const shown = (text: string) => page.locator('.xterm-rows:visible').getByText(text).first().waitFor();
  const enter = async (text: string) => {
    await page.keyboard.type(text);
    await page.keyboard.press('Enter');
  };
  writeFileSync(join(home, '.bashrc'), `read -p 'Load the tools? ' answer; echo "$answer, then"\n`);
  await button('New terminal').click();
  await shown('Load the tools?');
  // Coming back to the terminals gives them the focus.
  for (const name of ['Assets', 'Terminal']) await page.getByRole('tab', { name }).click();
  await enter('later');
  await shown('later, then');
  // Screen readers find the output as well.
  await page.getByRole('listitem').filter({ hasText: 'later, then' }).waitFor();
  await enter('exit');
  await shown('[Exit 0]');
  expect(readFileSync(join(home, '.bash_history'), 'utf8')).toBe('exit\n');
  await page.getByRole('button', { name: 'Close bash' }).last().click();
  rmSync(join(home, '.bashrc'));
});

it('lets the agent change a file that has unsaved edits, and keeps both', async () => {
  await type('var height = speed\n');
  await ask('Rename speed to pace in a.gd');
  await button('Compare changes').click();
  await button('Close comparison').click();
  // The editor's context menu has to survive the end of the comparison.
  await editor().getByText('height = speed').click({ button: 'right' });
  await app.page.getByRole('menuitem', { name: 'Copy', exact: true }).waitFor();
  await app.page.keyboard.press('Escape');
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

it('patches a source file as editors on Windows write it, and tells the agent what is in it', async () => {
  const source = `\uFEFFusing UnityEngine;\r\n\r\npublic class Hero : MonoBehaviour\r\n{\r\n${'    // 영웅\r\n'.repeat(50)}}\r\n`;
  writeFileSync(join(code, 'Hero.cs'), source);
  await button('Refresh files').click();
  await ask('Rename MonoBehaviour to Actor');
  await button('Approve Hero.cs').click();
  await waitFor(() => read('Hero.cs') !== source, 'the patched file');
  expect(read('Hero.cs')).toBe(source.replace('MonoBehaviour', 'Actor'));
  const sent = (await app.control.requests('POST /agent')).map(({ body }) => JSON.parse(body ?? ''));
  const { codeGraph } = sent.findLast(({ action }) => action === 'start').context;
  expect(codeGraph.file_index).toContain('Hero.cs');
  expect(codeGraph.graph.nodes.find(({ path }: { path: string }) => path === 'Hero.cs').symbols).toEqual([
    { name: 'Hero', kind: 'class', line: 3 },
  ]);
  expect(codeGraph.graph.external_dependencies).toEqual([{ name: 'UnityEngine', kind: 'namespace' }]);
});

it.skipIf(lacks.unixPrograms)('loses no output of a shell whose view is left', async () => {
  const { page } = app;
  await page.locator('.xterm-screen').first().click();
  await page.keyboard.type('seq 1 200000; touch ~/printed');
  await page.keyboard.press('Enter');
  await button('Home').click();
  await page.getByText('Explorer').waitFor({ state: 'detached' });
  await waitFor(() => existsSync(join(home, 'printed')), 'the end of the output');
  await page.goBack();
  const rows = page.locator('.xterm-rows > div');
  const numbers = await waitFor(async () => {
    const shown = (await rows.allTextContents()).map((row) => row.trim()).filter((row) => /^\d+$/.test(row));
    return shown.at(-1) === '200000' ? shown.map(Number) : null;
  }, 'the last line');
  expect(numbers).toEqual(numbers.map((_, index) => 200_001 - numbers.length + index));
});

describe('after a kill in the middle of a patch', () => {
  const names = Array.from({ length: 24 }, (_, index) => `level${String(index).padStart(2, '0')}.gd`);
  const before = `var gravity = 3\n${'# a long way down\n'.repeat(2000)}`;
  const after = before.replace('gravity', 'pull');
  let listed: string[];
  const approve = async () => {
    await button(`Approve ${names.at(-1)}`).waitFor();
    await app.page.evaluate(() => {
      for (const approve of document.querySelectorAll<HTMLElement>('[aria-label^="Approve level"]')) approve.click();
    });
  };

  beforeAll(async () => {
    writeFileSync(join(code, 'e.gd'), '# e\n');
    for (const name of names) writeFileSync(join(code, name), before);
    listed = readdirSync(code);
    await button('Refresh files').click();
    await button('e.gd').click();
    await editor().getByText('# e').waitFor();
    await type('var survivor = 1\n');
    await waitFor(() => isKept('survivor'), 'the copy');

    await ask('Rename gravity to pull');
    await approve();
    const end = Date.now() + 30_000;
    while (read(names[9]!) !== after && Date.now() < end) await setImmediate();
    await app.kill();
    // The tests above have covered preloading.
    app.preparesAhead = false;
    expect(new Set(names.map(read))).toEqual(new Set([before, after]));
    rmSync(join(code, 'e.gd'));
    await app.start();
    await app.visit(address);
  });

  it('has what was typed, though its file has gone', async () => {
    await app.page.getByRole('tab', { name: /Unsaved changes.*e\.gd.*no longer exists/ }).click();
    await editor().getByText('survivor').click();
    await app.page.keyboard.press('Control+s');
    await waitFor(() => read('e.gd') === '# e\nvar survivor = 1\n', 'the file');
    await app.page.getByText('Saved', { exact: true }).waitFor();
  });

  it('takes the patch back, and lets people approve it again', async () => {
    await waitFor(() => names.every((name) => read(name) === before), 'the files as they were');
    await approve();
    await waitFor(() => names.every((name) => read(name) === after), 'the whole patch');
    // Nothing is left of what was being written.
    expect(readdirSync(code)).toEqual(listed);
    for (const name of names) rmSync(join(code, name));
  });
});

it('shows the file and the layout again that a window was closed with', async () => {
  const splitter = () => app.page.getByRole('separator', { name: 'Resize file explorer' });
  await button('a.gd').click();
  await splitter().focus();
  await app.page.keyboard.press('ArrowRight');
  const width = await splitter().getAttribute('aria-valuenow');
  const layout = join(dirname(code), '.quorvel/plugins/code.godot/workspace.json');
  await waitFor(() => keptRecord<{ leftWidth: number }>(layout)?.leftWidth === Number(width), 'the saved layout');
  await app.page.close({ runBeforeUnload: true });
  await app.restart();
  await app.visit(address);
  await editor().getByText('height = pace').waitFor();
  await waitFor(async () => (await splitter().getAttribute('aria-valuenow')) === width, 'the layout');
});

it('says that the folder is away with its project, and goes on when it is back', async () => {
  const project = dirname(code);
  const openAnother = async () => {
    await app.visit(address.replace(/\?.*/, '?category=2d&plugin=image.artwork'));
    await app.page.getByRole('tab', { name: 'Workspace' }).waitFor();
  };
  await openAnother();
  await app.restart();
  await openAnother();
  const { page } = app;
  renameSync(project, `${project} away`);
  await app.visit(address);
  const notice = page.getByText(/^This folder is gone/);
  await notice.first().waitFor();
  renameSync(`${project} away`, project);
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await button('a.gd').waitFor();
  await editor().getByText('height = pace').waitFor();
  await waitFor(async () => (await notice.count()) === 0, 'the end of the notice');
});

it('keeps unsaved code whose folder is away, although the window is closed without saving', async () => {
  const project = dirname(code);
  await type('# only here\n');
  await waitFor(() => isKept('# only here'), 'the copy');
  renameSync(project, `${project} away`);
  const question = app.page.waitForEvent('dialog');
  await app.page.close({ runBeforeUnload: true });
  await Promise.all([app.page.waitForEvent('close'), (await question).accept()]);
  await app.restart();
  await app.visit(address);
  await app.page.getByText('This project could not be found.').waitFor();
  renameSync(`${project} away`, project);
  await app.page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await editor().getByText('# only here').waitFor();
});

it('leaves the width of the chat alone when the explorer is made narrower', async () => {
  const { page } = app;
  const widths = () =>
    page.locator('.code-workbench__side').evaluateAll((sides) => sides.map(({ clientWidth }) => clientWidth));
  const before = await page.evaluate(() => ({ width: innerWidth, height: innerHeight }));
  // Both sides are narrower than they would like to be.
  await page.setViewportSize({ width: 1120, height: 700 });
  const [explorer = 0, chat = 0] = await widths();
  const { x, y } = (await page.getByRole('separator', { name: 'Resize file explorer' }).boundingBox())!;
  await page.mouse.move(x, y + 200);
  await page.mouse.down();
  await page.mouse.move(x - 20, y + 200);
  await page.mouse.up();
  expect(await widths()).toEqual([explorer - 20, chat]);
  await page.setViewportSize(before);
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
  if (!lacks.terminals) await app.page.locator('.xterm-rows').getByText('Other').first().waitFor();
});
