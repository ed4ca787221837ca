// The endpoints of both agents.
import { Hono } from 'hono';
import type { ServiceEnv } from '../http';
import type { ServiceState } from '../state';
import type { Agents } from './agents';
import { codeApi } from './code/codeApi';
import { planApi } from './planning/planApi';

export function agentsApi(state: ServiceState, agents: Agents): Hono<ServiceEnv> {
  const api = new Hono<ServiceEnv>();
  for (const area of [planApi(state, agents), codeApi(state, agents)]) api.route('/', area);
  return api;
}
