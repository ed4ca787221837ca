import type { CreditTier, MediaInputConfig } from './mediaInputConfig';

type Pricing = Pick<
  MediaInputConfig,
  'creditCost' | 'creditFeatureDropdownId' | 'promptCreditTiers' | 'featureCreditCosts'
>;

/** What one generation costs. The same figure is shown on the button and kept in the history. */
export function estimateCreditCost(
  config: Pricing,
  dropdowns: Readonly<Record<string, string>>,
  promptLength = 0,
): number {
  const feature = pricedFeature(config, dropdowns, promptLength);
  return (feature === undefined ? undefined : config.featureCreditCosts?.[feature]) ?? config.creditCost;
}

function pricedFeature(
  { creditFeatureDropdownId, promptCreditTiers }: Pricing,
  dropdowns: Readonly<Record<string, string>>,
  promptLength: number,
): string | undefined {
  if (creditFeatureDropdownId) return dropdowns[creditFeatureDropdownId];
  return promptCreditTiers?.find(({ boundary }) => boundary >= promptLength)?.feature;
}

/** How many characters more cost the next price; null at the last one. */
export function charsToNextCreditTier(promptLength: number, tiers: readonly CreditTier[]): number | null {
  const index = tiers.findIndex(({ boundary }) => boundary >= promptLength);
  const tier = tiers[index];
  return tier && index < tiers.length - 1 ? tier.boundary - promptLength + 1 : null;
}
