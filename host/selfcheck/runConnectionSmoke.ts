/*
 * Lets the product's first load fail without a network, checks the page that stands in for it,
 * then retries with the network back until the login form shows. The steps build on each other:
 * the retry needs the failure page that the offline part left open, and a failed step throws, so a
 * result exists only after a full pass.
 */
import { isTrustedDocument } from '../urlPolicy';
import { waitForRenderer, whileOffline } from './checkedPage';
import { demand, failureOf, type SelfCheck } from './selfCheck';

export interface ConnectionSmokeResult {
  initialFailurePage: true;
  fallbackIpcRejected: true;
  retryToProduct: true;
}

const RETRY_MS = 30_000;

/** A start without a network, and the way back from it. Begins signed out. */
export async function runConnectionSmoke(check: SelfCheck): Promise<ConnectionSmokeResult> {
  const { page, shell, productUrl, loadProduct } = check;
  await whileOffline(page, shell.session, async () => {
    demand(!(await loadProduct()), 'Offline initial load unexpectedly succeeded.');
    const refusal = await failureOf(page.ask('capabilities'));
    demand(refusal !== undefined, 'Connection failure page gained native privileges.');
    demand((await page.ask('linkOf', '#retry')) === productUrl, 'Connection retry destination was lost.');
  });
  // Taken before the click, as leaving this address is how `hasLeft` knows that the retry has
  // begun.
  const failurePage = page.window.url();
  await page.ask('click', '#retry');
  const hasLeft = async () => page.window.url() !== failurePage && (await page.ask('isLoaded'));
  await waitForRenderer(page, hasLeft, 'Connection retry timed out.', RETRY_MS);
  demand(isTrustedDocument(page.window.url(), productUrl), 'Retry did not return to the product origin.');
  const hasForm = () => page.ask('has', 'main input');
  await waitForRenderer(page, hasForm, 'Shared login did not return after reconnect');
  return { initialFailurePage: true, fallbackIpcRejected: true, retryToProduct: true };
}
