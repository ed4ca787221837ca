// Agents are paid for what they have written, when it is there.
import { refuse } from '../http';
import { categoryNames, pluginCatalog } from '../pluginCatalog';
import type { Account } from '../records';

const WORDS_A_CREDIT = 40;

export function checkBalance({ subscriptionCredits, purchasedCredits }: Account): void {
  if (subscriptionCredits + purchasedCredits <= 0) refuse(402, 'There are no credits left.');
}

/** Answers how many credits were taken: those of the subscription first, and never more than there are. */
export function payForWords(account: Account, pluginKey: string, text: string): number {
  const plugin = pluginCatalog.find((known) => known.pluginKey === pluginKey)!;
  const price = Math.ceil(text.split(/\s+/).length / WORDS_A_CREDIT);
  const fromSubscription = Math.min(price, account.subscriptionCredits);
  const fromPurchased = Math.min(price - fromSubscription, account.purchasedCredits);
  account.subscriptionCredits -= fromSubscription;
  account.purchasedCredits -= fromPurchased;
  for (const [amount, creditType] of [
    [fromPurchased, 'PERMANENT'],
    [fromSubscription, 'SUBSCRIPTION'],
  ] as const) {
    if (amount === 0) continue;
    account.creditUse.unshift({
      pluginName: plugin.title,
      pluginCategory: categoryNames[plugin.category],
      creditAmount: -amount,
      creditType,
      usageDate: new Date().toISOString(),
    });
  }
  return fromSubscription + fromPurchased;
}
