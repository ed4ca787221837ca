/*
 * Runs `ApiSession` against a simulated service. In `access` and `refresh`, `good` is what the
 * service accepts and `sent` is what the profile's cookies carry. `answer` changes `good` as soon
 * as a renewal arrives but `sent` only with the reply, so a test can hold the reply through `held`
 * and abort or delete in between. `beforeEach` rebuilds this state, because a renewal uses up the
 * first token.
 */
import { Response } from 'undici';
import { beforeEach, expect, it, vi } from 'vitest';
import type { SessionFetchOptions } from '../shell/shell';
import { ApiDestination } from './apiDestination';
import { ApiSession } from './apiSession';

const destination = new ApiDestination('https://quorvel.example', 'https://quorvel.example/api');
const MEMBERS = '/members';

/** A service whose refresh token is good once: what is sent with a used one ends the session. */
let access: { sent: string; good: string };
let refresh: { sent: string; good: string };
let isOver: boolean;
let requests: string[];
let languages: Set<string | undefined>;
/** Lets a reply go; it is held as long as there is one. */
let held: Promise<void> | null;

async function answer(url: string, { withoutCookie, headers, signal }: SessionFetchOptions): Promise<Response> {
  languages.add(new Map(headers).get('accept-language'));
  const carried = { access: access.sent, refresh: withoutCookie === 'refresh_token' ? null : refresh.sent };
  requests.push(`${url.slice(destination.baseUrl.length)}${carried.refresh ? ' with refresh' : ''}`);
  if (isOver) return new Response(null, { status: 401 });
  if (carried.access === access.good) return new Response('{}');
  // Reached with a stale access token. Without a refresh token the request just gets 401; a used
  // one also ends the session for the requests after it.
  if (carried.refresh !== refresh.good) {
    if (carried.refresh) isOver = true;
    return new Response(null, { status: 401 });
  }
  const number = requests.length;
  // The old token is used up before the reply leaves: when request 3 renews, `refresh.good`
  // becomes `refresh 3` while `sent` stays `first` until the reply gets through.
  access.good = `access ${number}`;
  refresh.good = `refresh ${number}`;
  await held;
  signal.throwIfAborted();
  Object.assign(access, { sent: access.good });
  Object.assign(refresh, { sent: refresh.good });
  return new Response('{}');
}

let session: ApiSession;
const send = (path: string, signal = new AbortController().signal, way: 'fetch' | 'fetchRenewed' = 'fetch') =>
  session[way](
    destination.baseUrl + path,
    { method: 'GET', headers: new Headers({ 'accept-language': 'ko' }), redirect: 'error', signal },
    destination,
  );
const status = async (reply: Promise<Response>) => (await reply).status;

beforeEach(() => {
  access = { sent: 'old', good: 'none' };
  refresh = { sent: 'first', good: 'first' };
  isOver = false;
  requests = [];
  languages = new Set();
  held = null;
  session = new ApiSession({ fetch: answer, cookies: async () => [], removeCookie: async () => {} });
});

it('uses a refresh token once, whatever is asked at the same time', async () => {
  const replies = ['/projects', MEMBERS, '/plugins', MEMBERS, '/members?x=1'].map((path) => status(send(path)));
  // The two other paths go out at once, without the refresh token, and get 401. The first
  // `/members` renews as request 3; the two queued behind it carry `access 3` and need no further
  // renewal.
  expect(await Promise.all(replies)).toEqual([401, 200, 401, 200, 200]);
  expect(await status(send('/projects'))).toBe(200);
  expect(requests.filter((request) => request.endsWith('with refresh'))).toHaveLength(3);
});

it('keeps the renewed session when nobody waits for the answer any more', async () => {
  let release = () => {};
  held = new Promise((resolve) => {
    release = resolve;
  });
  const leaving = new AbortController();
  const left = send(MEMBERS, leaving.signal);
  await vi.waitFor(() => expect(requests).toHaveLength(1));
  // Only the caller leaves; the request goes on and the next one queues behind it. Were it cut off
  // here, `first` would be sent a second time and end the session.
  leaving.abort(new Error('gone'));
  await expect(left).rejects.toThrow('gone');
  const next = status(send(MEMBERS));
  release();
  expect(await next).toBe(200);
  expect(await status(send('/projects'))).toBe(200);
});

it('renews the session for event streams, once for all of them and in their language', async () => {
  const streams = ['/agent/events', '/plugins/sse/stream'].map((path) => status(send(path, undefined, 'fetchRenewed')));
  expect(await Promise.all(streams)).toEqual([200, 200]);
  // Both streams get 401, share one renewal and are sent again: five requests, one of them to
  // `/members`.
  expect(requests.filter((request) => request.startsWith(MEMBERS))).toHaveLength(1);
  expect([...languages]).toEqual(['ko']);
});

it('brings no deleted session back', async () => {
  let release = () => {};
  held = new Promise((resolve) => {
    release = resolve;
  });
  const renewal = send(MEMBERS);
  await vi.waitFor(() => expect(requests).toHaveLength(1));
  await session.delete('quorvel.example');
  release();
  await expect(renewal).rejects.toThrow();
  expect(access.sent).toBe('old');
  held = null;
  isOver = true;
  // The deletion aborted only the renewals before it, so this one reaches the service and gets 401
  // instead of a rejection.
  expect(await status(send(MEMBERS))).toBe(401);
});

it('renews no session that is just being deleted', async () => {
  const cookie = { name: 'refresh_token', domain: 'quorvel.example', path: '/', secure: true };
  const removeCookie = async () => {
    // The browser takes its time.
    await new Promise((resolve) => setTimeout(resolve, 20));
    refresh.sent = '';
  };
  session = new ApiSession({ fetch: answer, cookies: async () => [cookie], removeCookie });
  const deleted = session.delete('quorvel.example');
  // The request waits until the cookie is removed. Sent at once, it would carry `first`, renew and
  // store `access 1`.
  expect(await status(send(MEMBERS))).toBe(401);
  await deleted;
  expect([access.sent, refresh.sent]).toEqual(['old', '']);
});
