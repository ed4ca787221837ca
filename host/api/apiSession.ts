// The signed-in session at the service: a pair of cookies in the profile. The access token lasts minutes; the refresh token
// renews both and is good once. Two requests that carry it at the same time would end the session, and so would a reply
// that nobody waits for any more. So it leaves only with the question who is signed in, one at a time, and what comes back
// is always kept.
import { randomUUID } from 'node:crypto';
import type { Response } from 'undici';
import type { PartitionSession, SessionFetchOptions } from '../shell/shell';
import type { ApiDestination } from './apiDestination';

const ACCESS_TOKEN = 'access_token';
const REFRESH_TOKEN = 'refresh_token';
/** Others wait for a renewal: one that isn't answered has to end. */
const RENEWAL_TIMEOUT_MS = 60_000;

export type Profile = Pick<PartitionSession, 'fetch' | 'cookies' | 'removeCookie'>;

export class ApiSession {
  private readonly profile: Profile;
  private lastRenewal: Promise<unknown> = Promise.resolve();
  private renewal: Promise<void> | null = null;
  /** Ends the renewals of a session that is deleted: their cookies may not come after it. */
  private deleted = new AbortController();

  constructor(profile: Profile) {
    this.profile = profile;
  }

  fetch(url: string, options: SessionFetchOptions, { baseUrl }: ApiDestination): Promise<Response> {
    const [address] = url.split('?', 1);
    if (options.method === 'GET' && address === `${baseUrl}/members`) return this.fetchAlone(url, options);
    // The service forgets all of the session.
    if (address === `${baseUrl}/auth/logout`) return this.profile.fetch(url, options);
    return this.profile.fetch(url, { ...options, withoutCookie: REFRESH_TOKEN });
  }

  /** For requests that the page knows nothing of: one that is refused renews the session and goes once more. */
  async fetchRenewed(url: string, options: SessionFetchOptions, destination: ApiDestination): Promise<Response> {
    const reply = await this.fetch(url, options, destination);
    if (reply.status !== 401) return reply;
    await reply.body?.cancel();
    await this.renew(destination, new Map(options.headers).get('accept-language') ?? 'en');
    return this.fetch(url, options, destination);
  }

  /** Deletes its cookies, those of the domains above the service too. */
  async delete(apiHost: string): Promise<void> {
    this.deleted.abort();
    this.deleted = new AbortController();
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

  /** After the one before it. Whoever asked may leave; the answer is waited for all the same. */
  private async fetchAlone(url: string, { signal, ...options }: SessionFetchOptions): Promise<Response> {
    signal.throwIfAborted();
    const left = new AbortController();
    const answered = this.lastRenewal.then(async () => {
      signal.throwIfAborted();
      const limits = [left.signal, this.deleted.signal, AbortSignal.timeout(RENEWAL_TIMEOUT_MS)];
      const reply = await this.profile.fetch(url, { ...options, signal: AbortSignal.any(limits) });
      // Its cookies are kept by now.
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
