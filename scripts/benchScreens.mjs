// How soon screens are there, measured in the built application as somebody uses it.
import { execFileSync } from 'node:child_process';
import { cpSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { root } from './prepare.mjs';

const ROUNDS = 5;
const MANY_PROJECTS = 1000;
const SIGN_IN_FORM = 'input[type=email]';
const PROJECT_CARD = 'main button[aria-label^="Open "]';
const SCREENS = ['Library', 'Projects', 'Queue', 'Pricing', 'Announcements', 'Contact support', 'Settings'];

export const median = (values) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)];

export async function repeat(measure) {
  const figures = [];
  for (let round = 0; round < ROUNDS; round++) figures.push(await measure());
  return figures;
}

/** The megabytes that each process of such a type holds, of the browser that shows the page. */
export async function processSizes(page, ...types) {
  const browser = await page.context().browser().newBrowserCDPSession();
  const { processInfo } = await browser.send('SystemInfo.getProcessInfo');
  await browser.detach();
  const ids = processInfo.filter(({ type }) => types.includes(type)).map(({ id }) => String(id));
  return ids.map((id) => Number(execFileSync('ps', ['-o', 'rss=', '-p', id], { encoding: 'utf8' })) / 1024);
}

/** Runs in the page before anything of it does: notes when each of these was first painted. */
function watch(selectors) {
  window.benchShown = {};
  const observer = new MutationObserver(() => {
    for (const selector of selectors) {
      if (selector in window.benchShown || !document.querySelector(selector)) continue;
      window.benchShown[selector] = null;
      requestAnimationFrame(() => setTimeout(() => (window.benchShown[selector] = performance.now())));
    }
  });
  observer.observe(document, { childList: true, subtree: true });
}

/** Milliseconds from the page's start. */
async function timeStart(page, selector) {
  await page.goto(new URL('/', page.url()).href);
  const shown = await page.waitForFunction((name) => window.benchShown[name], selector);
  return shown.jsonValue();
}

/** Runs in the page: milliseconds from the click until another screen's heading is painted. */
async function timeVisit(name) {
  const heading = () => document.querySelector('main h1');
  const before = heading();
  const started = performance.now();
  document.querySelector(`aside button[aria-label="${name}"]`).click();
  while (!heading() || heading() === before) await new Promise(requestAnimationFrame);
  // The frame that has just begun paints it. Another one would be counted as well.
  await new Promise((resolve) => setTimeout(resolve));
  return performance.now() - started;
}

/** Kilobytes of compressed script. */
async function weighLoadedScripts(page) {
  const files = await page.evaluate(() =>
    performance.getEntriesByType('resource').flatMap(({ name }) => /\/assets\/[^/]+\.js$/.exec(name) ?? []),
  );
  return files.reduce((sum, file) => sum + gzipSync(readFileSync(join(root, 'dist', file))).length, 0) / 1024;
}

export async function signIn(page, account) {
  const args = { method: 'POST', path: '/auth/login', body: account };
  await page.evaluate((request) => window.quorvelDesktop.invoke('quorvel:api', { op: 'request', args: request }), args);
}

export async function createProject(page, { games, control }) {
  mkdirSync(games);
  mkdirSync(control);
  writeFileSync(join(control, 'pick-folder.json'), JSON.stringify([games]));
  await page.getByRole('button', { name: 'New Project', exact: true }).first().click();
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('textbox').first().fill('Skyforge');
  await dialog.getByRole('button', { name: 'Browse' }).click();
  await dialog.getByRole('button', { name: 'Create Project' }).click();
  await page.waitForURL(/\/projects\/prj_/);
}

/** Copies the one project, as if somebody had made all of them. */
function multiplyProject(userDataDir, games) {
  const file = join(userDataDir, 'quorvel.projects.index.json');
  const index = JSON.parse(readFileSync(file, 'utf8'));
  const [{ project, rootPath, ...rest }] = index.projects;
  const { remoteProjectId: _, remoteAccountId: __, ...local } = project;
  for (let count = 2; count <= MANY_PROJECTS; count++) {
    const folder = join(games, `Skyforge ${count}`);
    const id = project.id.slice(0, -4) + String(count).padStart(4, '0');
    const copy = { ...local, id, name: `Skyforge ${count}`, quorvelRootPath: folder };
    cpSync(rootPath, folder, { recursive: true });
    writeFileSync(join(folder, '.quorvel/project.json'), JSON.stringify(copy, null, 2));
    index.projects.push({ ...rest, project: copy, rootPath: folder });
  }
  writeFileSync(file, JSON.stringify(index, null, 2));
}

/** `start` opens the application on `userDataDir`; the host's folder dialogs answer from `control`. */
export async function measureScreens({ start, userDataDir, control, account }) {
  const open = async () => {
    const application = await start();
    await application.page.addInitScript(watch, [SIGN_IN_FORM, PROJECT_CARD]);
    return application;
  };
  let { page, end } = await open();
  const signInForm = median(await repeat(() => timeStart(page, SIGN_IN_FORM)));
  const firstLoad = await weighLoadedScripts(page);

  await signIn(page, account);
  const visits = await repeat(async () => {
    await page.goto(new URL('/', page.url()).href);
    await page.getByRole('button', { name: 'New Project' }).first().waitFor();
    const times = [];
    for (const screen of SCREENS) {
      // As long as a person takes to find the next one.
      await page.waitForTimeout(300);
      times.push(await page.evaluate(timeVisit, screen));
    }
    return times;
  });
  const [slowest] = SCREENS.map((screen, index) => ({
    screen,
    milliseconds: median(visits.map((times) => times[index])),
  })).toSorted((a, b) => b.milliseconds - a.milliseconds);

  const games = join(userDataDir, 'games');
  await page.goto(new URL('/', page.url()).href);
  await createProject(page, { games, control });
  const oneProject = median(await repeat(() => timeStart(page, PROJECT_CARD)));
  await end();

  multiplyProject(userDataDir, games);
  ({ page, end } = await open());
  await signIn(page, account);
  const manyProjects = median(await repeat(() => timeStart(page, PROJECT_CARD)));
  await end();
  return { signInForm, firstLoad, slowest, oneProject, manyProjects };
}
