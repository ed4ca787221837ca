// What every request of a client has to keep to, whichever area it is for. The areas check bodies and forms themselves.
import type { MiddlewareHandler } from 'hono';
import { refuse, type ServiceEnv } from './http';
import { pathBelowBase } from './requestLog';

/** The queries that there are. All other addresses have none. */
const queries: [path: RegExp, names: string[]][] = [
  [/^\/plugins$/, ['category']],
  [/^\/notices$/, ['cursor', 'category']],
  [/^\/credits\/history$/, ['startDate', 'endDate', 'limit', 'cursor']],
  [/^\/billing\/payment-orders$/, ['cursor', 'limit', 'startDate', 'endDate']],
  [/^\/ai-workspace\/projects(\/\d+\/workspaces)?$/, ['surface']],
  [/^\/ai-workspace\/projects\/\d+\/history$/, ['category', 'pluginId', 'cursor', 'limit', 'sort_order']],
  [/^\/ai-workspace\/work-channels\/\d+\/history$/, ['category', 'sort_order', 'limit', 'cursor']],
  [/^\/plugins\/3d-generator\/animation-presets$/, ['sourceMessageId']],
  [/^\/agent\/files$/, ['localProjectId']],
  [/^\/agent\/plan\/files\/[^/]+$/, ['workChannelId']],
  [/^\/agent\/plan\/documents(\/\d+)?$/, ['workChannelId', 'expectedVersion']],
  [/^\/agent\/events$/, ['after']],
  [/^\/plugins\/godot-editor-agent\/runs\/[^/]+\/events$/, ['after_sequence']],
];

/** Asked for by pages and by the update check, which send what their browser sends. */
const openToAll = ['/auth/login', '/auth/logout', '/locales', '/app-distributions'];
const streams = /^\/(plugins\/sse\/stream|agent\/events|plugins\/godot-editor-agent\/runs\/[^/]+\/events)$/;

/** Refuses unknown queries and missing headers. */
export const requestRules: MiddlewareHandler<ServiceEnv> = async (c, next) => {
  const path = pathBelowBase(c);
  if (path.startsWith('/__')) return next();
  const known = queries.find(([pattern]) => pattern.test(path))?.[1] ?? [];
  for (const name of Object.keys(c.req.query())) if (!known.includes(name)) refuse(400, `There is no query "${name}".`);
  if (!openToAll.includes(path)) {
    const accepted = streams.test(path) ? 'text/event-stream' : 'application/json';
    if (c.req.header('accept') !== accepted) refuse(406, `Accept must be ${accepted}.`);
    // Browsers leave the origin out when they only read.
    const needed = ['accept-language', ...(streams.test(path) ? [] : ['x-request-id'])];
    if (c.req.method !== 'GET') needed.push('origin');
    for (const name of needed) if (!c.req.header(name)) refuse(400, `The header ${name} is missing.`);
    const hasBody = Number(c.req.header('content-length') ?? 0) > 0;
    const type = c.req.header('content-type') ?? '';
    if (hasBody && !/^(application\/json$|multipart\/form-data;)/.test(type)) {
      refuse(415, 'The body must be JSON or a form.');
    }
  }
  await next();
};
