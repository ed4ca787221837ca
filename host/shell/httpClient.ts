// undici is slow to load: whoever needs it imports this part on first use.
import { type Dispatcher, EnvHttpProxyAgent, fetch, type RequestInit, type Response } from 'undici';
import { isDirect, type ProxySettings, systemProxy } from './systemProxy';
import { trustedContext } from './trustedContext';

/** People take their computer from one network to another. */
const SETTINGS_AGE_MS = 60_000;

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

/** For others undici fails, and with it every request. */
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
  const connect = { timeout: 0, secureContext: trustedContext(env) };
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

class Network {
  private current: Dispatcher | null = null;
  private settings = '';
  private readAt = Number.NEGATIVE_INFINITY;
  private reading: Promise<unknown> = Promise.resolve();

  /** As the settings were when they were last read; they are read again while it is used. */
  async dispatcher(): Promise<Dispatcher> {
    if (performance.now() - this.readAt > SETTINGS_AGE_MS) {
      this.readAt = performance.now();
      this.reading = this.read();
    }
    if (!this.current) await this.reading;
    return this.current as Dispatcher;
  }

  private async read(): Promise<void> {
    const proxy = environmentProxy(process.env) ?? (await systemProxy());
    const settings = JSON.stringify(proxy);
    if (this.current && settings === this.settings) return;
    this.settings = settings;
    this.current = createNetwork(proxy, process.env);
  }
}

const network = new Network();

export async function send(url: string | URL, request: RequestInit): Promise<Response> {
  return fetch(url, { ...request, dispatcher: await network.dispatcher() });
}
