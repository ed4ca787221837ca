// The browser's decoders, encoders, workers and storage, as the sprite editor uses them.
import { mkdtempSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright-core';
import { build } from 'vite';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type {} from '../renderer/sprite/testing/filesInPage';
import { type Frame, writeApng } from '../renderer/sprite/testing/writeApng';
import { findBrowser } from '../scripts/findBrowser.mjs';
import { removeFolder } from '../scripts/removeFolder.mjs';

const ORIGIN = 'https://sprites.test';
const folder = mkdtempSync(join(tmpdir(), 'quorvel-sprites-'));
let browser: Browser;
let page: Page;

beforeAll(async () => {
  await build({
    configFile: false,
    root: 'renderer',
    logLevel: 'warn',
    build: {
      outDir: folder,
      emptyOutDir: false,
      target: 'chrome120',
      rolldownOptions: { input: 'renderer/sprite/testing/filesInPage.ts', output: { entryFileNames: 'page.js' } },
    },
  });
  browser = await chromium.launch({ executablePath: findBrowser() ?? undefined, args: ['--no-sandbox'] });
  page = await browser.newPage();
  await page.route(`${ORIGIN}/**`, async (route) => {
    const { pathname } = new URL(route.request().url());
    if (pathname === '/')
      return route.fulfill({ contentType: 'text/html', body: '<script type="module" src="/page.js"></script>' });
    return route.fulfill({ contentType: 'text/javascript', body: await readFile(join(folder, pathname)) });
  });
  await page.goto(ORIGIN);
  await page.waitForFunction(() => window.spriteTrials);
});

afterAll(async () => {
  await browser?.close();
  await removeFolder(folder);
});

it('exports an animation as it was opened, whatever kinds of frames it had', async () => {
  const whole = { x: 0, y: 0, width: 9, height: 9, dispose: 0, blend: 0 };
  const part = { ...whole, x: 2, y: 1, width: 5, height: 6 };
  const kinds = [0, 1, 2].flatMap((dispose) => [0, 1].map((blend) => ({ ...part, dispose, blend })));
  const frames: Frame[] = [{ ...whole, delay: [1, 3] }, { ...whole, delay: [0, 0] }, ...kinds, part];
  const file = await writeApng(9, frames, { plays: 3 });
  const { first, second } = await page.evaluate((bytes) => window.spriteTrials.reopenApng(bytes), [...file]);
  expect(first).toMatchObject({ plays: 3, times: [333, 10, ...Array(7).fill(100)] });
  expect(new Set(first.pixels.map(String)).size).toBeGreaterThan(5);
  expect(second).toEqual(first);
});

it('opens GIFs with their times and plays', async () => {
  const open = (delays: number[], repeat: number) =>
    page.evaluate(([delays, repeat]) => window.spriteTrials.openGif(delays, repeat), [delays, repeat] as const);
  const endless = await open([250, 40, 1000], 0);
  expect(endless).toMatchObject({ name: 'run', times: [250, 40, 1000], plays: 0 });
  const clear = [0, 0, 0, 0];
  const red = [255, 0, 0, 255];
  const blue = [0, 0, 255, 255];
  expect(endless.pixels).toEqual([red, blue, red].map((color) => [...clear, ...color, ...clear, ...clear]));
  expect(await open([100, 100], -1)).toMatchObject({ plays: 1 });
  expect(await open([0, 10, 20], 2)).toMatchObject({ plays: 2, times: [100, 10, 20] });
});

it.each([
  ['apng', { scale: 2 }],
  ['sheet', {}],
  ['sheet', { trimTransparent: true, scale: 4, sheetLayout: 'vertical' }],
] as const)('makes %s files beside the page, which goes on painting (%o)', async (kind, settings) => {
  const { here, there } = await page.evaluate(
    ([kind, settings]) => window.spriteTrials.compareExports(kind, settings),
    [kind, settings] as const,
  );
  expect(here).toHaveLength(1);
  expect(there).toEqual(here);
});

it('cleans up and exports frames that nobody has painted on', async () => {
  expect(await page.evaluate(() => window.spriteTrials.useBlank())).toBe(2);
});

it('cleans up large frames as it does small ones', async () => {
  // One after the other: workers keep their memory from frame to frame.
  const sizes = [
    [2, 400, 300],
    [1, 300, 400],
    [1, 60, 50],
    [9, 150, 90],
    [1, 512, 256],
    [1, 401, 299],
  ] as const;
  for (const [count, width, height] of sizes)
    for (const area of [null, { x: 7, y: 11, w: 40, h: 30 }]) {
      const { cleaned, wrong } = await page.evaluate(
        ([count, width, height, area]) => window.spriteTrials.cleanUp(count, width, height, area),
        [count, width, height, area] as const,
      );
      expect({ width, area, wrong }).toEqual({
        width,
        area,
        wrong: { previewed: 0, applied: 0, undone: 0, redone: 0 },
      });
      expect(cleaned).toBeGreaterThan(100);
    }
});

it('keeps one draft, the newest', async () => {
  const { none, drawn, saved, restored, cleared } = await page.evaluate(() => window.spriteTrials.keepDraft());
  expect([none, saved, cleared]).toEqual([null, [true, true], null]);
  expect(restored).toEqual({ ...drawn, times: drawn.times.slice(0, 2), pixels: drawn.pixels.slice(0, 2) });
  // What is being moved is part of the draft, and stays in hand.
  expect(await page.evaluate(() => window.spriteTrials.keepDraftOfMove())).toEqual({ draft: 1, open: 0 });
});

it('copies unsaved work as it is, large pictures in parts and many of them at once', async () => {
  for (const [count, width, height] of [
    [2, 30, 90],
    [9, 530, 100],
    [2, 1030, 530],
  ] as const) {
    const copy = await page.evaluate(
      ([count, width, height]) => window.spriteTrials.keepUnsaved(count, width, height),
      [count, width, height] as const,
    );
    // The last one was read without one of its pieces.
    expect(copy).toEqual({ notes: 'painted', wrong: 0, framesLost: 1 });
  }
});

it('copies unsaved work before it goes on cleaning many frames', async () => {
  expect(await page.evaluate(() => window.spriteTrials.copyWhileCleaning(200))).toBeLessThan(100);
});
