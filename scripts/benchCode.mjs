// How the code workbench feels with a large project, measured in the built application.
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { build } from 'esbuild';
import { createProject, median, repeat, signIn } from './benchScreens.mjs';
import { root } from './prepare.mjs';

/**
 * With FILES_EACH this makes 100 × 100 = 10,000 one-line files, besides long.txt and short.gd.
 */
const FOLDERS = 100;
const FILES_EACH = 100;
/** Warm-up: the first keys also pay for JIT compilation. */
const FIRST_KEYS = 150;
const KEYS = 50;
/**
 * 79 characters with the line break, so the million characters wanted below take 12,659 repeats.
 * The waits for a loaded text look for its word "islands".
 */
const LINE = 'var height: float = sample(position).y * delta  # of the wind over the islands\n';

/** Runs in the page: milliseconds from the click on the tab until an element has such a text. */
async function timeOpening([tab, selector, text]) {
  // Defined in here because page.evaluate sends only the function's source, so nothing from this
  // module is in reach.
  const find = (all, wanted) => [...document.querySelectorAll(all)].find(({ textContent }) => textContent === wanted);
  const started = performance.now();
  find('main button', tab).click();
  while (!find(selector, text)) await new Promise(requestAnimationFrame);
  // A frame callback runs before its frame is painted; the timeout set in it fires afterwards, so
  // the painting counts too.
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  return performance.now() - started;
}

/** Runs in the page: the longest frame while the tree is scrolled from top to end. */
async function timeScrolling(selector) {
  const area = [...document.querySelectorAll(selector)].find((element) => element.scrollHeight > element.clientHeight);
  let [last, longest] = [performance.now(), 0];
  area.scrollTop = 0;
  for (let step = 0; step < 60; step++) {
    area.scrollTop += 30;
    await new Promise(requestAnimationFrame);
    const now = performance.now();
    // Steps 0 to 5 are left out of the maximum, but still move `last` on, so that step 6 measures
    // its own frame alone.
    if (step > 5) longest = Math.max(longest, now - last);
    last = now;
  }
  return longest;
}

/** Milliseconds of script that one letter costs. */
async function measureTyping(page) {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Performance.enable');
  const seconds = async () => {
    // ScriptDuration is a running total in seconds, hence the difference of two readings times
    // 1000: from 0.0120 to 0.0145 is 2.5 ms.
    const { metrics } = await devtools.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'ScriptDuration').value;
  };
  await page.locator('.monaco-editor .view-lines').first().click();
  const times = [];
  for (let key = 0; key < FIRST_KEYS + KEYS; key++) {
    const before = await seconds();
    await page.keyboard.press('x');
    // Waits for the next frame and 30 ms more, so that script the key puts off until then falls
    // before the second reading.
    await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve, 30))));
    times.push(((await seconds()) - before) * 1000);
  }
  return median(times.slice(FIRST_KEYS));
}

/** The editor's component with nothing around it, and with the same settings. */
async function buildBareEditor(folder) {
  mkdirSync(folder, { recursive: true });
  // JSON.stringify turns LINE into a quoted literal with its line break escaped. The text equals
  // that of long.txt, which keeps the two typing figures comparable.
  const source = `
    import * as monaco from './renderer/code/editor/monaco.ts';
    import { EDITOR_OPTIONS } from './renderer/code/editor/editorOptions.ts';
    self.MonacoEnvironment = { getWorker: () => new Worker(URL.createObjectURL(new Blob(['']))) };
    const value = ${JSON.stringify(LINE)}.repeat(${Math.ceil(1_000_000 / LINE.length)});
    monaco.editor.create(document.body, { ...EDITOR_OPTIONS, value, language: 'plaintext' });`;
  await build({
    stdin: { contents: source, resolveDir: root },
    bundle: true,
    format: 'iife',
    outfile: join(folder, 'bare.js'),
    loader: { '.ttf': 'dataurl' },
    logLevel: 'error',
  });
  // The editor is created straight in the body, which would have no height of its own without this
  // rule. esbuild writes bare.css beside bare.js from the styles the editor imports.
  const style = '<link rel="stylesheet" href="bare.css"><style>html, body { height: 100%; margin: 0 }</style>';
  writeFileSync(join(folder, 'bare.html'), `<!doctype html>${style}<body><script src="bare.js"></script>`);
  return `file://${join(folder, 'bare.html')}`;
}

/**
 * Runs the application twice, first to create the project and then to measure it filled with
 * files, and a third window shows the bare editor. All results are milliseconds; typing less
 * bareTyping is what the application adds to a letter.
 */
export async function measureCode({ start, startEmptyWindow, userDataDir, control, account }) {
  let { page, end } = await start();
  await signIn(page, account);
  await page.goto(new URL('/', page.url()).href);
  const games = join(userDataDir, 'games');
  await createProject(page, { games, control });
  await page.getByRole('button', { name: 'Game planning' }).waitFor();
  const address = page.url();
  // Ended before the files are written, so the next start finds them already there.
  await end();

  const code = join(games, 'Skyforge/code-editor');
  for (let folder = 0; folder < FOLDERS; folder++) {
    const path = join(code, `part${String(folder).padStart(3, '0')}`);
    mkdirSync(path, { recursive: true });
    for (let file = 0; file < FILES_EACH; file++) writeFileSync(join(path, `step${file}.gd`), LINE);
  }
  writeFileSync(join(code, 'long.txt'), LINE.repeat(Math.ceil(1_000_000 / LINE.length)));
  // Empty, so an "x" seen in the editor can only be the typed one.
  writeFileSync(join(code, 'short.gd'), '');

  ({ page, end } = await start());
  await page.goto(address);
  await page.getByRole('button', { name: 'Code Editor' }).waitFor();
  // As long as a person takes to find it.
  await page.waitForTimeout(2000);
  const row = '.explorer__tree button';
  // Taken in Node, since this span covers several calls into the page: opening the tree, opening
  // short.gd and showing its first letter.
  const cold = Date.now();
  const tree = await page.evaluate(timeOpening, ['Code Editor', row, 'part000']);
  const openFile = async (name) => {
    // Files stand after the folders, and only the rows in sight are drawn.
    await page.locator('.explorer__tree').evaluate((area) => area.scrollTo(0, area.scrollHeight));
    await page.getByRole('button', { name, exact: true }).click();
  };
  await openFile('short.gd');
  await page.locator('.monaco-editor .view-lines').first().click();
  await page.keyboard.press('x');
  await page.locator('.monaco-editor .view-line').getByText('x').first().waitFor();
  const firstLetter = Date.now() - cold;
  const scrolling = median(await repeat(() => page.evaluate(timeScrolling, '.explorer__tree')));
  await openFile('long.txt');
  // short.gd holds nothing but an "x", so this word proves that long.txt has taken its place.
  await page.locator('.monaco-editor .view-line').getByText('islands').first().waitFor();
  const typing = await measureTyping(page);
  await end();

  const bare = await buildBareEditor(join(userDataDir, 'bare'));
  ({ page, end } = await startEmptyWindow());
  await page.goto(bare);
  await page.locator('.monaco-editor .view-line').getByText('islands').first().waitFor();
  const bareTyping = await measureTyping(page);
  await end();
  return { tree, firstLetter, scrolling, typing, bareTyping };
}
