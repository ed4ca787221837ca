import { z } from 'zod';

/** The service's catalogue of plugins as it answers it. */

const text = z
  .string()
  .nullish()
  .transform((value) => value ?? '');

/** Credits travel as text. */
export const CreditPrice = z.object({
  billingType: z.enum(['FIXED', 'SIZED_FIXED', 'TOKEN', 'EXTERNAL', 'FEATURE_FIXED']),
  credit: z.string().nullable(),
  /** One for each feature, or size, that has a price of its own. */
  items: z.array(z.object({ size: z.string().nullish(), feature: z.string(), credit: z.string() })).optional(),
});
export type CreditPrice = z.infer<typeof CreditPrice>;

export const CatalogPlugin = z.object({
  id: z.number(),
  title: text,
  description: text,
  pluginKey: z.string(),
  pluginTypeId: z.number().optional(),
  iconUrl: text,
  bannerUrl: text,
  defaultImageUrl: text,
  /** The server's name of the category, such as "IMAGE_GENERATION". */
  category: text,
  creditPrice: CreditPrice,
  sortNum: z.number().optional(),
});
export type CatalogPlugin = z.infer<typeof CatalogPlugin>;

export const CatalogPluginList = z.object({ plugins: z.array(CatalogPlugin), totalCount: z.number().optional() });
