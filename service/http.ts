// What every area of the service shares: the type of a request's context, reading a body, asking for a session.
import type { HttpBindings } from '@hono/node-server';
import type { Context, MiddlewareHandler } from 'hono';
import { generateCookie, getCookie } from 'hono/cookie';
import { HTTPException } from 'hono/http-exception';
import type { ContentfulStatusCode } from 'hono/utils/http-status';
import type { z } from 'zod';
import { type Manner, toJson } from './manner';
import type { Account } from './records';
import type { ServiceState, Session } from './state';

export interface ServiceEnv {
  Bindings: HttpBindings;
  Variables: { account: Account };
}

export const ACCESS_COOKIE = 'access_token';
export const REFRESH_COOKIE = 'refresh_token';

/** Ends the request with this status and the reason. */
export function refuse(status: ContentfulStatusCode, message: string): never {
  throw new HTTPException(status, { message });
}

/** Answers a request that has failed. */
export function failure(c: Context, { errorReason }: Manner, error: Error): Response {
  const status = error instanceof HTTPException ? error.status : 500;
  const { message } = error;
  if (errorReason === 'in message') return c.json({ message }, status);
  if (status === 401 || status >= 500) return c.body(null, status);
  return c.json({ detail: message }, status);
}

/** Lets `c.json` answer in the service's manner. */
export const speaking =
  (manner: Manner): MiddlewareHandler<ServiceEnv> =>
  async (c, next) => {
    const { json } = c;
    c.json = ((body: unknown, status?: ContentfulStatusCode) =>
      json(JSON.parse(toJson(body, manner)), status)) as typeof json;
    await next();
  };

export async function readBody<T>(c: Context, schema: z.ZodType<T>): Promise<T> {
  const text = await c.req.text();
  let body: unknown;
  try {
    body = JSON.parse(text);
  } catch {
    refuse(400, 'The request body is not JSON.');
  }
  return parsed(schema, body);
}

/** What a request sent, when it fits; else the request is refused. */
export function parsed<T>(schema: z.ZodType<T>, value: unknown): T {
  const result = schema.safeParse(value);
  if (result.success) return result.data;
  refuse(400, result.error.issues.map(({ path, message }) => `${path.join('.') || 'body'}: ${message}`).join('; '));
}

/** Refuses duplicates, which have the id of an earlier request, where the service's manner says so. */
export function refuseRepeated(state: ServiceState, account: Account, { requestId }: { requestId: string }): void {
  if (state.isRepeated(account, requestId)) refuse(400, 'This request was sent before.');
}

export function positiveId(text: string | undefined): number {
  const id = Number(text);
  return Number.isSafeInteger(id) && id > 0 ? id : refuse(400, 'The id must be a positive integer.');
}

export function setSessionCookie(
  { env }: Context<ServiceEnv>,
  { manner, sessionSeconds }: ServiceState,
  name: string,
  value: string,
): void {
  const lifetime = manner.cookies === 'with Max-Age' && { maxAge: sessionSeconds };
  // Set on Node's own response: event streams bypass the framework's.
  env.outgoing.appendHeader(
    'set-cookie',
    generateCookie(name, value, { path: '/', httpOnly: true, sameSite: 'Lax', ...lifetime }),
  );
}

/** That of the request's cookies. When the access cookie is no longer good, the refresh cookie renews both. */
export function sessionOf(c: Context<ServiceEnv>, state: ServiceState): Session | undefined {
  const known = state.session(getCookie(c, ACCESS_COOKIE));
  if (known) return known;
  const renewed = state.renewSession(getCookie(c, REFRESH_COOKIE));
  if (renewed) {
    setSessionCookie(c, state, ACCESS_COOKIE, renewed.token);
    setSessionCookie(c, state, REFRESH_COOKIE, renewed.refreshToken);
  }
  return renewed;
}

/** Answers 401 without a session; with one, the account is there as `c.var.account`. */
export function signedIn(state: ServiceState): MiddlewareHandler<ServiceEnv> {
  return async (c, next) => {
    const session = sessionOf(c, state);
    const account = (session && state.account(session.email)) ?? refuse(401, 'Sign in required.');
    c.set('account', account);
    await next();
  };
}

/** Goes on once the request has been answered, or its sender has left. */
export function afterReply({ env: { outgoing } }: Context<ServiceEnv>, goOn: () => void): void {
  if (outgoing.destroyed) goOn();
  else outgoing.once('close', goOn);
}
