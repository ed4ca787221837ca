import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { PNG } from 'pngjs';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { type Application, savedFiles, waitFor } from './application';
import { MediaProject } from './mediaProject';

let app: Application;
let media: MediaProject;

beforeAll(async () => {
  media = await MediaProject.start();
  app = media.app;
});
afterAll(() => app?.close());

const status = (text: string) => app.page.locator('.sprite-status').getByText(text).waitFor();
const plugin = (name: string) => app.page.getByRole('button', { name, exact: true }).first();

/** The copy of what isn't saved, as far as it is on the disk. */
function unsavedCopy(): { pictures: { parts: { x: number }[] }[] } | null {
  try {
    const folder = join(app.userDataDir, 'unsaved');
    const [work = ''] = readdirSync(folder);
    return JSON.parse(readFileSync(join(folder, work, 'index.json'), 'utf8'));
  } catch {
    return null;
  }
}

it('has what was drawn and moved when it is killed, until people let it go', async () => {
  const { keyboard, mouse } = app.page;
  await media.openPlugin('image.artwork');
  await media.generate('A knight who wants to be edited');
  await waitFor(() => media.results().length === 1, 'a picture to hand over');

  await plugin('Sprite Editor').click();
  await media.button('New blank 64×64').click();
  const stage = (await app.page.locator('.editor__middle canvas').first().boundingBox())!;
  const [x, y] = [stage.x + stage.width / 2, stage.y + stage.height / 2];
  const drag = async (fromX: number, fromY: number, toX: number, toY: number) => {
    await mouse.move(fromX, fromY);
    await mouse.down();
    await mouse.move(toX, toY, { steps: 3 });
  };
  await mouse.click(x, y);
  await keyboard.press('m');
  await drag(x - 50, y - 50, x + 50, y + 50);
  await mouse.up();
  await keyboard.press('v');
  await mouse.click(x, y);
  const lifted = await waitFor(() => unsavedCopy()?.pictures[0]?.parts[1], 'a copy with the pixels that float');
  // Somebody agrees to leave for where the window doesn't go: the work is still open.
  const question = app.page.waitForEvent('dialog');
  await app.page.evaluate(() => void setTimeout(() => location.assign('https://elsewhere.test/')));
  await (await question).accept();
  for (let moves = 0; moves < 7; moves += 1) await keyboard.press('ArrowRight');
  await waitFor(() => unsavedCopy()?.pictures[0]?.parts[1]?.x === lifted.x + 7, 'a copy with their new place');
  const kept = () => readdirSync(join(app.userDataDir, 'unsaved'), { recursive: true }).length;
  await waitFor(() => kept() === 4, 'the folder of the copy with its index and both pieces');
  await keyboard.press('b');
  await drag(x - 100, y + 100, x + 100, y + 100);
  await app.kill();

  await app.start();
  await app.signIn();
  await media.openPlugin('image.artwork');
  // Something else asks for its place.
  await app.page.getByRole('combobox', { name: 'Use in' }).first().click();
  await app.page.getByRole('option', { name: 'Sprite Editor' }).click();
  await app.page.getByRole('dialog').getByText('Discard unsaved changes?').waitFor();
  await status('Restored local draft "Untitled sprite".');
  await app.page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click();
  await app.page.getByRole('tab', { name: 'Export', exact: true }).click();
  await media.button('APNG animation (.png)').click();
  const folder = join(media.folder, 'sprite-editor');
  await waitFor(() => savedFiles(folder).length === 1, 'the exported picture');
  const { data, width } = PNG.sync.read(readFileSync(join(folder, 'Untitled sprite.png')));
  const painted = [];
  for (let row = 20; row < 40; row += 1)
    for (let column = 0; column < width; column += 1) {
      if (data[(row * width + column) * 4 + 3]) painted.push([column, row]);
    }
  expect(painted).toEqual([31, 32].flatMap((row) => [38, 39].map((column) => [column, row])));

  await plugin('2D').click();
  await app.page.getByRole('button', { name: 'Leave without saving' }).click();
  await app.page.getByRole('tab', { name: 'Workspace' }).waitFor();
  await waitFor(() => unsavedCopy() === null, 'the end of the copy');
  await plugin('Sprite Editor').click();
  await app.page.getByText('No sprite loaded').waitFor();
});
