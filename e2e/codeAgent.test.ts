import { appendFileSync, cpSync, mkdirSync, mkdtempSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { lacks } from '../host/testing/lacks';
import { removeFolder } from '../scripts/removeFolder.mjs';
import { writeStandInRuntimes } from '../scripts/standInRuntimes.mjs';
import { Application, waitFor } from './application';

// A game of the usual size, whose engine and other programs work in its folder as well.
const installation = mkdtempSync(join(tmpdir(), 'quorvel-installation-'));
let app: Application;
let code: string;
let otherProgram: NodeJS.Timeout;

/** The application, with an engine beside it. */
function install(): void {
  const checkout = dirname(dirname(fileURLToPath(import.meta.url)));
  const own = ['build/host', 'resources/connection-error.html', 'resources/product-config.json', 'package.json'];
  for (const name of own) {
    cpSync(join(checkout, name), join(installation, name), { recursive: true });
  }
  for (const name of ['dist', 'node_modules']) symlinkSync(join(checkout, name), join(installation, name), 'junction');
  writeStandInRuntimes(join(installation, 'resources'));
}

function write(path: string, text: string): void {
  mkdirSync(dirname(join(code, path)), { recursive: true });
  writeFileSync(join(code, path), text);
}
const read = (path: string) => readFileSync(join(code, path), 'utf8');
const button = (name: string) => app.page.getByRole('button', { name, exact: true }).first();

beforeAll(async () => {
  install();
  app = await Application.launch({ installation });
  const { folder } = await app.createProject();
  code = join(folder, 'code-editor');
  for (let index = 0; index < 300; index += 1) {
    write(`scripts/units/unit${index}.gd`, `var health_${index} = 10\n`);
    write(`scripts/units/unit${index}.gd.uid`, 'uid://');
  }
  for (let index = 0; index < 1100; index += 1) {
    write(`art/set${index % 4}/${index}.png`, '');
    write(`art/set${index % 4}/${index}.png.import`, '');
  }
  write('project.godot', '');
  write('player.gd', 'var stamina = 3\n');
  write('scripts/units/hud.gd', 'func show(player):\n\tprint(player.stamina)\n');
  write('speed.gd', 'var speed = 10\n');
  otherProgram = setInterval(() => appendFileSync(join(code, 'game.txt'), `${new Date()}\n`), 1000);
  await app.visit(`${app.page.url().split('?')[0]}?category=code-editor&plugin=code.godot`);
});
afterAll(async () => {
  clearInterval(otherProgram);
  await app?.close();
  await removeFolder(installation);
});

/** As somebody who writes at the end of a file. */
async function type(name: string, text: string): Promise<void> {
  await button(name).click();
  await app.page.locator('.quorvel-editor__text').click();
  await app.page.keyboard.press('Control+End');
  await app.page.keyboard.insertText(text);
}

it.skipIf(lacks.unixPrograms)(
  'changes scripts among all that lies there, whatever is saved before it is approved',
  async () => {
    const { page } = app;
    await page.getByRole('textbox', { name: 'Ask the code agent…' }).fill('Rename stamina to endurance');
    await button('Send').click();
    await button('Approve player.gd').waitFor();
    await button('Collapse folders').click();
    // People go on working, also in a file that the agent changes.
    for (const name of ['speed.gd', 'player.gd']) {
      await type(name, '# fast\n');
      await page.keyboard.press('Control+s');
      await waitFor(() => read(name).includes('fast'), 'the saved file');
    }
    const log = read('game.txt');
    await waitFor(() => read('game.txt') !== log, 'the other program');
    await button('Approve player.gd').click();
    await button('Approve scripts/units/hud.gd').click();
    await page.getByRole('status').getByText('The changes were applied.').waitFor({ state: 'attached' });
    expect(read('player.gd')).toBe('var endurance = 3\n# fast\n');
    expect(read('scripts/units/hud.gd')).toContain('player.endurance');
  },
);

it('goes on with the answer to a question, however often the service tells it', async () => {
  const { page } = app;
  await page.getByRole('textbox', { name: 'Ask the code agent…' }).fill('Write a player script called hud');
  await button('Send').click();
  await page.getByRole('button', { name: /^Write .* beside it$/ }).click();
  await page.getByRole('button', { name: 'Continue', exact: true }).click();
  await page.getByRole('button', { name: /^Approve .*hud_2\.gd$/ }).waitFor();
  expect(await page.getByText('What should I do?').count()).toBe(1);
});

it.skipIf(lacks.unixPrograms)('renames a symbol in a file with unsaved edits while the chat is hidden', async () => {
  const { page } = app;
  await button('Hide chat').click();
  await type('speed.gd', '# mine\n');
  await page.keyboard.press('Control+Home');
  for (let step = 0; step < 5; step += 1) await page.keyboard.press('ArrowRight');
  const name = page.locator('.rename-input');
  await waitFor(async () => {
    // The engine may still be starting.
    await page.keyboard.press('F2');
    const isShown = name.waitFor({ timeout: 2000 });
    return isShown.then(
      () => true,
      () => false,
    );
  }, 'the field for the new name');
  await name.fill('pace');
  await page.keyboard.press('Enter');
  await button('Approve').click();
  await button('Apply approved changes').click();
  await page.getByRole('dialog').getByRole('button', { name: 'Save & Apply' }).click();
  await waitFor(() => read('speed.gd') === 'var pace = 10\n# fast\n# mine\n', 'the renamed symbol');
  await button('Show chat').click();
  await page.getByText('Changes applied:').waitFor();
});
