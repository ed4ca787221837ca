// undici is slow to load: whoever needs it imports this part on first use.
import { type Dispatcher, EnvHttpProxyAgent, fetch, type RequestInit, type Response } from 'undici';
import { trustedContext } from './authorities';
import { isDirect, type ProxySettings, systemProxy } from './systemProxy';

/** People take their computer from one network to another. */
const SETTINGS_AGE_MS = 60_000;

/** As the environment names it; null where it names none. */
function environmentProxy(env: NodeJS.ProcessEnv): ProxySettings | null {
  const setting = (name: string) => env[name] ?? env[name.toUpperCase()];
  const [http = '', https = ''] = ['http_proxy', 'https_proxy'].map((name) => setting(name) || setting('all_proxy'));
  return http || https ? { http, https, direct: [] } : null;
}

/** Every request of the host goes the way that those of its pages go, save to this computer itself. */
function createNetwork(proxy: ProxySettings | null, env: NodeJS.ProcessEnv): Dispatcher {
  const withScheme = (address = '') => (address === '' || address.includes('://') ? address : `http://${address}`);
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
    proxyTls: connect,
  };
  const through = (http?: string, https?: string) =>
    new EnvHttpProxyAgent({ ...options, httpProxy: withScheme(http), httpsProxy: withScheme(https) });
  const network = through(proxy?.http, proxy?.https);
  if (!proxy?.direct.length) return network;
  const direct = through();
  return network.compose((dispatch) => (request, handler) => {
    const { hostname } = new URL(String(request.origin));
    return isDirect(proxy, hostname) ? direct.dispatch(request, handler) : dispatch(request, handler);
  });
}

class Network {
  #dispatcher: Dispatcher | null = null;
  #settings = '';
  #readAt = Number.NEGATIVE_INFINITY;
  #reading: Promise<unknown> = Promise.resolve();

  /** As the settings were when they were last read; they are read again while it is used. */
  async dispatcher(): Promise<Dispatcher> {
    if (performance.now() - this.#readAt > SETTINGS_AGE_MS) {
      this.#readAt = performance.now();
      this.#reading = this.#read();
    }
    if (!this.#dispatcher) await this.#reading;
    return this.#dispatcher as Dispatcher;
  }

  async #read(): Promise<void> {
    const proxy = environmentProxy(process.env) ?? (await systemProxy());
    const settings = JSON.stringify(proxy);
    if (this.#dispatcher && settings === this.#settings) return;
    this.#settings = settings;
    this.#dispatcher = createNetwork(proxy, process.env);
  }
}

const network = new Network();

export async function send(url: string | URL, request: RequestInit): Promise<Response> {
  return fetch(url, { ...request, dispatcher: await network.dispatcher() });
}
