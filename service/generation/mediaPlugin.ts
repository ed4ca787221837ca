// What the media plugins have in common: a form comes in, an order for a generation comes out.
import type { Context } from 'hono';
import type { z } from 'zod';
import type { ServiceEnv } from '../http';
import { type Language, languageOf } from '../language';
import type { Account } from '../records';
import type { ServiceState } from '../state';
import { type Picture, readForm } from './forms';
import type { Content, Order } from './generations';
import type { ResultFiles } from './resultFiles';

interface Ids {
  projectId?: number | undefined;
  workChannelId?: number | undefined;
  prompt: string;
}

interface Work<Fields> {
  account: Account;
  fields: Fields;
  pictures: Record<string, Picture[]>;
  /** The addresses of all pictures, which the history shows. */
  uploads: string[];
  files: ResultFiles;
  /** Of whoever asks. */
  language: Language;
}

interface MediaPluginParts<Fields> {
  pluginKey: string;
  path: string;
  fields: z.ZodType<Fields>;
  /** The fields that take pictures, and how many each. */
  pictures: Record<string, number>;
  /** How long it takes at the real pace. */
  seconds: number;
  /** The priced feature that a request asks for. */
  feature?: (fields: Fields) => string;
  /** The options that the history remembers. */
  tags?: (fields: Fields) => Record<string, string | number>;
  make: (work: Work<Fields>) => Promise<Content> | Content;
}

export interface MediaPlugin {
  path: string;
  order(c: Context<ServiceEnv>, state: ServiceState, files: ResultFiles): Promise<Order>;
}

export function mediaPlugin<Fields extends Ids>(plugin: MediaPluginParts<Fields>): MediaPlugin {
  return {
    path: plugin.path,
    async order(c, state, files) {
      const { fields, pictures } = await readForm(c, plugin.fields, plugin.pictures);
      const uploads = Object.values(pictures).flatMap((list) => list.map((picture) => state.addUpload(picture)));
      const { account } = c.var;
      const language = languageOf(c);
      return {
        pluginKey: plugin.pluginKey,
        projectId: fields.projectId,
        workChannelId: fields.workChannelId,
        seconds: plugin.seconds,
        ...(plugin.feature && { feature: plugin.feature(fields) }),
        content: {
          prompt: fields.prompt,
          reference_images: uploads,
          inspector_tags: [plugin.tags?.(fields) ?? {}],
        },
        make: () => plugin.make({ account, fields, pictures, uploads, files, language }),
      };
    },
  };
}
