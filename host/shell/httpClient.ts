// undici is slow to load: whoever needs it imports this part on first use.
import { EnvHttpProxyAgent, fetch, type RequestInit, type Response } from 'undici';

/**
 * Every request of the host goes the way that those of its pages go: through the proxy that the environment names, save to
 * this computer itself.
 */
function createNetwork(env: NodeJS.ProcessEnv): EnvHttpProxyAgent {
  const setting = (name: string) => env[name] ?? env[name.toUpperCase()];
  const proxyFor = (scheme: string) => {
    const proxy = setting(`${scheme}_proxy`) || setting('all_proxy');
    return proxy && (proxy.includes('://') ? proxy : `http://${proxy}`);
  };
  const direct = setting('no_proxy')?.trim() ?? '';
  return new EnvHttpProxyAgent({
    httpProxy: proxyFor('http') ?? '',
    httpsProxy: proxyFor('https') ?? '',
    noProxy: direct === '*' ? direct : `${direct},localhost,127.0.0.1,[::1]`,
    // Plain requests need no tunnel, and many proxies allow none for them.
    proxyTunnel: false,
    // Generations and event streams may be silent for as long as they like: callers set their own limits.
    headersTimeout: 0,
    bodyTimeout: 0,
    connect: { timeout: 0 },
  });
}

let network: EnvHttpProxyAgent | undefined;

export function send(url: string | URL, request: RequestInit): Promise<Response> {
  network ??= createNetwork(process.env);
  return fetch(url, { ...request, dispatcher: network });
}
