// What long animations cost in the sprite editor, measured in the built application.
import { linkSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { PNG } from 'pngjs';
import UPNG from 'upng-js';
import { createProject, median, processSizes, repeat, signIn } from './benchScreens.mjs';

const FRAMES = 200;
const SIDE = 256;
const LARGE_FRAMES = 60;
const LARGE_SIDE = 1024;
const HUGE_SIDE = 4096;
const MOVES = 200;
const LONG_STROKES = 64;
export const SAVED = 300;

/** A figure with soft edges on a clear ground, another one in each frame. */
function drawFrames(count, side) {
  const frames = Array.from({ length: count }, (_, frame) => {
    const pixels = new Uint8Array(side * side * 4);
    const [middle, radius] = [side / 2 + 20 * Math.sin(frame / 5), side / 3];
    for (let at = 0, y = 0; y < side; y++) {
      for (let x = 0; x < side; x++, at += 4) {
        const alpha = Math.max(0, Math.min(1, (radius - Math.hypot(x - middle, y - side / 2)) / 6));
        if (alpha > 0) pixels.set([(x >> 3) * 11, (y >> 3) * 13, frame, alpha * 255], at);
      }
    }
    return pixels.buffer;
  });
  return new Uint8Array(UPNG.encode(frames, side, side, 0, Array(count).fill(100)));
}

/** Every pixel has a colour. */
function drawPainting(side) {
  const picture = new PNG({ width: side, height: side });
  for (let at = 0, y = 0; y < side; y++) {
    for (let x = 0; x < side; x++, at += 4) picture.data.set([x >> 4, y >> 4, x + y, 255], at);
  }
  return PNG.sync.write(picture, { deflateLevel: 1 });
}

/** Seconds that the page's scripts have run, and megabytes that its process holds. */
async function watchPage(page) {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Performance.enable');
  return {
    async scriptSeconds() {
      const { metrics } = await devtools.send('Performance.getMetrics');
      return metrics.find(({ name }) => name === 'ScriptDuration').value;
    },
    megabytes: async () => Math.max(...(await processSizes(page, 'renderer'))),
  };
}

async function pickFile(page, file) {
  const devtools = await page.context().newCDPSession(page);
  const { root } = await devtools.send('DOM.getDocument');
  const selector = 'input[type=file][accept*=gif]';
  const { nodeId } = await devtools.send('DOM.querySelector', { nodeId: root.nodeId, selector });
  await devtools.send('DOM.setFileInputFiles', { files: [file], nodeId });
}

/** Milliseconds of script for each step of a stroke: the 95th of 100. */
async function measureStroke(page, watched) {
  const stage = await page.locator('.editor__middle canvas').first().boundingBox();
  const [x, y] = [stage.x + stage.width / 2, stage.y + stage.height / 2];
  await page.mouse.move(x, y);
  await page.mouse.down();
  const steps = [];
  for (let move = 0; move < MOVES; move++) {
    const before = await watched.scriptSeconds();
    await page.mouse.move(x + 90 * Math.sin(move / 9), y + 90 * Math.sin(move / 7));
    await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve))));
    steps.push(((await watched.scriptSeconds()) - before) * 1000);
  }
  await page.mouse.up();
  return steps.toSorted((a, b) => a - b)[Math.floor(MOVES * 0.95)];
}

/** From side to side of a picture that fills the stage, each at another angle. Answers how many can be taken back. */
async function drawLongStrokes(page, watched) {
  const stage = await page.locator('.editor__middle canvas').first().boundingBox();
  const [x, y] = [stage.x + stage.width / 2, stage.y + stage.height / 2];
  const reach = Math.min(stage.width, stage.height) / 2 - 60;
  for (let stroke = 0; stroke < LONG_STROKES; stroke++) {
    const angle = (stroke * Math.PI) / LONG_STROKES;
    const [right, down] = [reach * Math.cos(angle), reach * Math.sin(angle)];
    await page.mouse.move(x - right, y - down);
    await page.mouse.down();
    await page.mouse.move(x + down / 4, y + right / 4, { steps: 10 });
    await page.mouse.move(x + right, y + down, { steps: 10 });
    await page.mouse.up();
  }
  const memory = await watched.megabytes();
  let undone = 0;
  while (undone < LONG_STROKES) {
    await page.keyboard.press('Control+z');
    if (!(await page.locator('.sprite-status').textContent()).includes('Undo: Brush stroke')) break;
    undone++;
  }
  return { memory: Math.max(memory, await watched.megabytes()), count: LONG_STROKES, undone };
}

/**
 * Runs in the page: clicks the button, or takes the last step back without one. Gives the milliseconds until the status line
 * says so, and the longest halt until some more have passed.
 */
async function timeWork([name, done, more = 0]) {
  const status = document.querySelector('.sprite-status');
  const button =
    name && [...document.querySelectorAll('main button')].find((each) => each.textContent.startsWith(name));
  const started = performance.now();
  let [last, longest, milliseconds] = [started, 0, null];
  if (button) button.click();
  else document.activeElement.dispatchEvent(new KeyboardEvent('keydown', { key: 'z', ctrlKey: true, bubbles: true }));
  while (milliseconds === null || last < started + milliseconds + more) {
    // Tasks of their own, which any script that blocks the page holds up. Messages would come a hundred times as often, and
    // halt the page themselves when the browser clears them away.
    await new Promise((resolve) => setTimeout(resolve));
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
    if (milliseconds === null && status.textContent.includes(done)) milliseconds = now - started;
  }
  return { milliseconds, longest };
}

/** Puts as many saved animations into the project's history, which all look the same. */
function writeSaved(project) {
  const [results, plugin] = ['sprite-editor', '.quorvel/plugins/sprite.sprite_editor'].map((name) =>
    join(project, name),
  );
  for (const folder of [results, plugin]) mkdirSync(folder, { recursive: true });
  const first = join(results, 'saved-0.png');
  writeFileSync(first, drawFrames(30, 512));
  const entries = Array.from({ length: SAVED }, (_, age) => {
    const localPath = join(results, `saved-${age}.png`);
    if (age > 0) linkSync(first, localPath);
    const output = {
      id: 'apng',
      name: `saved-${age}.png`,
      kind: 'spritesheet',
      seed: '',
      aspect: '1:1',
      animated: true,
    };
    return {
      ...{ id: `edit_${age}`, origin: 'local', createdAt: new Date(Date.now() - age * 60_000).toISOString() },
      ...{ inputs: { prompt: '', referenceCount: 0, dropdowns: {}, curation: {} }, creditCost: 0 },
      outputs: [{ ...output, localPath }],
    };
  });
  writeFileSync(join(plugin, 'history.json'), JSON.stringify({ schemaVersion: 1, entries }));
}

/** Runs in the page: milliseconds from the click on the tab until the newest saved animation has its picture. */
async function timeSaved() {
  const started = performance.now();
  [...document.querySelectorAll('[role=tab]')].find(({ textContent }) => textContent === 'History').click();
  const isDrawn = () => {
    const picture = document.querySelector('.rightpanel button canvas');
    return picture?.getContext('2d').getImageData(picture.width / 2, picture.height / 2, 1, 1).data[3] > 0;
  };
  while (!isDrawn()) await new Promise(requestAnimationFrame);
  return performance.now() - started;
}

export async function measureSprites({ start, userDataDir, control, account }) {
  let { page, end } = await start();
  await signIn(page, account);
  await page.goto(new URL('/', page.url()).href);
  await createProject(page, { games: join(userDataDir, 'games'), control });
  await page.getByRole('button', { name: 'Sprite Editor' }).click();
  await page.getByRole('button', { name: 'File', exact: true }).waitFor();
  const open = async (name, bytes, frames) => {
    const file = join(userDataDir, name);
    writeFileSync(file, bytes);
    await pickFile(page, file);
    await page.getByText(`"${name.replace('.png', '')}" · ${frames} frame`).waitFor();
  };
  const panel = (name) => page.getByRole('tab', { name, exact: true }).click();

  writeSaved(join(userDataDir, 'games/Skyforge'));
  const saved = await page.evaluate(timeSaved);

  const watched = await watchPage(page);
  await open('long.png', drawFrames(FRAMES, SIDE), FRAMES);
  await page.keyboard.press('o');
  await page.keyboard.press('b');
  const stroke = await measureStroke(page, watched);
  const memory = await watched.megabytes();
  await panel('Export');
  const sheets = await repeat(async () => {
    const { milliseconds } = await page.evaluate(timeWork, ['Sprite sheet (', 'Exported sprite sheet']);
    await page.getByRole('button', { name: 'Metadata only (.json)' }).click();
    await page.getByText('Exported metadata').waitFor();
    return milliseconds;
  });

  // Preloading while idle has a row of its own ("laptop").
  await page.addInitScript(() => {
    window.requestIdleCallback = () => 0;
  });
  await page.goto(page.url());
  await page.getByRole('button', { name: 'File', exact: true }).waitFor();
  await open('large.png', drawFrames(1, LARGE_SIDE), 1);
  for (let count = 2; count <= LARGE_FRAMES; count++) {
    await page.getByRole('button', { name: 'Duplicate', exact: true }).click();
    await page.getByText(`${count} frames`, { exact: false }).first().waitFor();
  }
  await panel('Fix');
  await page.getByLabel('Harden the semi-transparent fringe').check();
  await page.getByRole('button', { name: `All (${LARGE_FRAMES})` }).click();
  const cleanup = await page.evaluate(timeWork, ['Apply to', 'Cleanup applied']);
  // Frames out of sight are painted after the first.
  const undo = await page.evaluate(timeWork, [null, 'Undo: Cleanup', 3000]);

  const editor = page.url();
  await page.goto(new URL('/', editor).href);
  await end();
  // A fresh process: its memory holds nothing of the parts before.
  ({ page, end } = await start());
  await page.goto(editor);
  await page.getByRole('button', { name: 'File', exact: true }).waitFor();
  await open('painting.png', drawPainting(HUGE_SIDE), 1);
  await page.keyboard.press('b');
  const strokes = await drawLongStrokes(page, await watchPage(page));
  await end();
  return { saved, stroke, memory, sheet: median(sheets), cleanup, undo, strokes };
}
