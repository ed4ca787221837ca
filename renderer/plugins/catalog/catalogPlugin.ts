// The service's catalogue of plugins as it answers it.
import { z } from 'zod';
import { PublicPlugin } from '../../account/public/publicPlugin';

/** Credits travel as text. */
export const CreditPrice = z.object({
  billingType: z.enum(['FIXED', 'SIZED_FIXED', 'TOKEN', 'EXTERNAL', 'FEATURE_FIXED']),
  credit: z.string().nullable(),
  /** One for each feature, or size, that has a price of its own. */
  items: z.array(z.object({ size: z.string().nullish(), feature: z.string(), credit: z.string() })).optional(),
});
export type CreditPrice = z.infer<typeof CreditPrice>;

export const CatalogPlugin = PublicPlugin.extend({ creditPrice: CreditPrice });
export type CatalogPlugin = z.infer<typeof CatalogPlugin>;

export const CatalogPluginList = z.object({ plugins: z.array(CatalogPlugin) });
