// Everything that generates: the media plugins, and looking after what they have begun.
import { Hono } from 'hono';
import { type ServiceEnv, signedIn } from '../http';
import type { Pace } from '../pace';
import type { ServiceState } from '../state';
import type { Generations } from './generations';
import { imagePlugins } from './imagePlugins';
import { questionsApi } from './questions';
import { soundPlugins } from './soundPlugins';
import { spriteSheetsApi } from './spriteSheets';
import { threeDApi } from './threeD';

export function generationApi(state: ServiceState, pace: Pace, generations: Generations): Hono<ServiceEnv> {
  const { results: files } = generations;
  const api = new Hono<ServiceEnv>();
  for (const plugin of [...imagePlugins, ...soundPlugins]) {
    api.post(plugin.path, signedIn(state), async (c) => generations.begin(c, await plugin.order(c, state, files)));
  }
  api.route('/', questionsApi(state));
  api.route('/', spriteSheetsApi(state, pace, generations, files));
  api.route('/', threeDApi(state, generations, files));
  return api;
}
