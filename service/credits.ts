// Taking credits off an account's balance.
import { type CatalogPlugin, categoryNames } from './pluginCatalog';
import type { Account } from './records';

export const balanceOf = ({ subscriptionCredits, purchasedCredits }: Account): number =>
  subscriptionCredits + purchasedCredits;

/**
 * Those of the subscription go first, and never more than there are. Answers how many were taken, and how to give them
 * back.
 */
export function takeCredits(account: Account, plugin: CatalogPlugin, price: number) {
  const fromSubscription = Math.min(price, account.subscriptionCredits);
  const fromPurchased = Math.min(price - fromSubscription, account.purchasedCredits);
  account.subscriptionCredits -= fromSubscription;
  account.purchasedCredits -= fromPurchased;
  const uses = [
    { creditAmount: -fromPurchased, creditType: 'PERMANENT' },
    { creditAmount: -fromSubscription, creditType: 'SUBSCRIPTION' },
  ]
    .filter(({ creditAmount }) => creditAmount !== 0)
    .map((use) => ({
      pluginName: plugin.title,
      pluginCategory: categoryNames[plugin.category],
      ...use,
      usageDate: new Date().toISOString(),
    }));
  account.creditUse.unshift(...uses);
  return {
    taken: fromSubscription + fromPurchased,
    giveBack() {
      account.subscriptionCredits += fromSubscription;
      account.purchasedCredits += fromPurchased;
      account.creditUse = account.creditUse.filter((use) => !uses.some((taken) => taken === use));
    },
  };
}
