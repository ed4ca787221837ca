// What a generation costs, and taking it off the balance.
import { refuse } from '../http';
import type { Language } from '../language';
import { type CatalogPlugin, categoryNames } from '../pluginCatalog';
import type { Account } from '../records';

const notEnough = {
  en: (price: number, balance: number) => `This costs ${price} credits, and you have ${balance}.`,
  ko: (price: number, balance: number) => `${price} 크레딧이 필요하지만 ${balance} 크레딧이 남아 있습니다.`,
  fr: (price: number, balance: number) => `Cela coûte ${price} crédits, et il vous en reste ${balance}.`,
};

/** The catalogue's price, or that of one of the features that it names. */
export function priceOf({ creditPrice }: CatalogPlugin, feature?: string): number {
  const item = creditPrice.items?.find((priced) => priced.feature === feature);
  return Number(item?.credit ?? creditPrice.credit ?? refuse(400, `There is no price for ${feature}.`));
}

/** Credits of the subscription go first. Answers how to give everything back. */
export function takeCredits(account: Account, plugin: CatalogPlugin, price: number, language: Language): () => void {
  const balance = account.subscriptionCredits + account.purchasedCredits;
  if (price > balance) refuse(402, notEnough[language](price, balance));
  const fromSubscription = Math.min(price, account.subscriptionCredits);
  const fromPurchased = price - fromSubscription;
  account.subscriptionCredits -= fromSubscription;
  account.purchasedCredits -= fromPurchased;
  const uses = [
    { creditAmount: -fromSubscription, creditType: 'SUBSCRIPTION' },
    { creditAmount: -fromPurchased, creditType: 'PERMANENT' },
  ]
    .filter((use) => use.creditAmount !== 0)
    .map((use) => ({
      ...use,
      pluginName: plugin.title,
      pluginCategory: categoryNames[plugin.category],
      usageDate: new Date().toISOString(),
    }));
  account.creditUse.unshift(...uses);
  return () => {
    account.subscriptionCredits += fromSubscription;
    account.purchasedCredits += fromPurchased;
    account.creditUse = account.creditUse.filter((use) => !uses.some((taken) => taken === use));
  };
}
