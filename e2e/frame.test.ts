import { mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { DEMO_EMAIL, DEMO_PASSWORD, SECOND_EMAIL } from '../service/seed';
import { Application, waitFor } from './application';

let app: Application;
beforeAll(async () => {
  app = await Application.launch();
});
afterAll(() => app?.close());
// Believable data again, and nobody is signed in.
beforeEach(() => app.control.reset());

const button = (name: string) => app.page.getByRole('button', { name, exact: true });
const accountMenu = (name: string) => app.page.getByRole('button', { name });
const emailField = () => app.page.locator('input[type=email]');

/** Opens a page of the application as if it had just been started there. */
async function visit(address: string): Promise<void> {
  await app.page.goto(new URL(address, app.page.url()).href);
}

async function signIn(email: string): Promise<void> {
  await emailField().fill(email);
  await app.page.locator('input[type=password]').fill(DEMO_PASSWORD);
  await app.page.keyboard.press('Enter');
}

/** What the scripts that the page has loaded so far weigh when they are compressed. */
async function loadedScriptBytes(): Promise<number> {
  const scripts = await app.page.evaluate(() =>
    performance.getEntriesByType('resource').flatMap(({ name }) => /\/assets\/[^/]+\.js$/.exec(name) ?? []),
  );
  const sizes = scripts.map((path) => gzipSync(readFileSync(new URL(`../dist${path}`, import.meta.url))).length);
  return sizes.reduce((sum, size) => sum + size, 0);
}

it('cuts and pastes at a right click where people type, in a menu of its own', async () => {
  await visit('/auth/login');
  const choose = async (name: string) => {
    await emailField().click({ button: 'right' });
    await app.page.getByRole('menuitem', { name, exact: true }).click();
  };
  await emailField().fill('ada@studio.test');
  await choose('Select all');
  await choose('Cut');
  expect(await emailField().inputValue()).toBe('');
  await choose('Paste');
  await waitFor(async () => (await emailField().inputValue()) === 'ada@studio.test', 'the pasted address');
});

it('leads over the sign-in to the plugin that an address names, and loads little before that', async () => {
  const { page, folder } = app;
  mkdirSync(join(folder, 'games'));
  app.answerFolderDialogs(join(folder, 'games'));
  await visit('/');
  await signIn(DEMO_EMAIL);
  await button('New Project').first().click();
  await page.getByRole('textbox', { name: 'Project name' }).fill('Skyforge');
  await page.getByRole('button', { name: 'Browse' }).click();
  await button('Create Project').click();
  await page.waitForURL('**/projects/*');
  const address = `${new URL(page.url()).pathname}?category=3d&plugin=three_d.ai_maker`;
  await accountMenu('Mina Park').click();
  await button('Sign out').click();
  await emailField().waitFor();

  await visit(address);
  await page.waitForURL(`**/auth/login?redirect=${encodeURIComponent(address)}`);
  await emailField().waitFor();
  const firstLoad = await loadedScriptBytes();
  expect(firstLoad).toBeGreaterThan(0);
  expect(firstLoad).toBeLessThan(300 * 1024);

  await signIn(DEMO_EMAIL);
  await page.getByText('AI 3D maker').waitFor();
  expect(await button('3D').getAttribute('aria-current')).toBe('page');
  expect(page.url()).toBe(new URL(address, page.url()).href);
});

it('speaks the language of the account, also to the stream, and follows it past a broken message', async () => {
  const { page, control } = app;
  await control.change({ accounts: [{ email: DEMO_EMAIL, preferredLocale: 'fr-CA' }] });
  await visit('/mypage/credits');
  await signIn(DEMO_EMAIL);
  await accountMenu('Mina Park Mon compte').waitFor();
  expect(await page.locator('html').getAttribute('lang')).toBe('fr-CA');
  const languages = async () => (await control.streams()).map(({ acceptLanguage }) => acceptLanguage);
  await waitFor(async () => (await languages()).join() === 'fr-CA', 'the stream in French');

  // By then the page has also read again what may have changed before the stream was open.
  const ignored = page.waitForEvent('console', (message) => message.text().startsWith('Unrecognized SSE payload'));
  await control.write('progress', 'data: {"status":"comp\n\n');
  await ignored;
  await control.clearRequests();
  await control.sendEvent('progress', { data: { status: 'completed', work_channel_id: 7 } });
  await control.waitForRequests('/credits/balance');
  await control.waitForRequests('/credits/history');
});

it('ends a session whose requests are refused, and shows nothing of one account to the next', async () => {
  const { page, control } = app;
  const finishGeneration = () => control.sendEvent('progress', { data: { status: 'completed', work_channel_id: 7 } });
  await visit('/mypage/credits');
  await signIn(DEMO_EMAIL);
  await control.waitForStream('progress');
  await page.getByRole('cell', { name: 'Vibe coding' }).first().waitFor();
  await control.clearRequests();
  await control.answer({ path: '/credits/balance', hold: true, times: 10 });
  for (let count = 1; count <= 10; count += 1) {
    await finishGeneration();
    await control.waitForRequests('/credits/balance', count);
  }
  await control.expire();
  await control.release();
  await page.waitForURL('**/auth/login?redirect=%2Fmypage%2Fcredits');

  await signIn(SECOND_EMAIL);
  await accountMenu('Smoke account B').waitFor();
  await page.getByRole('cell', { name: 'No usage history yet.' }).waitFor();
  expect(await page.locator('body').textContent()).not.toContain('Mina');

  // A reply that comes when its account is gone.
  await control.waitForStream('progress');
  await control.clearRequests();
  const use = { pluginName: 'Late', pluginCategory: '2D', creditAmount: -10, creditType: 'CREDIT', usageDate: '' };
  await control.answer({ path: '/credits/history', hold: true, body: { items: [use], nextCursor: null } });
  await finishGeneration();
  await control.waitForRequests('/credits/history');
  await accountMenu('Smoke account B').click();
  await button('Sign out').click();
  await signIn(DEMO_EMAIL);
  await accountMenu('Mina Park').click();
  await page.getByRole('dialog').getByRole('button', { name: 'My account' }).click();
  await control.release();
  await button('Credit usage').click();
  await page.getByRole('cell', { name: 'Vibe coding' }).first().waitFor();
  expect(await page.getByRole('cell', { name: 'Late' }).count()).toBe(0);
});
