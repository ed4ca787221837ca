// undici is slow to load: whoever needs it imports this part on first use.
import { subscribe } from 'node:diagnostics_channel';
import type { Socket } from 'node:net';
import { type Dispatcher, EnvHttpProxyAgent, fetch, type RequestInit, type Response } from 'undici';
import { errorCode } from '../../shared/errorCode';
import { isDirect, type ProxySettings, systemProxy } from './systemProxy';
import { trustedContext } from './trustedContext';

/** How long the proxy's settings are cached: people move between networks. */
const SETTINGS_AGE_MS = 60_000;
/** TCP keep-alive: a connection whose packets vanish ends 10 s later. One that works never does. */
const KEEP_ALIVE_MS = 10_000;
const AWAKE_EVERY_MS = 5_000;
/** A timer this late means that the computer has slept: a busy one is never so late. */
const SLEEP_MS = 25_000;

/** As the environment names it; null where it names none. */
function environmentProxy(env: NodeJS.ProcessEnv): ProxySettings | null {
  const setting = (name: string) => env[name] ?? env[name.toUpperCase()];
  const [http = '', https = ''] = ['http_proxy', 'https_proxy'].map((name) => setting(name) || setting('all_proxy'));
  return http || https ? { http, https, direct: [] } : null;
}

/** The address in the form that undici takes. What is none counts as no proxy, as it does for browsers. */
function proxyAddress(given: string): string {
  const address = given === '' || given.includes('://') ? given : `http://${given}`;
  // Names are always looked up by the proxy. One that speaks an older version mostly speaks this one too.
  const known = address.replace(/^socks\w*:/i, 'socks5:');
  if (known === '' || isProxy(known)) return known;
  console.warn('The address of the proxy can not be used: requests go without it.');
  return '';
}

/** Whether undici takes the address: with any other, every request would fail. */
function isProxy(address: string): boolean {
  try {
    const { protocol, username, password } = new URL(address);
    decodeURIComponent(username + password);
    return ['http:', 'https:', 'socks5:'].includes(protocol);
  } catch {
    return false;
  }
}

/** Every request of the host goes the way that those of its pages go, save to this computer itself. */
function createNetwork(proxy: ProxySettings | null, env: NodeJS.ProcessEnv): Dispatcher {
  const { http, https, direct: exceptions } = proxy ?? { http: '', https: '', direct: [] };
  const [httpProxy, httpsProxy] = [proxyAddress(http), proxyAddress(https)];
  const notProxied = (env.no_proxy ?? env.NO_PROXY)?.trim() ?? '';
  const connect = { timeout: 0, secureContext: trustedContext(env), keepAliveInitialDelay: KEEP_ALIVE_MS };
  const options = {
    noProxy: notProxied === '*' ? notProxied : `${notProxied},localhost,127.0.0.1,[::1]`,
    // Plain requests need no tunnel, and many proxies allow none for them.
    proxyTunnel: false,
    // Generations and event streams may be silent for as long as they like: callers set their own limits.
    headersTimeout: 0,
    bodyTimeout: 0,
    connect,
    // With it, SOCKS proxies would be asked over TLS as well.
    ...(![httpProxy, httpsProxy].some((address) => /^socks/i.test(address)) && { proxyTls: connect }),
  };
  const network = new EnvHttpProxyAgent({ ...options, httpProxy, httpsProxy });
  if (!httpProxy && !httpsProxy) return network;
  const direct = new EnvHttpProxyAgent({ ...options, httpProxy: '', httpsProxy: '' });
  return network.compose((dispatch) => (request, handler) => {
    const { protocol, hostname } = new URL(String(request.origin));
    // A proxy for plain requests may allow no others.
    const isProxied =
      (protocol === 'https:' ? httpsProxy : httpProxy) !== '' && !isDirect({ direct: exceptions }, hostname);
    return isProxied ? dispatch(request, handler) : direct.dispatch(request, handler);
  });
}

/**
 * No connection outlives a sleep of the computer, but there is no error: requests and event streams would wait for ever.
 */
class Connections {
  /** Closed ones stay until the next look. */
  private readonly open = new Set<Socket>();
  private awakeAt = Date.now();

  constructor() {
    subscribe('undici:client:connected', (message) => this.open.add((message as { socket: Socket }).socket));
    setInterval(() => this.endAfterSleep(), AWAKE_EVERY_MS).unref();
  }

  /** The time of day goes on while the computer sleeps; timers don't. */
  endAfterSleep(): void {
    const now = Date.now();
    const hasSlept = now - this.awakeAt > AWAKE_EVERY_MS + SLEEP_MS;
    this.awakeAt = now;
    const lost = () => Object.assign(new Error('The computer has slept.'), { code: 'ECONNRESET', syscall: 'read' });
    for (const socket of this.open) {
      if (hasSlept) socket.destroy(lost());
      if (socket.destroyed) this.open.delete(socket);
    }
  }
}

class Network {
  private current: Dispatcher | null = null;
  private settings = '';
  private readAt = Number.NEGATIVE_INFINITY;
  private reading: Promise<unknown> = Promise.resolve();

  /** Uses the cached settings. Stale ones are read again in the background. */
  async dispatcher(): Promise<Dispatcher> {
    if (performance.now() - this.readAt > SETTINGS_AGE_MS) {
      this.readAt = performance.now();
      this.reading = this.read();
    }
    if (!this.current) await this.reading;
    return this.current as Dispatcher;
  }

  /** The dispatcher for the present settings; null when they are still those that were tried. */
  async otherThan(tried: Dispatcher): Promise<Dispatcher | null> {
    this.readAt = performance.now();
    this.reading = this.read();
    await this.reading;
    return this.current === tried ? null : this.current;
  }

  private async read(): Promise<void> {
    const proxy = environmentProxy(process.env) ?? (await systemProxy());
    const settings = JSON.stringify(proxy);
    if (this.current && settings === this.settings) return;
    this.settings = settings;
    this.current = createNetwork(proxy, process.env);
  }
}

const connections = new Connections();
const network = new Network();

/** With these errors no server was reached: the request may be sent again. */
const UNREACHED: ReadonlySet<string | undefined> = new Set(['ECONNREFUSED', 'ENOTFOUND', 'EAI_AGAIN']);

export async function send(url: string | URL, request: RequestInit): Promise<Response> {
  connections.endAfterSleep();
  const dispatcher = await network.dispatcher();
  try {
    return await fetch(url, { ...request, dispatcher });
  } catch (failure) {
    // The proxy may have gone with the VPN, and the settings changed with it.
    const isUnreached = UNREACHED.has(errorCode((failure as Error).cause));
    const other = isUnreached ? await network.otherThan(dispatcher) : null;
    if (!other) throw failure;
    return fetch(url, { ...request, dispatcher: other });
  }
}
