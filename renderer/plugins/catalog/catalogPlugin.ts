// The service's catalogue of plugins as it answers it.
import { z } from 'zod';
import { PublicPlugin } from '../../account/public/publicPlugin';
import { optionalField } from '../../core/api/optionalField';
import { CreditCost } from '../../projects/model/pluginDefinition';
import { creditCostFromPrice } from './creditCosts';

/** Credits travel as text. */
export const CreditPrice = z.object({
  billingType: z.enum(['FIXED', 'SIZED_FIXED', 'TOKEN', 'EXTERNAL', 'FEATURE_FIXED']),
  credit: z.string().nullable(),
  /** One for each feature, or size, that has a price of its own. */
  items: optionalField(z.array(z.object({ size: optionalField(z.string()), feature: z.string(), credit: z.string() }))),
});
export type CreditPrice = z.infer<typeof CreditPrice>;

export const CatalogPlugin = PublicPlugin.extend({
  creditPrice: CreditPrice.refine((price) => CreditCost.optional().safeParse(creditCostFromPrice(price)).success, {
    message: 'Credits are whole numbers.',
  }),
});
export type CatalogPlugin = z.infer<typeof CatalogPlugin>;

/** Skips invalid entries: one wrong price hides no other plugin. */
export const CatalogPluginList = z.object({
  plugins: z.array(z.unknown()).transform((entries) =>
    entries.flatMap((entry) => {
      const { data, error } = CatalogPlugin.safeParse(entry);
      if (error) console.warn('Left out a plugin of the catalog.', entry, error);
      return data ?? [];
    }),
  ),
});
