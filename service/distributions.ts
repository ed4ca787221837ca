// The newest builds of the application. None by default, so that nobody is sent after an update that doesn't exist.
import { Hono } from 'hono';
import type { ServiceEnv } from './http';
import type { ServiceState } from './state';

export function distributionsApi(state: ServiceState): Hono<ServiceEnv> {
  return new Hono<ServiceEnv>().get('/app-distributions', (c) => c.json(state.distributions));
}
