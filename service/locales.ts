// The languages that the service answers in.
import { Hono } from 'hono';
import type { ServiceEnv } from './http';
import type { Pace } from './pace';
import type { ServiceState } from './state';

export function localesApi(state: ServiceState, pace: Pace): Hono<ServiceEnv> {
  return new Hono<ServiceEnv>().get('/locales', async (c) => {
    await pace.takeSeconds(state.manner.localesSeconds);
    return c.json({ items: state.locales });
  });
}
