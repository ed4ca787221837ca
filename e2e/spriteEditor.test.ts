import { readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { PNG } from 'pngjs';
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest';
import { writeApng } from '../renderer/sprite/testing/writeApng';
import { DEMO_EMAIL, DEMO_PASSWORD } from '../service/seed';
import { Application, savedFiles, waitFor } from './application';

let app: Application;
let projects: Record<'first' | 'second', { id: string; folder: string }>;

beforeAll(async () => {
  app = await Application.launch();
  projects = { first: await app.createProject('Skyforge'), second: await app.createProject('Moonfall') };
});
afterAll(() => app?.close());
beforeEach(async () => {
  await app.visit(editorAddress('first'));
  await button('File').waitFor();
});
afterEach(leaveEditor);

const button = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true }).first();
const status = () => app.page.locator('.sprite-status');
const saved = () => savedFiles(join(projects.first.folder, 'sprite-editor'));

const editorAddress = (project: 'first' | 'second') =>
  `/projects/${projects[project].id}?category=sprite-editor&plugin=sprite.sprite_editor`;

/** Discards what was drawn. */
async function leaveEditor(): Promise<void> {
  const leave = button('Leave without saving');
  const home = app.page.getByRole('main', { name: 'Home', exact: true });
  await button('Home').click();
  await leave.or(home).waitFor();
  if (await leave.isVisible()) await leave.click();
  await home.waitFor();
}

async function chooseInMenu(menu: string, item: string): Promise<void> {
  await button(menu).click();
  await app.page.getByRole('menuitem', { name: item }).click();
}

const panel = (name: string) => app.page.getByRole('tab', { name, exact: true }).click();

async function importFile(name: string, bytes: Uint8Array): Promise<void> {
  writeFileSync(join(app.folder, name), bytes);
  await app.pickFiles('input[type=file][accept*=gif]', [join(app.folder, name)]);
}

async function paintMiddle(): Promise<void> {
  const stage = app.page.locator('.editor__middle canvas').first();
  const box = (await stage.boundingBox())!;
  await app.page.keyboard.press('b');
  await app.page.mouse.click(box.x + box.width / 2, box.y + box.height / 2);
}

/** Four by four blocks of one color each, from the third column on. */
function drawUpscaled(side: number): PNG {
  const picture = new PNG({ width: side, height: side });
  for (let y = 0; y < side; y += 1)
    for (let x = 0; x < side; x += 1) {
      const value = Math.floor((x + 2) / 4) * 71 + Math.floor(y / 4) * 37;
      picture.data.set([value % 256, (value * 3) % 256, (value * 7) % 256, 255], (y * side + x) * 4);
    }
  return picture;
}

it('exports what was drawn as a sheet, and says so when it can not', async () => {
  await chooseInMenu('File', 'New blank 64×64');
  await paintMiddle();
  await panel('Export');
  const stage = app.page.locator('.canvas-stage');
  const place = await stage.boundingBox();
  await button('Sprite sheet (.png + .json)').click();
  await app.page.getByText('Saved Untitled sprite_sheet.json to the channel folder').waitFor();
  // Whoever goes on drawing meets the pixels where they were.
  expect(await stage.boundingBox()).toEqual(place);
  await waitFor(() => saved().length === 2, 'the sheet and its description');
  const folder = join(projects.first.folder, 'sprite-editor');
  const sheet = PNG.sync.read(readFileSync(join(folder, 'Untitled sprite_sheet.png')));
  expect([sheet.width, sheet.height]).toEqual([68, 68]);
  const painted: number[][] = [];
  for (let y = 0; y < 68; y += 1)
    for (let x = 0; x < 68; x += 1) {
      const color = sheet.data.subarray((y * 68 + x) * 4).subarray(0, 4);
      if (color[3]) painted.push([x, y, ...color]);
    }
  const ink = [0xe8, 0xee, 0xf8, 255];
  expect(painted).toEqual([33, 34].flatMap((y) => [33, 34].map((x) => [x, y, ...ink])));
  const told = JSON.parse(readFileSync(join(folder, 'Untitled sprite_sheet.json'), 'utf8'));
  expect(JSON.stringify(told)).toContain('"sheetRect":{"x":2,"y":2,"w":64,"h":64}');

  // A file stands where the folder should be.
  renameSync(folder, `${folder} away`);
  writeFileSync(folder, '');
  await button('Metadata only (.json)').click();
  await status().getByText('Export failed:').waitFor();
  rmSync(folder);
});

it('finds the grid of upscaled art, and cleans up many frames as one step', async () => {
  const { page } = app;
  await importFile('blocks.png', PNG.sync.write(drawUpscaled(64)));
  await panel('Fix');
  await page.getByLabel('Re-staircase blurred edges').check();
  await button('Grid snap').click();
  await page.getByText('Detected 4x upscale (phase 2, 0).').waitFor();

  const whole = { x: 0, y: 0, width: 24, height: 24, dispose: 0, blend: 0 };
  await importFile('noise.png', await writeApng(24, [whole, whole, whole]));
  await page.getByText('24×24', { exact: true }).waitFor();
  const before = saved().length;
  const exportAnimation = async (times: number) => {
    await panel('Export');
    await button('APNG animation (.png)').click();
    await waitFor(() => saved().length === before + times, 'the exported animation');
    await status().getByText('Exported APNG.').waitFor();
  };
  await exportAnimation(1);
  await panel('Fix');
  await page.getByLabel('Harden the semi-transparent fringe').check();
  await button('All (3)').click();
  await button('Apply to 3 frames').click();
  await status().getByText('Cleanup applied to 3 frame(s)').waitFor();
  await exportAnimation(2);
  await page.keyboard.press('Control+z');
  await exportAnimation(3);
  const [original, cleaned, restored] = ['noise.png', 'noise (2).png', 'noise (3).png'].map((name) =>
    readFileSync(join(projects.first.folder, 'sprite-editor', name)),
  );
  expect(cleaned!.equals(original!)).toBe(false);
  expect(restored!.equals(original!)).toBe(true);
});

it('shows pixels sharp where the display is scaled', async () => {
  const { page } = app;
  const dots = new PNG({ width: 32, height: 32 });
  for (let at = 0; at < 32 * 32; at += 1) dots.data.set([(at + (at >> 5)) % 2 ? 255 : 0, 0, 0, 255], at * 4);
  await importFile('dots.png', PNG.sync.write(dots));
  await page.getByText('32×32', { exact: true }).waitFor();
  const devtools = await page.context().newCDPSession(page);
  // In these sizes the stage ends within a pixel of the screen.
  for (const [width, height, deviceScaleFactor] of [
    [1443, 903, 1.25],
    [1440, 900, 1.75],
  ] as const) {
    const screen = { width, height, deviceScaleFactor, mobile: false };
    await devtools.send('Emulation.setDeviceMetricsOverride', screen);
    await page.keyboard.press('0');
    const stage = (await page.locator('.canvas-stage').boundingBox())!;
    // Between the guides over the picture.
    const [left, top] = [stage.x + stage.width / 2 - 150, stage.y + stage.height / 2 - 150].map((at) =>
      Math.round(at * deviceScaleFactor),
    ) as [number, number];
    const colors = async () => {
      const { data } = await devtools.send('Page.captureScreenshot');
      const shot = PNG.sync.read(Buffer.from(data, 'base64'));
      const seen = new Set<number>();
      for (let y = top; y < top + 100; y += 1)
        for (let x = left; x < left + 100; x += 1) seen.add(shot.data.readUInt32BE((y * shot.width + x) * 4));
      return seen;
    };
    await waitFor(async () => (await colors()).size === 2, `nothing but two colors at ${deviceScaleFactor}`, 5000);
  }
  await devtools.send('Emulation.clearDeviceMetricsOverride');
  await devtools.detach();
});

it('leaves the keys to the tools after a click, and moves frames by key', async () => {
  const { page } = app;
  await button('New blank 64×64').click();
  await paintMiddle();
  await button('Duplicate').click();
  const frames = page.locator('.sprite-frame');
  await frames.nth(1).click();
  // Enter plays: it presses neither "Duplicate" nor the frame again.
  await page.keyboard.press('Enter');
  const playing = page.locator('.sprite-frame[data-playing]');
  await playing.waitFor();
  await page.keyboard.press('Escape');
  expect(await frames.count()).toBe(2);

  const durationBelow = frames.nth(1).getByTitle('Frame duration');
  await durationBelow.dblclick();
  await page.keyboard.type('90');
  await page.keyboard.press('Enter');
  await durationBelow.getByText('90ms').waitFor();
  await page.keyboard.press('Enter');
  await playing.waitFor();
  await page.keyboard.press('Escape');
  // Playing may have stopped at the other frame.
  await frames.nth(1).click();

  // A tool's key, while the keyboard writes Korean.
  await panel('Frame');
  const duration = page.getByLabel('Duration (ms)');
  await duration.click();
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Input.imeSetComposition', { text: 'ㅠ', selectionStart: 1, selectionEnd: 1 });
  await devtools.send('Input.insertText', { text: 'ㅠ' });
  await devtools.detach();
  expect([await duration.inputValue(), await durationBelow.innerText()]).toEqual(['90', '90ms']);

  await chooseInMenu('View', 'Fit to screen');
  await page.keyboard.press('ArrowDown');
  expect(await page.getByLabel('Y', { exact: true }).inputValue()).toBe('1');

  await button('Frame 2').focus();
  await page.keyboard.press('Control+Shift+PageUp');
  await button('Frame 1').and(page.locator(':focus')).waitFor();
  await page.keyboard.press('Control+z');
  await status().getByText('Undo: Reorder frame').waitFor();
});

it('keeps what is painted in one project while the import of another goes on', async () => {
  const { page } = app;
  // A slow disk: the file's content comes when the test asks for it.
  const disk = await page.evaluateHandle(() => {
    const read = Blob.prototype.arrayBuffer;
    const disk = { answer: () => {} };
    const answered = new Promise<void>((resolve) => {
      disk.answer = resolve;
    });
    Blob.prototype.arrayBuffer = function () {
      Blob.prototype.arrayBuffer = read;
      return answered.then(() => read.call(this));
    };
    return disk;
  });
  await importFile('blocks.png', PNG.sync.write(drawUpscaled(64)));
  await status().getByText('Importing blocks.png…').waitFor();
  // Within the page, as a link does: loading it anew would end the import.
  await app.visit(editorAddress('second'));
  await page.getByText('Moonfall').first().waitFor();
  await chooseInMenu('File', 'New blank 64×64');
  await paintMiddle();
  const working = page.getByText('Working…');
  await working.waitFor();
  await disk.evaluate(({ answer }) => answer());
  await working.waitFor({ state: 'hidden' });
  expect(await page.getByLabel('Project name — used for exported file names').inputValue()).toBe('Untitled sprite');
});

it('saves to the history again and again, and asks before unsaved work is left', async () => {
  const whole = { x: 0, y: 0, width: 24, height: 24, dispose: 0, blend: 0 };
  await importFile('walk.png', await writeApng(24, [whole, whole, whole]));
  await app.page.getByText('24×24').waitFor();

  // The wheel scrolls the panel, and leaves the focused number as it is.
  await panel('Frame');
  const duration = app.page.getByLabel('Duration (ms)');
  const given = await duration.inputValue();
  await duration.click();
  await app.page.mouse.wheel(0, 300);
  const scrolled = () => app.page.locator('.rightpanel__body').evaluate((body) => body.scrollTop > 0);
  await waitFor(scrolled, 'the panel to scroll');
  expect(await duration.inputValue()).toBe(given);

  const before = saved().length;
  await paintMiddle();
  await panel('Meta');
  await app.page.getByRole('textbox', { name: 'Notes' }).fill('Left foot');
  await button('Add').click();
  await panel('Export');
  await button('4×').click();
  await panel('History');
  for (const times of [1, 2]) {
    await button('Save to history').click();
    await waitFor(() => saved().length === before + 3 * times, 'three more files');
    await status().getByText('Edited sheet added to history').waitFor();
  }
  expect(saved().filter((name) => name.startsWith('walk'))).toEqual([
    'walk (2).png',
    'walk.png',
    'walk_sheet (2).json',
    'walk_sheet (2).png',
    'walk_sheet.json',
    'walk_sheet.png',
  ]);
  const history = join(projects.first.folder, '.quorvel/plugins/sprite.sprite_editor/history.json');
  const entries = await waitFor(() => {
    const stored: { id: string; outputs: unknown[] }[] = JSON.parse(readFileSync(history, 'utf8')).entries;
    return stored.length === 2 ? stored : null;
  }, 'both entries of the history');
  const edit = [expect.stringMatching(/^edit_/), 2];
  expect(entries.map(({ id, outputs }) => [id, outputs.length])).toEqual([edit, edit]);

  await button('Home').click();
  await app.page.getByRole('dialog').getByText('Leave Sprite Editor?').waitFor();
  await button('Leave without saving').click();
  await app.page.getByRole('main', { name: 'Home', exact: true }).waitFor();
  // Nothing is lost: not even what a picture can't hold.
  await app.visit(`/projects/${projects.first.id}?category=2d&plugin=image.artwork`);
  const recent = app.page.getByRole('complementary', { name: 'Category history' });
  await recent.getByText('Sprite Editor').first().click();
  await status().getByText('Loaded "walk').waitFor();
  await panel('History');
  await app.page.getByTitle('Load into the editor').first().click();
  await status().getByText('Loaded "walk (2).png" from history.').waitFor();
  await app.page.getByText('24×24').waitFor();
  await panel('Meta');
  expect(await app.page.getByRole('textbox', { name: 'Notes' }).inputValue()).toBe('Left foot');
  await button('Delete event: footstep').waitFor();

  const white = new PNG({ width: 8, height: 8 });
  white.data.fill(255);
  writeFileSync(join(projects.first.folder, 'sprite-editor/walk (2).png'), PNG.sync.write(white));
  await panel('History');
  const preview = app.page.locator('.rightpanel__body canvas').first();
  const middle = () =>
    preview.evaluate((canvas: HTMLCanvasElement) => canvas.getContext('2d')?.getImageData(36, 36, 1, 1).data.join());
  await waitFor(async () => (await middle()) === '255,255,255,255', 'the picture that another program has changed');

  // Whoever has just seen the pictures finds the sprite among them as well.
  await button('Save to history').click();
  await status().getByText('Edited sheet added to history').waitFor();
  await leaveEditor();
  await app.visit(`/projects/${projects.first.id}?category=2d&plugin=image.artwork`);
  await waitFor(
    async () => (await recent.getByText('Sprite Editor', { exact: true }).count()) === 3,
    'the third sprite',
  );
});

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
  const openArtwork = async () => {
    await app.visit(`/projects/${projects.first.id}?category=2d&plugin=image.artwork`);
    await app.page.getByRole('tab', { name: 'Workspace' }).waitFor();
  };
  await openArtwork();
  const prompt = app.page.getByRole('textbox', { name: 'Prompt' });
  await prompt.fill('A knight who wants to be edited');
  await waitFor(() => button(/^Generate - \d+$/).isEnabled(), 'the button');
  await prompt.press('Enter');
  await waitFor(() => savedFiles(join(projects.first.folder, '2d')).length === 1, 'a picture to hand over');

  await button('Sprite Editor').click();
  await button('New blank 64×64').click();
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
  // People confirm a navigation that the host then blocks: the work is still open.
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
  await openArtwork();
  // Another picture would replace it.
  await app.page.getByRole('combobox', { name: 'Use in' }).first().click();
  await app.page.getByRole('option', { name: 'Sprite Editor' }).click();
  await app.page.getByRole('dialog').getByText('Discard unsaved changes?').waitFor();
  await status().getByText('Restored local draft "Untitled sprite".').waitFor();
  await app.page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click();
  await panel('Export');
  await button('APNG animation (.png)').click();
  await waitFor(() => saved().includes('Untitled sprite.png'), 'the exported picture');
  const exported = join(projects.first.folder, 'sprite-editor/Untitled sprite.png');
  const { data, width } = PNG.sync.read(readFileSync(exported));
  const painted = [];
  for (let row = 20; row < 40; row += 1)
    for (let column = 0; column < width; column += 1) {
      if (data[(row * width + column) * 4 + 3]) painted.push([column, row]);
    }
  expect(painted).toEqual([31, 32].flatMap((row) => [38, 39].map((column) => [column, row])));

  await button('2D').click();
  await app.page.getByRole('button', { name: 'Leave without saving' }).click();
  await app.page.getByRole('tab', { name: 'Workspace' }).waitFor();
  await waitFor(() => unsavedCopy() === null, 'the end of the copy');
  await button('Sprite Editor').click();
  await app.page.getByText('No sprite loaded').waitFor();
});

it('has what was drawn when the session ends or people sign out, once they are back', async () => {
  const { page, control } = app;
  const restored = () => status().getByText('Restored local draft "Untitled sprite".');
  await button('New blank 64×64').click();
  await paintMiddle();
  const stage = (await page.locator('.canvas-stage').boundingBox())!;
  const pixelAt = async (x: number, y: number) => {
    await page.mouse.move(stage.x + x, stage.y + y);
    return page.locator('.canvas-stage__readout').innerText();
  };
  const pixel = await pixelAt(300, 200);
  await control.expire();
  await control.sendEvent('progress', { data: { status: 'completed', work_channel_id: 7 } });
  const notice = page.getByRole('status').filter({ hasText: 'You have been signed out.' });
  await notice.waitFor();
  // Whoever goes on drawing meets the pixels where they were.
  await pixelAt(320, 240);
  await waitFor(async () => (await pixelAt(300, 200)) === pixel, 'the same pixel under the pointer', 5000);
  await notice.getByRole('button', { name: 'Sign in' }).click();
  await page.getByLabel('Email').fill(DEMO_EMAIL);
  await page.locator('input[type=password]').fill(DEMO_PASSWORD);
  await page.keyboard.press('Enter');
  await restored().waitFor();

  await button(/^Mina Park/).click();
  await button('Sign out').click();
  await page.getByLabel('Email').waitFor();
  // The next person closes the window without saving what is theirs.
  await app.visit('/contact');
  await page.locator('#inquiry-content').fill('How do I…');
  const question = page.waitForEvent('dialog');
  await page.close({ runBeforeUnload: true });
  await Promise.all([page.waitForEvent('close'), (await question).accept()]);
  await app.restart();
  await app.signIn();
  await app.visit(editorAddress('first'));
  await restored().waitFor();
});

it('keeps a drawing whose project is away, although the window is closed without saving', async () => {
  await button('New blank 64×64').click();
  await paintMiddle();
  await waitFor(unsavedCopy, 'the copy');
  const { folder } = projects.first;
  renameSync(folder, `${folder} away`);
  const question = app.page.waitForEvent('dialog');
  await app.page.close({ runBeforeUnload: true });
  await Promise.all([app.page.waitForEvent('close'), (await question).accept()]);
  await app.quit();
  renameSync(`${folder} away`, folder);
  await app.start();
  await app.signIn();
  await app.visit(editorAddress('first'));
  await status().getByText('Restored local draft "Untitled sprite".').waitFor();
});
