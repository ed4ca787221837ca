import { z } from 'zod';
import { fieldOr, optionalField } from '../../core/api/optionalField';

const text = fieldOr(z.string(), '');

/** A plugin of the service's catalogue, without its price. */
export const PublicPlugin = z.object({
  id: z.number(),
  title: text,
  description: text,
  pluginKey: z.string(),
  iconUrl: text,
  bannerUrl: text,
  /** The server's name of the category, such as "IMAGE_GENERATION". */
  category: text,
  sortNum: optionalField(z.number()),
});
export type PublicPlugin = z.infer<typeof PublicPlugin>;

export const PublicPluginList = z.object({ plugins: z.array(PublicPlugin) });
