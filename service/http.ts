// What every area of the service shares: the type of a request's context, reading a body, asking for a session.
import type { HttpBindings } from '@hono/node-server';
import type { Context, MiddlewareHandler } from 'hono';
import { getCookie } from 'hono/cookie';
import { HTTPException } from 'hono/http-exception';
import type { ContentfulStatusCode } from 'hono/utils/http-status';
import type { z } from 'zod';
import type { Account } from './records';
import type { ServiceState } from './state';

export interface ServiceEnv {
  Bindings: HttpBindings;
  Variables: { account: Account };
}

export const ACCESS_COOKIE = 'access_token';
export const REFRESH_COOKIE = 'refresh_token';

/** Ends the request with this status and `{message}`. */
export function refuse(status: ContentfulStatusCode, message: string): never {
  throw new HTTPException(status, { message });
}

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
  return refuse(
    400,
    result.error.issues.map((issue) => `${issue.path.join('.') || 'body'}: ${issue.message}`).join('; '),
  );
}

export function positiveId(text: string | undefined): number {
  const id = Number(text);
  return Number.isSafeInteger(id) && id > 0 ? id : refuse(400, 'The id must be a positive integer.');
}

/** Answers 401 without a session; with one, the account is there as `c.var.account`. */
export function signedIn(state: ServiceState): MiddlewareHandler<ServiceEnv> {
  return async (c, next) => {
    const session = state.session(getCookie(c, ACCESS_COOKIE));
    const account = session && state.account(session.email);
    if (!account) return c.json({ message: 'Sign in required.' }, 401);
    c.set('account', account);
    await next();
  };
}

/** Goes on once the request has been answered, or its sender has left. */
export function afterReply({ env: { outgoing } }: Context<ServiceEnv>, goOn: () => void): void {
  if (outgoing.destroyed) goOn();
  else outgoing.once('close', goOn);
}
