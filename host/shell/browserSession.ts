/*
 * Sends HTTP requests from the host with the browser's cookies, and answers the requests for the
 * application's scheme that the browser has paused. The jar lives in the browser: nothing here
 * caches it, so each hop of a `fetch` reads it over DevTools and writes received cookies back
 * before the next hop starts. `fetch` walks redirects itself around `send`, which makes one
 * request. `serve` must come before `answer`; until then paused requests are failed.
 */
import type { RequestInit, Response } from 'undici';
import { toAppUrl } from './appAddress';
import { belongsTo, cookieHeader, EXPIRED, type JarCookie, type NewCookie, parseSetCookie } from './cookies';
import type { DevToolsClient } from './devtoolsPipe';
import { networkError } from './networkErrors';
import type { PartitionSession, ServedReply, ServedRequest, SessionCookie, SessionFetchOptions } from './shell';

const MAX_REDIRECTS = 20;

/** The browser's one profile: its cookies, requests that carry them, and the answers to the application's scheme. */
export class BrowserSession implements PartitionSession {
  /**
   * Checked at the start of each hop, so setting it ends a redirect chain midway but doesn't stop
   * a request already under way.
   */
  offline = false;
  /**
   * Called at each use and not in the constructor, so the session can be built before there is a
   * client.
   */
  private readonly browser: () => DevToolsClient;
  private serveRequest: ((request: ServedRequest) => Promise<ServedReply>) | null = null;
  private userAgent: Promise<string> | undefined;

  constructor(browser: () => DevToolsClient) {
    this.browser = browser;
  }

  serve(answer: (request: ServedRequest) => Promise<ServedReply>): void {
    this.serveRequest = answer;
  }

  /** Answers a request for the application's scheme that the browser has paused. */
  async answer(requestId: string, url: string, method: string): Promise<void> {
    try {
      // Thrown inside the `try`, so that the browser is still told of the failure: a paused
      // request waits until it is fulfilled or failed.
      if (!this.serveRequest) throw new Error('Nothing serves the application.');
      const { status, headers, body } = await this.serveRequest({ url: toAppUrl(url), method });
      this.browser().tell('Fetch.fulfillRequest', {
        requestId,
        responseCode: status,
        responseHeaders: Object.entries(headers).map(([name, value]) => ({ name, value })),
        body: body && Buffer.from(body.buffer, body.byteOffset, body.byteLength).toString('base64'),
      });
    } catch (error) {
      console.warn(`No answer to ${toAppUrl(url)}:`, error);
      this.browser().tell('Fetch.failRequest', { requestId, errorReason: 'Failed' });
    }
  }

  async cookies(): Promise<SessionCookie[]> {
    const jar = await this.jar();
    return jar.map(({ name, domain, path, secure }) => ({ name, domain, path, secure }));
  }

  async removeCookie(url: string, name: string): Promise<void> {
    const address = new URL(url);
    // One name may stand in the jar several times, with different domains or paths. Each match is
    // overwritten by an expired cookie of the same domain and path. A domain with a leading dot is
    // passed on; without one it is left out, so that the replacement is host-only too.
    const matching = (await this.jar()).filter((cookie) => cookie.name === name && belongsTo(cookie, address));
    for (const { domain, path, secure, httpOnly } of matching) {
      const host = domain.replace(/^\./, '');
      await this.store({
        name,
        value: '',
        url: `${secure ? 'https' : 'http'}://${host}${path}`,
        path,
        ...(domain.startsWith('.') && { domain }),
        secure,
        httpOnly,
        expires: EXPIRED,
      });
    }
  }

  async fetch(url: string, options: SessionFetchOptions): Promise<Response> {
    const { redirect, signal, withoutCookie } = options;
    // A copy, because hops delete from it. The deletions use lower-case names, which a Map matches
    // exactly; a Headers object yields its names that way.
    const headers = new Map([...options.headers]);
    let { method, body } = options;
    let target = new URL(url);
    for (let hops = 0; ; hops++) {
      // undici buffers a body that it may have to send again after a redirect: uploads refuse redirects.
      const mode = redirect === 'error' ? 'error' : 'manual';
      const reply = await this.send(
        target,
        { method, headers: [...headers], body, signal, redirect: mode },
        withoutCookie,
      );
      if (![301, 302, 303, 307, 308].includes(reply.status)) return reply;
      const location = reply.headers.get('location');
      if (location === null) return reply;
      await reply.body?.cancel();
      // `hops` counts from 0, so 20 redirects are followed and the 21st redirecting reply throws.
      if (hops === MAX_REDIRECTS) throw new Error('net::ERR_TOO_MANY_REDIRECTS');
      const next = new URL(location, target);
      if (!/^https?:$/.test(next.protocol)) throw new Error('net::ERR_UNSAFE_REDIRECT');
      // A 303 turns any method but HEAD into GET; 301 and 302 do so for POST alone. A PUT answered
      // with 302 stays a PUT with its body, and 307 and 308 change nothing.
      const becomesGet = reply.status === 303 ? method !== 'HEAD' : reply.status < 303 && method === 'POST';
      if (becomesGet) {
        method = 'GET';
        body = undefined;
        for (const name of ['content-type', 'content-length', 'content-encoding']) headers.delete(name);
      }
      // Gone for the rest of the chain, even if a later hop returns to the first origin.
      if (next.origin !== target.origin) headers.delete('authorization');
      target = next;
    }
  }

  /** One request: cookies from the jar, and back into it. */
  private async send(
    url: URL,
    request: RequestInit & { signal: AbortSignal; headers: [string, string][] },
    withoutCookie?: string,
  ): Promise<Response> {
    if (this.offline) throw new Error('net::ERR_INTERNET_DISCONNECTED');
    const { signal } = request;
    const headers = new Map(request.headers);
    const jar = await this.jar();
    const cookies = cookieHeader(
      jar.filter(({ name }) => name !== withoutCookie),
      url,
    );
    if (cookies) headers.set('cookie', cookies);
    if (!headers.has('user-agent')) headers.set('user-agent', await this.plainUserAgent());
    // Loaded on first use: the browser's start doesn't wait for it.
    const { send } = await import('./httpClient');
    // The signal may have fired while the jar, the user agent or the module was awaited.
    signal.throwIfAborted();
    const reply = await send(url, { ...request, headers: [...headers] }).catch((error: unknown) => {
      signal.throwIfAborted();
      throw networkError(error);
    });
    // Cookies of an aborted request are dropped. Those stored now are in the jar before any later command.
    signal.throwIfAborted();
    const now = Date.now();
    // A missing or malformed date parses to NaN, and the local time stands in.
    const sentAt = Date.parse(reply.headers.get('date') ?? '') || now;
    const received = reply.headers.getSetCookie().map((header) => parseSetCookie(header, url, now, sentAt));
    await Promise.all(received.map((cookie) => cookie && this.store(cookie)));
    signal.throwIfAborted();
    return reply;
  }

  private async jar(): Promise<JarCookie[]> {
    return (await this.browser().send<{ cookies: JarCookie[] }>('Storage.getCookies')).cookies;
  }

  /** A cookie that the browser refuses is dropped, as it would be in a page. */
  private async store(cookie: NewCookie): Promise<void> {
    await this.browser()
      .send('Storage.setCookies', { cookies: [cookie] })
      .catch(() => {});
  }

  private plainUserAgent(): Promise<string> {
    // The promise is kept, not its result, so calls that overlap share one command.
    this.userAgent ??= this.browser()
      .send<{ userAgent: string }>('Browser.getVersion')
      .then(({ userAgent }) => plainUserAgent(userAgent));
    return this.userAgent;
  }
}

/** A hidden browser says so in its user agent; services refuse it then. */
export const plainUserAgent = (userAgent: string): string => userAgent.replace('HeadlessChrome', 'Chrome');
