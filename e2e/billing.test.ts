// Nobody pays twice, whatever happens between the browser, the service and this window.
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { DEMO_EMAIL, SECOND_EMAIL } from '../service/seed';
import { Application, waitFor } from './application';

const ENROLL = '/billing/subscriptions/enroll/confirm';
const CONFIRM_CREDIT = '/billing/payment-orders/confirm';
const DONE = 'Billing updated. Check your subscription and balance.';

// One member, who has no plan yet, goes on from test to test.
let app: Application;
beforeAll(async () => {
  app = await Application.launch();
  // Some services know a customer only after a purchase on their web site.
  for (const email of [DEMO_EMAIL, SECOND_EMAIL]) await app.control.buyOnWebSite(email);
  await app.signIn(SECOND_EMAIL);
});
afterAll(() => app?.close());
beforeEach(() => app.control.clearRequests());

const button = (name: string) => app.page.getByRole('button', { name, exact: true });
const text = (words: string) => app.page.getByText(words, { exact: true });
const planCard = (name: string) =>
  app.page.locator('article', { has: app.page.getByRole('heading', { name, exact: true }) });

/** Confirms the dialog that a button opens. */
async function press(name: string, within = app.page.locator('body')): Promise<void> {
  await within.getByRole('button', { name }).click();
  await app.page.getByRole('dialog').getByRole('button', { name: 'Confirm' }).click();
}

/** Does the same up to the page in the system browser; answers its address. */
async function checkout(name: string, within?: ReturnType<typeof planCard>): Promise<string> {
  const before = app.openedAddresses().length;
  await press(name, within);
  return waitFor(() => app.openedAddresses()[before], 'the checkout page');
}

const confirmations = () => app.control.requests(`POST ${ENROLL}`);

it('takes a declined card for declined, however the payment is listed meanwhile', async () => {
  const { control, page } = app;
  await app.visit('/pricing');
  await control.payInBrowser(await checkout('Buy', planCard('5,000 credits')), { answer: 'decline' });
  await page.getByRole('alert').getByText('Could not confirm the change.').waitFor();
  await control.payInBrowser(await checkout('Buy', planCard('5,000 credits')), { answer: 'cancel' });
  await page
    .getByRole('alert')
    .getByText(/The payment was canceled\. Nothing was paid\.$/)
    .waitFor();
  expect(await control.requests(`POST ${CONFIRM_CREDIT}`)).toHaveLength(1);
});

it('finds a payment whose reply was lost, and shows its credits everywhere', async () => {
  const { control, page } = app;
  await app.visit('/pricing');
  await control.answer({ method: 'POST', path: CONFIRM_CREDIT, status: 504, carriedOut: true });
  await control.payInBrowser(await checkout('Buy', planCard('5,000 credits')));
  await text(DONE).waitFor();
  expect(await control.requests(`POST ${CONFIRM_CREDIT}`)).toHaveLength(1);
  await page.getByRole('button', { name: 'Smoke account B' }).click();
  await page.getByRole('dialog').getByText('6,120', { exact: true }).waitFor();
  await page.keyboard.press('Escape');
});

it('keeps a payment in view that takes its time, also on other pages and after a restart', async () => {
  const { control } = app;
  await app.visit('/pricing');
  await control.answer({ method: 'POST', path: ENROLL, hold: true });
  await control.payInBrowser(await checkout('Subscribe', planCard('Basic')));
  await control.waitForRequests(`POST ${ENROLL}`);
  const confirming = () => app.page.getByText(/^Confirming the payment\./).waitFor();
  await confirming();

  await button('Home').first().click();
  await button('Pricing').click();
  await confirming();
  expect(await planCard('Basic').getByRole('button', { name: 'Subscribe' }).isDisabled()).toBe(true);

  await app.kill();
  await app.start();
  await app.visit('/mypage/subscription');
  await confirming();
  await control.release();
  await text(DONE).waitFor();
  await app.visit('/pricing');
  await planCard('Basic').getByRole('button', { name: 'Current plan' }).waitFor();
  expect(await confirmations()).toHaveLength(1);
});

it('sells no plan that the member got on the web site meanwhile', async () => {
  const { control, page } = app;
  const [mina] = (await control.fixture()).accounts;
  const subscribeOnTheWeb = () =>
    control.change({ accounts: [{ email: SECOND_EMAIL, subscription: mina?.subscription ?? null }] });
  const readAgainWithoutPlan = async () => {
    await control.change({ accounts: [{ email: SECOND_EMAIL, subscription: null }] });
    await page.reload();
    await waitFor(() => planCard('Pro').getByRole('button', { name: 'Subscribe' }).isEnabled(), 'the subscription');
  };
  await readAgainWithoutPlan();
  const opened = await checkout('Subscribe', planCard('Pro'));
  await subscribeOnTheWeb();
  await control.payInBrowser(opened);
  const refused = page.getByText(/You already have this plan\. Nothing was paid\.$/);
  await refused.waitFor();
  await planCard('Pro').getByRole('button', { name: 'Current plan' }).waitFor();

  await readAgainWithoutPlan();
  await subscribeOnTheWeb();
  const before = app.openedAddresses().length;
  await press('Subscribe', planCard('Pro'));
  await refused.waitFor();
  expect(app.openedAddresses()).toHaveLength(before);
  expect(await confirmations()).toEqual([]);
});

it('lets a wait for the browser be stopped from every billing page, and hands it to no other account or document', async () => {
  const { page, control } = app;
  await app.signIn(DEMO_EMAIL);
  await app.visit('/mypage/subscription');
  await checkout('Change payment card');
  await button('Credit usage').click();
  await button('Subscription').click();
  await button('Stop waiting for authorization').click();
  await text('Authorization was canceled or timed out. No confirmation request was sent.').waitFor();

  await checkout('Change payment card');
  await page.reload();
  await checkout('Change payment card');
  await button('Stop waiting for authorization').waitFor();
  await page.getByRole('button', { name: 'Mina Park' }).click();
  await button('Sign out').click();
  await button('Sign in').first().waitFor();

  await app.signIn(SECOND_EMAIL);
  await app.visit('/pricing');
  await control.payInBrowser(await checkout('Buy', planCard('1,000 credits')));
  await text(DONE).waitFor();
});
