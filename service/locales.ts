// The languages that the service answers in.
import { Hono } from 'hono';
import type { ServiceEnv } from './http';
import type { ServiceState } from './state';

export function localesApi(state: ServiceState): Hono<ServiceEnv> {
  return new Hono<ServiceEnv>().get('/locales', (c) => c.json({ items: state.locales }));
}
