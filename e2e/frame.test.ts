/*
 * Drives the page of one running application, launched with Canadian French as its language,
 * through languages, typing, projects, sign-in and the end of sessions. The tests share that
 * application and its page, so they run in order: the first needs a device on which nobody has
 * chosen a language yet, and one goes on from the project that the test before it leaves open.
 * Most others call `begin`, which resets the service and stores English for the device. Through
 * `app.control` they hold, refuse or release replies of the service and write to its stream, then
 * look at what the page shows, stores and asks for.
 */
import { mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { lacks } from '../host/testing/lacks';
import type { Seed } from '../service/records';
import { DEMO_EMAIL, DEMO_PASSWORD, SECOND_EMAIL } from '../service/seed';
import { Application, waitFor } from './application';

declare global {
  interface Window {
    firstFrame?: { language: string; text: string };
  }
}

let app: Application;
beforeAll(async () => {
  app = await Application.launch({ env: { LANG: 'fr_CA.UTF-8' } });
});
// The question mark matters when the launch itself failed: `app` is then undefined, and a second
// error here would only distract from the first.
afterAll(() => app?.close());

const button = (name: string) => app.page.getByRole('button', { name, exact: true });
/**
 * Not exact, unlike `button`: part of the name is enough, so "Mina Park" also finds a button
 * called "Mina Park Mon compte".
 */
const accountMenu = (name: string) => app.page.getByRole('button', { name });
const emailField = () => app.page.locator('input[type=email]');

/**
 * Returns as soon as Enter is pressed, so the caller has to wait for something that only the
 * signed-in page shows. Both accounts of the seed take the same password.
 */
async function signIn(email: string): Promise<void> {
  await emailField().fill(email);
  await app.page.locator('input[type=password]').fill(DEMO_PASSWORD);
  await app.page.keyboard.press('Enter');
}

const shownIn = (page: Page, language: string) =>
  page.locator(`html[lang="${language}"]`).waitFor({ state: 'attached' });
/**
 * Gives the raw text, or null when nothing is stored. Tests compare it as a string, so the order
 * of its keys counts too.
 */
const storedChoice = (page: Page) => page.evaluate(() => localStorage.getItem('quorvel_app_prefs_v1'));

async function chooseLanguage(page: Page, name: string): Promise<void> {
  await page.getByRole('combobox').click();
  await page.getByRole('option', { name }).click();
}

/** Reloads the page and answers what it showed as soon as it showed anything. */
async function firstFrame(page: Page): Promise<Window['firstFrame']> {
  // Runs before the page's own scripts at each navigation from now on, which is why it has to be
  // added before the reload.
  await page.addInitScript(() => {
    // Watches the whole document, because the root element does not exist yet when this runs.
    new MutationObserver((_, observer) => {
      const root = document.getElementById('root');
      if (!root?.textContent) return;
      // Stops at the first text, or later renderings would overwrite what was seen first.
      observer.disconnect();
      window.firstFrame = { language: document.documentElement.lang, text: root.textContent };
    }).observe(document, { childList: true, subtree: true });
  });
  await page.reload();
  return (await page.waitForFunction(() => window.firstFrame)).jsonValue();
}

/** Starts the page with believable data where somebody has chosen English for this device. */
async function begin(path: string, { isSignedIn = false, seed = {} as Seed } = {}): Promise<void> {
  // The order matters: the data is reset before anybody signs in, and the language is stored
  // before the last navigation, so that the page reads it while it starts.
  await app.control.reset(seed);
  await app.page.evaluate(() =>
    localStorage.setItem('quorvel_app_prefs_v1', '{"language":"en","languageSource":"manual"}'),
  );
  if (isSignedIn) await app.signIn();
  await app.page.goto(new URL(path, app.page.url()).href);
}

/** What the scripts that the page has loaded so far weigh when they are compressed. */
async function loadedScriptBytes(): Promise<number> {
  // A match flattens to its path and anything else to nothing: an address ending in
  // `/assets/index.js` gives `/assets/index.js`, while a style sheet gives an empty list.
  const scripts = await app.page.evaluate(() =>
    performance.getEntriesByType('resource').flatMap(({ name }) => /\/assets\/[^/]+\.js$/.exec(name) ?? []),
  );
  // The sizes come from the built files in `dist`, compressed here, so they do not depend on how
  // the page received them.
  const sizes = scripts.map((path) => gzipSync(readFileSync(new URL(`../dist${path}`, import.meta.url))).length);
  return sizes.reduce((sum, size) => sum + size, 0);
}

it.skipIf(lacks.languageByEnvironment)(
  'speaks the system’s language from the first frame on, and asks the service for it',
  async () => {
    const { page, control } = app;
    expect(await firstFrame(page)).toEqual({ language: 'fr-CA', text: expect.stringContaining('Accueil') });

    await page.getByRole('button', { name: 'Annonces' }).click();
    await control.waitForRequests('/notices');
    // The browser itself fetches pictures.
    const requests = (await control.requests()).filter(
      ({ path }) => path !== '/locales' && !path.startsWith('/files/'),
    );
    // Sets make this a statement about each request that is left: a single one with another
    // language, or without the header, would add a second member.
    expect(new Set(requests.map(({ headers }) => headers['accept-language']))).toEqual(new Set(['fr-CA']));
  },
);

it('cuts and pastes at a right click where people type, in a menu of its own', async () => {
  await begin('/auth/login');
  const choose = async (name: string) => {
    await emailField().click({ button: 'right' });
    await app.page.getByRole('menuitem', { name, exact: true }).click();
  };
  await emailField().fill('ada@studio.test');
  await choose('Select all');
  await choose('Cut');
  // The field has to be empty here, or the address found after pasting could be the one that was
  // typed.
  expect(await emailField().inputValue()).toBe('');
  await choose('Paste');
  await waitFor(async () => (await emailField().inputValue()) === 'ada@studio.test', 'the pasted address');
});

it('shows the name of a project as it was typed in every sentence', async () => {
  const { page, folder } = app;
  // Two traps in one name. Inserted as HTML, the tags would vanish from the text. Used as the
  // replacement text of `replace`, `$&` stands for the matched part, so a placeholder `{name}`
  // would come back as `<strong>x</strong> {name}`.
  const name = '<strong>x</strong> $&';
  await begin('/projects', {
    isSignedIn: true,
    seed: { accounts: [{ email: DEMO_EMAIL, projects: [{ id: 7, name }] }] },
  });
  const dialog = page.getByRole('dialog');
  const cancel = () => dialog.getByRole('button', { name: 'Cancel' }).click();

  await page.getByRole('button', { name: `Import cloud project ${name}`, exact: true }).waitFor();
  await page.getByRole('button', { name: 'Delete server project' }).click();
  await dialog.getByText(`Delete ${name} from the server?`).waitFor();
  await cancel();

  mkdirSync(join(folder, 'games'), { recursive: true });
  // The answer has to be ready before "Browse" is clicked, because the folder is asked for at that
  // click.
  app.answerFolderDialogs(join(folder, 'games'));
  await page.getByRole('button', { name: 'New Project' }).first().click();
  await dialog.getByRole('textbox', { name: 'Project name' }).fill(name);
  await dialog.getByRole('button', { name: 'Browse' }).click();
  await dialog.getByRole('button', { name: 'Create Project' }).click();
  await page.waitForURL(/\/projects\/[^/?]+/);
  await page.getByRole('button', { name: 'Project settings' }).click();
  await page.getByRole('button', { name: 'Disconnect local project' }).click();
  await dialog.getByText(`Remove ${name} from this app`).waitFor();
  await cancel();
  await page.getByRole('button', { name: 'Delete', exact: true }).click();
  // The sentence has a `strong` element of its own around the name. Its text must be the whole
  // name, tags included; had the name been read as markup, the tags would be missing.
  expect(await dialog.locator('strong').textContent()).toBe(name);
  // Cancelling keeps the project and its address, from which the next test takes the path.
  await cancel();
});

it('leads over the sign-in to the plugin that an address names, and loads little before that', async () => {
  const { page } = app;
  // Of the project that the test before has made.
  const [, project] = /(\/projects\/[^/?]+)/.exec(page.url())!;
  const address = `${project}?category=3d&plugin=three_d.ai_maker`;
  await accountMenu('Mina Park').click();
  await button('Sign out').click();
  await emailField().waitFor();

  await page.goto(new URL(address, page.url()).href);
  await page.waitForURL(`**/auth/login?redirect=${encodeURIComponent(address)}`);
  await emailField().waitFor();
  // Taken while only the sign-in is on show. The navigation above began a new document, so scripts
  // loaded by earlier tests are not counted.
  const firstLoad = await loadedScriptBytes();
  // Guards the limit below: if no script were recognised, the sum would be 0 and pass as small.
  expect(firstLoad).toBeGreaterThan(0);
  expect(firstLoad).toBeLessThan(300 * 1024);

  await signIn(DEMO_EMAIL);
  await page.getByText('AI 3D maker').waitFor();
  expect(await button('3D').getAttribute('aria-current')).toBe('page');
  expect(page.url()).toBe(new URL(address, page.url()).href);
});

it('speaks the language of the account, also to the stream, and follows it past a broken message', async () => {
  const { page, control } = app;
  await begin('/mypage/credits', { seed: { accounts: [{ email: DEMO_EMAIL, preferredLocale: 'fr-CA' }] } });
  await signIn(DEMO_EMAIL);
  await accountMenu('Mina Park Mon compte').waitFor();
  expect(await page.locator('html').getAttribute('lang')).toBe('fr-CA');
  const languages = async () => (await control.streams()).map(({ acceptLanguage }) => acceptLanguage);
  // Joining also checks the number of streams: none gives an empty text, and two give
  // `fr-CA,fr-CA`.
  await waitFor(async () => (await languages()).join() === 'fr-CA', 'the stream in French');

  // By then the page has also read again what may have changed before the stream was open.
  const ignored = page.waitForEvent('console', (message) => message.text().startsWith('Unrecognized SSE payload'));
  // The JSON breaks off, but the blank line still ends the event, so the page receives it as a
  // complete message that it can not read. The listener for the console is set up before, since it
  // hears only what comes later.
  await control.write('progress', 'data: {"status":"comp\n\n');
  await ignored;
  // With the list emptied, the two waits below can only be met by requests that follow the
  // completed event, which shows that the stream outlived the broken one.
  await control.clearRequests();
  await control.sendEvent('progress', { data: { status: 'completed', work_channel_id: 7 } });
  await control.waitForRequests('/credits/balance');
  await control.waitForRequests('/credits/history');
});

it('ends a session whose requests are refused, and shows nothing of one account to the next', async () => {
  const { page, control } = app;
  const finishGeneration = () => control.sendEvent('progress', { data: { status: 'completed', work_channel_id: 7 } });
  await begin('/mypage/credits');
  await signIn(DEMO_EMAIL);
  await control.waitForStream('progress');
  await page.getByRole('cell', { name: 'Vibe coding' }).first().waitFor();
  await control.clearRequests();
  await control.answer({ path: '/credits/balance', hold: true, times: 10 });
  // Each round waits for its own request before the next event is sent, so that ten balance
  // requests are pending together at the end.
  for (let count = 1; count <= 10; count += 1) {
    await finishGeneration();
    await control.waitForRequests('/credits/balance', count);
  }
  // The session has to expire while the requests are still held; released afterwards, they meet a
  // session that is already over.
  await control.expire();
  await control.release();
  await page.waitForURL('**/auth/login?redirect=%2Fmypage%2Fcredits');

  await signIn(SECOND_EMAIL);
  await accountMenu('Smoke account B').waitFor();
  // The empty history is awaited first, since a search for "Mina" in a page that is still loading
  // would prove nothing.
  await page.getByRole('cell', { name: 'No usage history yet.' }).waitFor();
  expect(await page.locator('body').textContent()).not.toContain('Mina');

  // A reply that comes when its account is gone.
  await control.waitForStream('progress');
  await control.clearRequests();
  const use = { pluginName: 'Late', pluginCategory: '2D', creditAmount: -10, creditType: 'CREDIT', usageDate: '' };
  await control.answer({ path: '/credits/history', hold: true, body: { items: [use], nextCursor: null } });
  await finishGeneration();
  // The request must have left under the second account before that one signs out, or no late
  // reply would exist.
  await control.waitForRequests('/credits/history');
  await accountMenu('Smoke account B').click();
  await button('Sign out').click();
  await signIn(DEMO_EMAIL);
  await accountMenu('Mina Park').click();
  await page.getByRole('dialog').getByRole('button', { name: 'My account' }).click();
  // Let go only now, when the first account is signed in again and the reply belongs to nobody on
  // the page.
  await control.release();
  await button('Credit usage').click();
  // Waiting for a row of the right account makes the count of 0 below meaningful, as the table is
  // filled by then.
  await page.getByRole('cell', { name: 'Vibe coding' }).first().waitFor();
  expect(await page.getByRole('cell', { name: 'Late' }).count()).toBe(0);
});

it('follows the account while there is one, and the device otherwise', async () => {
  await begin('/');
  const { page, control } = app;
  await page.getByRole('button', { name: 'Settings' }).click();
  await chooseLanguage(page, 'Français (France)');
  await page.getByRole('heading', { name: 'Paramètres' }).waitFor();
  // Without an account the choice stays on the device, and the service is told nothing.
  expect(await control.requests('/members/locale')).toEqual([]);

  await control.change({ accounts: [{ email: DEMO_EMAIL, preferredLocale: 'ko-KR' }] });
  await page.getByRole('button', { name: 'Se connecter' }).click();
  await signIn(DEMO_EMAIL);
  await shownIn(page, 'ko');
  await page.getByRole('button', { name: 'Mina Park' }).click();
  await page.getByRole('button', { name: '로그아웃' }).click();
  await shownIn(page, 'fr-FR');

  await control.change({ accounts: [{ email: DEMO_EMAIL, preferredLocale: 'de-DE' }] });
  await signIn(DEMO_EMAIL);
  // The page has no German, and it falls back to English rather than to the French of the device,
  // because the account still decides.
  await shownIn(page, 'en');
  // Neither of the account's languages has touched the device's own choice, which is what signing
  // out returned to above.
  expect(await storedChoice(page)).toBe('{"language":"fr-FR","languageSource":"manual"}');
});

it('switches once the account has taken the language, and stays where it was when it refuses', async () => {
  const { page, control } = app;
  const locales = ['en-US', 'ko-KR', 'fr', 'fr-CA'].map((code, sortOrder) => ({
    code,
    displayName: code,
    isActive: true,
    isDefault: false,
    sortOrder,
  }));
  await begin('/', { isSignedIn: true, seed: { locales } });
  await page.getByRole('button', { name: 'Settings' }).click();
  await page.getByRole('combobox').click();
  await page.getByRole('option').first().waitFor();
  // The options are read at once, without waiting, hence the wait for the first one. Of the four
  // active codes the plain `fr` is not offered.
  expect(await page.getByRole('option').allTextContents()).toEqual(['en-US', 'ko-KR', 'fr-CA']);

  await control.answer({ method: 'PATCH', path: '/members/locale', hold: true });
  await page.getByRole('option', { name: 'ko-KR' }).click();
  const [change] = await control.waitForRequests('PATCH /members/locale');
  expect(change?.body).toBe('{"preferredLocale":"ko-KR"}');
  // The reply is still held, so the page must go on in English until the account has accepted the
  // change.
  await page.getByRole('heading', { name: 'Settings' }).waitFor();
  await control.release();
  await page.getByRole('heading', { name: '설정' }).waitFor();
  // Two forms of one language: the account is sent `ko-KR`, while the device stores `ko`, the code
  // that the page uses for itself.
  const korean = '{"language":"ko","languageSource":"manual"}';
  await waitFor(async () => (await storedChoice(page)) === korean, 'the stored choice');

  await control.answer({ method: 'PATCH', path: '/members/locale', status: 500 });
  await chooseLanguage(page, 'fr-CA');
  await page.getByRole('alert').getByText('언어를 변경하지 못했습니다.').waitFor();
  // After the refusal both the page and the stored choice must still be Korean, as the earlier
  // change left them.
  await shownIn(page, 'ko');
  expect(await storedChoice(page)).toBe(korean);

  // The list of the service's own codes can't be asked for in one of them.
  const asked = async () => (await control.requests('/locales')).map(({ headers }) => headers['accept-language']);
  await page.reload();
  // Waits for a request made in Korean first; only then does the absence of `ko-KR` below say
  // something.
  await waitFor(async () => (await asked()).includes('ko'), 'the list of languages');
  expect(await asked()).not.toContain('ko-KR');
});
