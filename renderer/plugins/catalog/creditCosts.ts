import type { CreditCost } from '../../projects/model/pluginDefinition';
import type { CreditPrice } from './catalogPlugin';

/** What a run costs, or costs at least; undefined where the price names no number. */
export function creditCostFromPrice(price: CreditPrice): CreditCost | undefined {
  if (hasItems(price)) {
    const credits = pricedFeatures(price).map(([, credit]) => credit);
    return credits.length > 0 ? { base: Math.min(...credits), unit: 'from', variable: true } : undefined;
  }
  const base = readCredits(price.credit);
  return base === null ? undefined : { base, variable: price.billingType !== 'FIXED' };
}

export function featureCreditCostsFromPrice(price: CreditPrice): Record<string, number> | undefined {
  const features = hasItems(price) ? pricedFeatures(price) : [];
  return features.length > 0 ? Object.fromEntries(features) : undefined;
}

const hasItems = ({ billingType }: CreditPrice) => billingType === 'SIZED_FIXED' || billingType === 'FEATURE_FIXED';

function pricedFeatures({ items = [] }: CreditPrice): [feature: string, credits: number][] {
  return items.flatMap(({ feature, credit }) => {
    const credits = readCredits(credit);
    return credits === null ? [] : [[feature, credits]];
  });
}

function readCredits(text: string | null): number | null {
  const credits = text === null ? Number.NaN : Number(text);
  return Number.isFinite(credits) ? credits : null;
}
