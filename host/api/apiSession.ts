// The signed-in session at the service: two cookies in the profile. The access token lasts minutes; the refresh token
// renews both and is single-use. Sending it twice, or losing the reply with its successor, would end the session. So
// only `GET /members` carries it, one request at a time, and the reply's cookies are stored even when the caller has
// aborted.
import { randomUUID } from 'node:crypto';
import type { Response } from 'undici';
import type { PartitionSession, SessionFetchOptions } from '../shell/shell';
import type { ApiDestination } from './apiDestination';

const ACCESS_TOKEN = 'access_token';
const REFRESH_TOKEN = 'refresh_token';
/** Renewals run one at a time: one without an answer would block the others. */
const RENEWAL_TIMEOUT_MS = 60_000;

export type Profile = Pick<PartitionSession, 'fetch' | 'cookies' | 'removeCookie'>;

export class ApiSession {
  private readonly profile: Profile;
  private lastRenewal: Promise<unknown> = Promise.resolve();
  private renewal: Promise<void> | null = null;
  /** Aborts renewals when the session is deleted: a late reply would store its cookies again. */
  private deleted = new AbortController();
  /** Renewals wait until the cookies are gone: else they would bring a session back that is just being deleted. */
  private deletion: Promise<unknown> = Promise.resolve();

  constructor(profile: Profile) {
    this.profile = profile;
  }

  fetch(url: string, options: SessionFetchOptions, { baseUrl }: ApiDestination): Promise<Response> {
    const [address] = url.split('?', 1);
    if (options.method === 'GET' && address === `${baseUrl}/members`) return this.fetchAlone(url, options);
    // Logout carries both cookies, so that the service ends the whole session.
    if (address === `${baseUrl}/auth/logout`) return this.profile.fetch(url, options);
    return this.profile.fetch(url, { ...options, withoutCookie: REFRESH_TOKEN });
  }

  /** For the host's own requests: after a 401 the session is renewed, and the request is retried once. */
  async fetchRenewed(url: string, options: SessionFetchOptions, destination: ApiDestination): Promise<Response> {
    const reply = await this.fetch(url, options, destination);
    if (reply.status !== 401) return reply;
    await reply.body?.cancel();
    await this.renew(destination, new Map(options.headers).get('accept-language') ?? 'en');
    return this.fetch(url, options, destination);
  }

  /** Deletes the session's cookies, those of parent domains too. */
  delete(apiHost: string): Promise<void> {
    this.deleted.abort();
    this.deleted = new AbortController();
    const deletion = this.removeCookies(apiHost);
    this.deletion = deletion.catch(() => {});
    return deletion;
  }

  private async removeCookies(apiHost: string): Promise<void> {
    for (const cookie of await this.profile.cookies()) {
      const domain = cookie.domain.replace(/^\./, '');
      const reachesApi = apiHost === domain || apiHost.endsWith(`.${domain}`);
      if (![ACCESS_TOKEN, REFRESH_TOKEN].includes(cookie.name) || !reachesApi) continue;
      await this.profile.removeCookie(`${cookie.secure ? 'https' : 'http'}://${domain}${cookie.path}`, cookie.name);
    }
  }

  private renew(destination: ApiDestination, language: string): Promise<void> {
    const { baseUrl, productOrigin } = destination;
    const headers = new Headers({
      accept: 'application/json',
      'accept-language': language,
      origin: productOrigin,
      'x-request-id': randomUUID(),
    });
    const ask = async () => {
      const signal = AbortSignal.timeout(RENEWAL_TIMEOUT_MS);
      const request = { method: 'GET', headers, redirect: 'error', signal } as const;
      const reply = await this.fetch(`${baseUrl}/members`, request, destination);
      await reply.body?.cancel();
    };
    this.renewal ??= ask().finally(() => {
      this.renewal = null;
    });
    return this.renewal;
  }

  /** One renewal after another. Each goes on when its caller aborts, so that the new cookies are stored. */
  private async fetchAlone(url: string, { signal, ...options }: SessionFetchOptions): Promise<Response> {
    signal.throwIfAborted();
    const left = new AbortController();
    const answered = this.lastRenewal.then(async () => {
      await this.deletion;
      signal.throwIfAborted();
      const limits = [left.signal, this.deleted.signal, AbortSignal.timeout(RENEWAL_TIMEOUT_MS)];
      const reply = await this.profile.fetch(url, { ...options, signal: AbortSignal.any(limits) });
      // The cookies are stored: from here on an abort may end the reply.
      if (signal.aborted) left.abort();
      else signal.addEventListener('abort', () => left.abort(), { once: true });
      return reply;
    });
    this.lastRenewal = answered.catch(() => {});
    return new Promise((resolve, reject) => {
      answered.then(resolve, reject);
      signal.addEventListener('abort', () => reject(signal.reason), { once: true });
    });
  }
}
