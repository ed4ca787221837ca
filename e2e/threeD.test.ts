import { createHash } from 'node:crypto';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { drawPng } from '../renderer/sprite/testing/writeApng';
import { artFile } from '../service/generation/art';
import { Application, keptRecord, savedFiles, waitFor } from './application';

// One model, from its picture on.
let app: Application;
let folder: string;

beforeAll(async () => {
  app = await Application.launch();
  ({ folder } = await app.createProject());
  await app.control.setPace(0);
  // Without a graphics card each pixel of a moving model takes the processor's time.
  await app.page.setViewportSize({ width: 960, height: 640 });
  await app.visit(`${app.page.url().split('?')[0]}?category=3d&plugin=three_d.ai_maker`);
});
afterAll(() => app?.close());

const button = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true }).first();
const tool = (name: string) => app.page.getByRole('toolbar').getByRole('button', { name, exact: true });
const generate = () => button(/^Generate - \d+$/);
const choosePicture = () => app.pickFiles('input[type=file][accept="image/*"]', [join(app.folder, 'hero.png')]);
const history = () =>
  keptRecord<{ entries: { id: string; outputs: { url: string; localPath?: string }[] }[] }>(
    join(folder, '.quorvel/plugins/three_d.ai_maker/history.json'),
  )?.entries ?? [];
const models = () => savedFiles(join(folder, '3d'));
const finished = () => app.page.getByText('Completed — recorded in the channel history.').waitFor({ timeout: 50_000 });
const shown = () => app.page.getByText('Loading model…').waitFor({ state: 'detached' });
const canvas = () => app.page.locator('.viewport canvas');

/** What is drawn in every other of some frames, as shares of the view's height: how low it reaches, and where its middle is. */
function outlines(frames: number): Promise<{ bottom: number; middle: number }[]> {
  return canvas().evaluate(async (view: HTMLCanvasElement, frames) => {
    const { width, height } = view;
    const copy = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;
    const found = [];
    while (found.length < frames) {
      await new Promise(requestAnimationFrame);
      // Within the frame: afterwards the browser empties the canvas.
      await new Promise(requestAnimationFrame);
      copy.clearRect(0, 0, width, height);
      copy.drawImage(view, 0, 0);
      const { data } = copy.getImageData(0, 0, width, height);
      let [left, right, bottom] = [width, 0, 0];
      for (let pixel = 0; pixel < width * height; pixel += 1) {
        if ((data[pixel * 4 + 3] ?? 0) < 128) continue;
        left = Math.min(left, pixel % width);
        right = Math.max(right, pixel % width);
        bottom = Math.floor(pixel / width);
      }
      found.push({ bottom: bottom / height, middle: ((left + right) / 2 - width / 2) / height });
    }
    return found;
  }, frames);
}

it('makes a model from a picture, shows it and saves it in the project', async () => {
  const { page, control } = app;
  await tool('Input').waitFor();
  expect(await tool('Remesh').isDisabled()).toBe(true);
  const picture = join(app.folder, 'hero.png');
  writeFileSync(picture, drawPng(64, 64, 1));
  await choosePicture();
  await page.getByRole('img', { name: 'hero.png' }).waitFor();
  // What was chosen is sent, though another program has written into the file since.
  writeFileSync(picture, drawPng(64, 64, 2));
  await control.planGeneration({ workChannelId: 9, messageId: 70, hold: true });
  await generate().click();
  await page.locator('.production-panel__action').getByText('Generating 3D model…').waitFor();
  await waitFor(async () => {
    await control.release();
    return !(await page.getByText('Generating 3D model…').count());
  }, 'the end of the job');
  await finished();
  await page.getByText('Loading model…').waitFor({ state: 'detached' });
  expect(await app.alerts().count()).toBe(0);
  await waitFor(() => models().length === 1, 'the saved model');
  expect(models()[0]).toMatch(/^GENERAL_3D_GENERATOR_[\d_-]+\.glb$/);
  await waitFor(() => history()[0]?.id === 'msg_3d_70', 'its entry in the history');
  const [sent] = await control.requests('POST /plugins/3d-generator');
  expect(sent?.parts?.map(({ name, text }) => (name === 'image' ? name : [name, text]))).toEqual([
    ['projectId', expect.stringMatching(/^\d+$/)],
    ['viewMode', 'single'],
    ['topology', 'quad'],
    'image',
  ]);
});

it('starts afresh in a tool that is opened again', async () => {
  await button('lowpoly').click();
  await tool('Remesh').click();
  await tool('Input').click();
  expect(await button('quad').getAttribute('aria-pressed')).toBe('true');
  expect(await app.page.getByRole('img', { name: 'hero.png' }).count()).toBe(0);
  expect(await generate().isDisabled()).toBe(true);
});

it('keeps the number of faces within what the topology allows', async () => {
  const { page } = app;
  await tool('Remesh').click();
  await button('triangle').click();
  const faces = page.getByRole('spinbutton', { name: 'Face count' });
  await faces.fill('1000000');
  await button('quad').click();
  expect(await faces.inputValue()).toBe('150000');
  await button('triangle').click();
  expect(await faces.inputValue()).toBe('150000');
  await faces.fill('1234.6');
  await faces.press('Enter');
  expect(await faces.inputValue()).toBe('1235');
  await faces.click();
  await page.evaluate(() => {
    const { dataset } = document.body;
    addEventListener('wheel', () => setTimeout(() => (dataset.isTurned = 'true')), { once: true });
  });
  await waitFor(async () => {
    await page.mouse.wheel(0, 100);
    return page.locator('body[data-is-turned]').count();
  }, 'the turned wheel');
  expect(await faces.inputValue()).toBe('1235');
});

it('keeps the model in the view and for further work when it is converted', async () => {
  const { page, control } = app;
  const result = history()[0]?.outputs[0]?.url ?? '';
  await tool('Download').click();
  await shown();
  // Whoever saves it elsewhere gets it under its own name.
  await button('Download .glb').click();
  await page
    .getByRole('dialog')
    .getByText(models()[0] ?? '')
    .waitFor();
  await page.getByRole('radio', { name: 'Choose folder' }).click();
  await page.getByRole('dialog').getByText(result.replace(/^.*\//, ''), { exact: true }).waitFor();
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click();
  const before = await canvas().screenshot();
  const body = { workChannelId: 9, status: 'completed', result: result.replace(/[^/]+$/, 'robot.obj') };
  await control.answer({ method: 'POST', path: '/plugins/3d-generator/convert', body });
  await button('Convert .obj').dblclick();
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click();
  await button('Download .obj').waitFor();
  expect(await control.requests('POST /plugins/3d-generator/convert')).toHaveLength(1);
  expect(before.equals(await canvas().screenshot())).toBe(true);

  await tool('Remesh').click();
  await generate().click();
  const [remesh] = await control.waitForRequests('POST /plugins/3d-generator/remesh');
  expect(JSON.parse(remesh?.body ?? '{}').input).toBe(result);
  await finished();
});

it('stages four models and lets them be moved over the floor', async () => {
  const { page, control } = app;
  await tool('Input').click();
  await choosePicture();
  for (const messageId of [81, 82, 83]) {
    await control.planGeneration({ messageId });
    await generate().click();
    await waitFor(() => history()[0]?.id === `msg_3d_${messageId}`, 'another model');
    await finished();
  }
  await tool('Stage').click();
  const add = page.getByRole('button', { name: 'Add to Stage' });
  expect(await add.count()).toBe(5);
  const staged = page.locator('.maker-staged > button:first-child');
  for (let count = 1; count <= 4; count += 1) {
    await add.first().click();
    await waitFor(async () => (await staged.count()) === count, 'the staged model');
  }
  expect(await add.evaluateAll((all) => all.map((each) => (each as HTMLButtonElement).disabled))).toEqual([true]);
  const place = async () =>
    Promise.all(['X', 'Y', 'Z'].map((axis) => page.getByLabel(`${axis} position`).inputValue().then(Number)));
  const places = [];
  for (const row of await staged.all()) {
    await row.click();
    places.push(await place());
  }
  expect(places).toEqual([-2.25, -0.75, 0.75, 2.25].map((x) => [x, 0, 0]));

  await shown();
  await button('Fit all').click();
  // The pointer takes hold of what is drawn.
  await page.evaluate(() => new Promise(requestAnimationFrame));
  const { x, y, width, height } = (await canvas().boundingBox())!;
  // Half a model right of the middle stands the third.
  const drag = async () => {
    await page.mouse.move(x + width / 2 + height * 0.1, y + height / 2);
    await page.mouse.down();
    await page.mouse.move(x + width / 2 + height * 0.2, y + height * 0.6, { steps: 4 });
    await page.mouse.up();
  };
  await drag();
  await waitFor(async () => {
    const [x = 0, , z = 0] = await place();
    return x > 0.85 && z > 0.1;
  }, 'the new place');
  const moved = await place();
  expect(moved[1]).toBe(0);
  const before = await canvas().screenshot();
  await page.keyboard.down('Shift');
  await drag();
  await page.keyboard.up('Shift');
  await waitFor(async () => !before.equals(await canvas().screenshot()), 'the other view');
  expect(await place()).toEqual(moved);
});

it('keeps an order for the model that it was prepared for, whatever is made meanwhile', async () => {
  const { page, control } = app;
  await tool('Input').click();
  await choosePicture();
  await control.planGeneration({ messageId: 90, hold: true });
  await generate().click();
  await tool('History').click();
  await page.locator('.maker-tile:enabled').last().click();
  await tool('Texture').click();
  await choosePicture();
  await waitFor(async () => {
    await control.release();
    return history()[0]?.id === 'msg_3d_90';
  }, 'the new model');
  await generate().click();
  const [texture] = await control.waitForRequests('POST /plugins/3d-generator/texture');
  const source = history().find(({ id }) => id === 'msg_3d_70');
  expect(texture?.parts?.find(({ name }) => name === 'input')?.text).toBe(source?.outputs[0]?.url);
  await finished();
});

it('shows a failed job once, and lets people try again', async () => {
  const { page, control } = app;
  await tool('Input').click();
  await choosePicture();
  await control.planGeneration({ outcome: 'failed' });
  await generate().click();
  await page.getByRole('alert').getByText('The generation ended as planned: failed.').waitFor();
  expect(await generate().isEnabled()).toBe(true);

  // The service hasn't taken it: nothing keeps people from the next try.
  const busy = { message: 'Too many models are being made.' };
  await control.answer({ method: 'POST', path: '/plugins/3d-generator', status: 503, body: busy });
  await generate().click();
  await page.getByRole('alert').getByText(busy.message).waitFor();
  await tool('History').click();
  await waitFor(async () => (await page.locator('.maker-tile:disabled').count()) === 2, 'both failures');
  // Nothing has failed with another model.
  await page.locator('.maker-tile:enabled').first().click();
  await tool('Input').click();
  expect(await page.getByText(busy.message).count()).toBe(0);
});

it('shows where several models are in one window, and asks before it deletes some', async () => {
  const { page } = app;
  await tool('History').click();
  const tiles = page.locator('.maker-tile:enabled');
  const count = await tiles.count();
  await button('Manage history').click();
  await tiles.first().click();
  await tiles.nth(1).click();
  await button('Download selected').click();
  await button('Manage history').click();
  expect(app.revealedFiles()).toHaveLength(1);
  await tiles.first().click();
  const ask = async (answer: string) => {
    await button('Delete selected').click();
    await page.getByRole('dialog').getByRole('button', { name: answer, exact: true }).click();
    await page.getByRole('dialog').waitFor({ state: 'detached' });
  };
  await ask('Cancel');
  expect(await tiles.count()).toBe(count);
  await ask('Delete');
  await waitFor(async () => (await tiles.count()) === count - 1, 'the shorter history');
  expect(await page.locator('.maker-tile:focus').count()).toBe(1);
});

it('rigs the model and lets it walk on the spot', async () => {
  const { page, control } = app;
  await tool('Rig').click();
  await generate().click();
  await finished();
  await waitFor(() => tool('Animation').isEnabled(), 'the rigged model');
  // Another click on the same place would buy a new model.
  expect(await tool('Input').getAttribute('aria-pressed')).toBe('true');
  expect(await generate().isDisabled()).toBe(true);
  await tool('Animation').click();
  await page.locator('summary').nth(1).click();
  const walk = page.getByRole('button', { name: 'Walk', exact: true });
  await control.planGeneration({ hold: true });
  await walk.press('Enter');
  await page.locator('summary:focus').press('Enter');
  await page.getByText('Walk Generating…').waitFor();
  expect(await walk.count()).toBe(0);
  await waitFor(async () => {
    await control.release();
    return (await walk.count()) === 1;
  }, 'the finished animation');
  await finished();
  await button('Grid').click();
  await page.getByRole('combobox', { name: 'Camera view' }).click();
  await page.getByRole('option', { name: 'Front' }).click();
  await walk.click();
  expect(await walk.getAttribute('aria-pressed')).toBe('true');
  await shown();
  const end = (name: string) => button(`View ${name}`).evaluate(({ style }) => `${style.left} ${style.top}`);
  await waitFor(async () => (await end('+Z')) === (await end('-Z')), 'the view from the front');
  // Front and upright, the view shows 4.14 units of height around 0.6.
  const floor = 0.5 + 0.6 / 4.142;
  const steps = await outlines(24);
  expect(new Set(steps.map(({ bottom }) => bottom)).size).toBeGreaterThan(1);
  for (const { bottom, middle } of steps) {
    expect(Math.abs(middle)).toBeLessThan(0.02);
    // The sole is a little lower than the toes.
    expect(bottom).toBeGreaterThan(floor - 0.005);
    expect(bottom).toBeLessThan(floor + 0.025);
  }
});

it('takes a picture from another plugin, and makes a model from what people have retouched', async () => {
  const { page, control } = app;
  await app.visit(`${page.url().split('?')[0]}?category=2d&plugin=image.artwork`);
  await page.getByRole('textbox', { name: 'Prompt' }).fill('A lantern keeper');
  await generate().click();
  await page.getByRole('img', { name: 'Saved locally' }).waitFor();
  const [picture = ''] = savedFiles(join(folder, '2d'));
  const retouched = drawPng(80, 64, 3);
  writeFileSync(join(folder, '2d', picture), retouched);
  await page.getByRole('combobox', { name: 'Use in' }).click();
  await page.getByRole('option', { name: 'AI 3D maker' }).click();
  // Its name is another one until the service lists it.
  await page.getByRole('img', { name: /\.png$/ }).waitFor();
  await waitFor(() => generate().isEnabled(), 'the button');
  await control.clearRequests();
  const newest = history()[0]?.id;
  await generate().click();
  const [sent] = await control.waitForRequests('POST /plugins/3d-generator');
  const sha256 = createHash('sha256').update(retouched).digest('hex');
  expect(sent?.parts?.find(({ name }) => name === 'image')).toMatchObject({ sha256 });
  await waitFor(() => history()[0]?.id !== newest, 'the saved model');
});

it('shows and copies a model as another program has left it, and never writes into its file', async () => {
  const { page, control } = app;
  await shown();
  const file = join(folder, '3d', basename(history()[0]!.outputs[0]!.localPath!));
  const retouched = readFileSync(artFile('models/treasure-chest.glb'));
  const copies = join(app.folder, 'copies');
  mkdirSync(copies);
  app.answerFolderDialogs(copies);
  for (const left of [Buffer.from('version https://git-lfs.example/spec/v1'), retouched]) {
    writeFileSync(file, left);
    await control.clearRequests();
    await button('Sound').click();
    await page.getByRole('textbox').first().waitFor();
    await page.goBack();
    await tool('Download').click();
    await shown();
    expect(await app.alerts().count()).toBe(0);
    expect(readFileSync(file).equals(left)).toBe(true);
  }
  expect((await control.requests()).filter(({ path }) => path.endsWith('.glb'))).toEqual([]);
  await button('Download .glb').click();
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('radio', { name: 'Choose folder' }).click();
  await dialog.getByRole('button', { name: 'Browse' }).click();
  await dialog.getByText(copies).waitFor();
  await dialog.getByRole('button', { name: 'Save', exact: true }).click();
  await dialog.waitFor({ state: 'detached' });
  expect(savedFiles(copies).map((name) => readFileSync(join(copies, name)).equals(retouched))).toEqual([true]);
});
