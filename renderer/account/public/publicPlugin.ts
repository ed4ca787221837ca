import { z } from 'zod';

const text = z
  .string()
  .nullish()
  .transform((value) => value ?? '');

/** What the public pages read of a plugin of the service's catalogue. */
const PublicPlugin = z.object({
  id: z.number(),
  title: text,
  description: text,
  pluginKey: z.string(),
  iconUrl: text,
  bannerUrl: text,
  /** The server's name of the category. */
  category: text,
  sortNum: z.number().optional(),
});
export type PublicPlugin = z.infer<typeof PublicPlugin>;

export const PublicPluginList = z.object({ plugins: z.array(PublicPlugin) });
