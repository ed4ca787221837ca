import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { DEMO_EMAIL, DEMO_PASSWORD } from '../service/seed';
import { Application, waitFor } from './application';

let app: Application;
beforeAll(async () => {
  app = await Application.launch();
});
afterAll(() => app?.close());
// Believable data again, and nobody is signed in.
beforeEach(() => app.control.reset());

/** Reloads the page, which would keep its state from before the reset. */
async function visit(path: string): Promise<void> {
  await app.page.goto(new URL(path, app.page.url()).href);
}

async function visitSignedIn(path: string): Promise<void> {
  await app.signIn();
  await app.visit(path);
}

const button = (name: string) => app.page.getByRole('button', { name, exact: true });
const accountMenu = () => app.page.getByRole('button', { name: 'Mina Park' });

async function fillInSignIn(): Promise<void> {
  await app.page.getByLabel('Email').fill(DEMO_EMAIL);
  await app.page.getByLabel('Password').fill(DEMO_PASSWORD);
  await app.page.keyboard.press('Enter');
  await accountMenu().waitFor();
}

/** Does something that opens the system browser; answers the address that it was given. */
async function openedBy(action: () => Promise<void>): Promise<URL> {
  const before = app.openedAddresses().length;
  await action();
  return new URL(await waitFor(() => app.openedAddresses()[before], 'the system browser'));
}

it('leads from a protected page over the sign-in back to it, and keeps the session over a restart', async () => {
  await visit('/projects');
  await app.page.waitForURL('**/auth/login?redirect=%2Fprojects');
  await fillInSignIn();
  await app.page.waitForURL('**/projects');

  await app.restart();
  await accountMenu().waitFor();
});

it('signs out within seconds from a service that hangs, for good, also when the application is closed meanwhile', async () => {
  await visitSignedIn('/');
  await app.control.answer({ path: '/auth/logout', hold: true });
  await accountMenu().click();
  await button('Sign out').click();
  const members = () => app.call('quorvel:api', 'request', { method: 'GET', path: '/members' });
  await waitFor(async () => ((await members()) as { status?: number }).status === 401, 'the end of the session');
  await app.restart();
  await button('Sign in').first().click();
  await fillInSignIn();
  await app.control.answer({ path: '/auth/logout', hold: true });
  await accountMenu().click();
  await button('Sign out').click();
  await button('Sign in').first().waitFor({ timeout: 10_000 });
  await app.page.reload();
  await button('Sign in').first().waitFor();
});

it('goes on by itself when the connection is there again after a start without one', async () => {
  const { page, control } = app;
  await app.signIn();
  await page.addInitScript(() =>
    Object.defineProperty(navigator, 'onLine', { get: () => sessionStorage.getItem('offline') === null }),
  );
  await page.evaluate(() => sessionStorage.setItem('offline', 'yes'));
  await control.answer({ path: '/members', drop: true, times: 'always' });
  await app.visit('/projects');
  await page.getByText('Sign-in failed.', { exact: true }).waitFor();
  await control.clearAnswers();
  await page.evaluate(() => {
    sessionStorage.removeItem('offline');
    window.dispatchEvent(new Event('online'));
  });
  await accountMenu().waitFor();
});

it('starts a plugin for somebody who signs in for it, and for nobody who turned away', async () => {
  const { page } = app;
  const dialog = page.getByRole('dialog', { name: 'Choose a Project' });
  await visit('/plugin');
  await button('Start working').first().click();
  await page.getByLabel('Email').waitFor();
  await button('Home').first().click();
  await button('Sign in').first().click();
  await fillInSignIn();
  await page.waitForURL('**/');
  expect(await dialog.count()).toBe(0);

  await accountMenu().click();
  await button('Sign out').click();
  await button('Sign in').first().waitFor();
  await app.visit('/plugin');
  await button('Start working').first().click();
  await fillInSignIn();
  await dialog.waitFor();
});

it('signs in through the browser, by itself or with a pasted code', async () => {
  const { page, control } = app;
  const codePageOf = (opened: URL) => new URL(opened.searchParams.get('redirect') ?? '', opened);
  const exchanges = () => control.requests('POST /auth/native/token');
  await visit('/auth/login');

  const opened = await openedBy(() => button('Sign in with Google').click());
  expect([...opened.searchParams.keys()]).toEqual(['redirect', 'provider']);
  expect(opened.searchParams.get('provider')).toBe('google');
  await control.signInInBrowser(opened.href);
  await accountMenu().waitFor();
  const [exchange] = await exchanges();
  const { codeVerifier } = JSON.parse(exchange?.body ?? '');
  expect(createHash('sha256').update(codeVerifier).digest('base64url')).toBe(
    codePageOf(opened).searchParams.get('challenge'),
  );

  await accountMenu().click();
  await button('Sign out').click();
  await button('Sign in').first().click();
  const codePage = codePageOf(await openedBy(() => button('Login with Kakao').click()));
  await fetch(`${codePage.searchParams.get('redirect_uri')}?code=wrong`);
  await app.alerts().waitFor();
  codePage.searchParams.delete('redirect_uri');
  const [, code = ''] = /<output>(.*)<\/output>/.exec(await control.signInInBrowser(codePage.href)) ?? [];
  await page.getByLabel('One-time sign-in code').fill(code);
  await button('Complete sign-in').click();
  await accountMenu().waitFor();
  expect((await exchanges()).map(({ status }) => status)).toEqual([200, 400, 200]);
});

it('confirms a payment only when it is the one that was asked for', async () => {
  const { page, control } = app;
  // Some services know a customer only after a purchase on their web site.
  await control.buyOnWebSite();
  await visitSignedIn('/pricing');
  const buy = () =>
    openedBy(async () => {
      await page.locator('article', { hasText: '5,000 credits' }).getByRole('button', { name: 'Buy' }).click();
      await page.getByRole('dialog').getByRole('button', { name: 'Confirm' }).click();
    });
  const confirmed = async () =>
    (await control.requests('POST /billing/payment-orders/confirm')).map(({ body }) => JSON.parse(body ?? ''));

  const checkout = await buy();
  await control.payInBrowser(checkout.href);
  await page.getByText('Billing updated. Check your subscription and balance.', { exact: true }).waitFor();
  const orderId = checkout.searchParams.get('orderId');
  expect(await confirmed()).toEqual([{ paymentKey: `pay_${orderId}`, orderId, amount: 48_400 }]);

  await control.payInBrowser((await buy()).href, { amount: 1 });
  await page.getByText(/Payment result does not match the order\. Nothing was paid\.$/).waitFor();

  await buy();
  await button('Stop waiting for authorization').click();
  await page
    .getByText('Authorization was canceled or timed out. No confirmation request was sent.', { exact: true })
    .waitFor();
  await buy();
  expect(await confirmed()).toHaveLength(1);
});

it('exports a whole history as one file, or none', async () => {
  const { page, control } = app;
  const use = (pluginName: string) => ({
    pluginName,
    pluginCategory: '2D',
    creditAmount: -10,
    creditType: 'SUBSCRIPTION',
    usageDate: new Date().toISOString(),
  });
  // One more than the service answers at once.
  const creditUse = [...Array.from({ length: 20 }, () => use('Artwork')), use('=1+1')];
  await control.change({ accounts: [{ email: DEMO_EMAIL, creditUse }] });
  await visitSignedIn('/mypage/credits');
  const [download] = await Promise.all([page.waitForEvent('download'), button('Export CSV').click()]);
  expect(download.suggestedFilename()).toBe('quorvel-credit-usage.csv');
  const lines = (await readFile(await download.path(), 'utf8')).split('\r\n');
  expect(lines[0]).toBe('\uFEFF"Plugin","Category","Credits used","Date"');
  expect(lines).toHaveLength(1 + creditUse.length);
  expect(lines.at(-1)).toMatch(/^"\t=1\+1","2D","10","[^"]+"$/);

  let downloads = 0;
  page.on('download', () => downloads++);
  const payments = (orderName: string) => ({
    path: '/billing/payment-orders',
    body: {
      items: [{ id: 7, orderName, paymentPurpose: 'CREDIT', amount: 12_100, createdAt: '2026-05-01' }],
      hasNext: true,
      nextCursor: 7,
    },
  });
  await control.answer(payments('First page'));
  await control.answer({ ...payments('The same page for ever'), times: 'always' });
  const rows = () => page.getByRole('row').allTextContents();
  await button('Subscription').click();
  await page.getByText('First page').waitFor();
  await button('Export CSV').click();
  await page.getByRole('alert').getByText('Could not load or export payment history.').waitFor();
  expect(await rows()).toEqual([expect.any(String), expect.stringContaining('First page')]);
  expect(downloads).toBe(0);
});

it('corrects the address of a page that the notice board no longer has', async () => {
  const notices = Array.from({ length: 12 }, (_, id) => ({
    id: id + 1,
    title: `Notice ${id + 1}`,
    category: 'EVENT' as const,
    createdAt: new Date().toISOString(),
    content: '',
  }));
  await app.control.change({ notices });
  await visit('/notice?page=3');
  await app.page.getByText('Notice 12').waitFor();
  await app.page.waitForURL('**/notice?page=2');
});
