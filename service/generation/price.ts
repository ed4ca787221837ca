// What a generation costs. It is paid for before it begins.
import { balanceOf, takeCredits } from '../credits';
import { refuse } from '../http';
import type { Language } from '../language';
import type { CatalogPlugin } from '../pluginCatalog';
import type { Account } from '../records';

const notEnough = {
  en: (price: number, balance: number) => `This costs ${price} credits, and you have ${balance}.`,
  ko: (price: number, balance: number) => `${price} 크레딧이 필요하지만 ${balance} 크레딧이 남아 있습니다.`,
  fr: (price: number, balance: number) => `Cela coûte ${price} crédits, et il vous en reste ${balance}.`,
};

/** Takes the catalogue's price, or that of one of its features. Answers how to give it back. */
export function payFor(account: Account, plugin: CatalogPlugin, feature: string | undefined, language: Language) {
  const { credit, items } = plugin.creditPrice;
  const price = Number(items?.find((item) => item.feature === feature)?.credit ?? credit);
  const balance = balanceOf(account);
  if (price > balance) refuse(402, notEnough[language](price, balance));
  return takeCredits(account, plugin, price).giveBack;
}
