import { once } from 'node:events';
import { createServer, type Server } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import { type AddressInfo, connect, createServer as createSocketServer } from 'node:net';
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { certificates } from '../testing/certificates';
import { networkError } from './networkErrors';

const { systemProxy } = vi.hoisted(() => ({ systemProxy: vi.fn() }));
vi.mock(import('./systemProxy'), async (original) => ({ ...(await original()), systemProxy }));

let asked: string[];
let server: Server;
let address: string;

beforeEach(async () => {
  vi.resetModules();
  systemProxy.mockResolvedValue(null);
  asked = [];
  // Both the proxy and a service on this computer.
  server = createServer((request, response) => {
    asked.push(`${request.method} ${request.url}`);
    response.end('answered');
  });
  server.on('connect', (request, socket) => {
    asked.push(`${request.method} ${request.url}`);
    socket.end('HTTP/1.1 403 Forbidden\r\n\r\n');
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  address = `127.0.0.1:${(server.address() as AddressInfo).port}`;
  for (const name of ['http_proxy', 'https_proxy', 'all_proxy', 'no_proxy'])
    for (const variable of [name, name.toUpperCase()]) vi.stubEnv(variable, undefined);
});
afterEach(() => {
  vi.unstubAllEnvs();
  server.closeAllConnections();
  server.close();
});

async function outcomeOf(...urls: string[]): Promise<string[]> {
  const { send } = await import('./httpClient');
  return Promise.all(
    urls.map((url) =>
      send(url, {}).then(
        (reply) => reply.text(),
        () => 'failed',
      ),
    ),
  );
}

it('sends through the proxy of the environment, save to this computer and to hosts that are named', async () => {
  vi.stubEnv('HTTPS_PROXY', `http://${address}`);
  vi.stubEnv('http_proxy', address);
  vi.stubEnv('no_proxy', 'direct.invalid');
  expect(await outcomeOf('http://service.invalid/a', `http://${address}/b`, 'http://x.direct.invalid/')).toEqual([
    'answered',
    'answered',
    'failed',
  ]);
  expect(asked.sort()).toEqual(['GET /b', 'GET http://service.invalid/a']);
  await outcomeOf('https://service.invalid/c');
  expect(asked).toContain('CONNECT service.invalid:443');
});

it('sends through a SOCKS proxy, which looks up the names', async () => {
  const socks = createSocketServer((socket) => {
    socket.once('data', () => {
      socket.write(Buffer.from([5, 0]));
      socket.once('data', (wanted) => {
        asked.push(wanted.toString('latin1', 5, 5 + (wanted[4] ?? 0)));
        socket.write(Buffer.from([5, 0, 0, 1, 0, 0, 0, 0, 0, 0]));
        socket.pipe(connect(Number(address.split(':')[1]))).pipe(socket);
      });
    });
  });
  await once(socks.listen(0, '127.0.0.1'), 'listening');
  vi.stubEnv('ALL_PROXY', `socks5h://127.0.0.1:${(socks.address() as AddressInfo).port}`);
  expect(await outcomeOf('http://service.invalid/a')).toEqual(['answered']);
  expect(asked).toEqual(['service.invalid', 'GET /a']);
  socks.close();
});

it('takes a proxy only for what it is set for, and an address that is none for no proxy', async () => {
  vi.stubEnv('http_proxy', address);
  expect(await outcomeOf('https://service.invalid/a')).toEqual(['failed']);
  expect(asked).toEqual([]);
  for (const none of ['http://not an address', 'direct://', 'http://half%:encoded@proxy.invalid']) {
    vi.resetModules();
    vi.stubEnv('http_proxy', none);
    expect(await outcomeOf(`http://${address}/b`)).toEqual(['answered']);
  }
});

it('tells a proxy that refuses from a service that does', async () => {
  vi.stubEnv('https_proxy', address);
  const { send } = await import('./httpClient');
  const failure = await send('https://service.invalid/', {}).catch(networkError);
  expect(failure).toMatchObject({ message: 'net::ERR_TUNNEL_CONNECTION_FAILED' });
});

it('sends directly where no host may go through the proxy', async () => {
  vi.stubEnv('http_proxy', `http://${address}`);
  vi.stubEnv('NO_PROXY', '*');
  expect(await outcomeOf('http://service.invalid/a')).toEqual(['failed']);
  expect(asked).toEqual([]);
});

it('trusts whom the system trusts, and nobody else', async () => {
  const secure = createSecureServer(certificates, (_, response) => response.end('answered'));
  await once(secure.listen(0, '127.0.0.1'), 'listening');
  const url = `https://localhost:${(secure.address() as AddressInfo).port}/`;
  const { send } = await import('./httpClient');
  const failure = await send(url, {}).catch(networkError);
  expect(failure).toMatchObject({ message: 'net::ERR_CERT_AUTHORITY_INVALID' });
  vi.resetModules();
  vi.stubEnv('SSL_CERT_FILE', certificates.authorityFile);
  expect(await outcomeOf(url)).toEqual(['answered']);
  secure.closeAllConnections();
  secure.close();
});

it.each([
  ['http://127.0.0.1:1', 'was closed'],
  ['http://proxy.invalid', 'has no address outside of the VPN'],
])('sends another way when the proxy %s %s and is set no more', async (gone) => {
  const settings = (proxy: string) => ({ http: proxy, https: proxy, direct: [] });
  for (const [url, request] of [
    ['http://service.invalid/a', 'GET http://service.invalid/a'],
    ['https://service.invalid/', 'CONNECT service.invalid:443'],
  ] as const) {
    vi.resetModules();
    systemProxy.mockResolvedValueOnce(settings(gone)).mockResolvedValue(settings(address));
    await outcomeOf(url);
    expect(asked.pop()).toBe(request);
  }
});

it('gives up all connections after a sleep of the computer, and asks on new ones', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const connected: unknown[] = [];
  server.on('connection', (socket) => connected.push(socket));
  server.prependListener('request', ({ url }, response) => {
    if (url === '/events') response.flushHeaders();
    if (url === '/events' || url === '/lost') response.end = () => response;
  });
  const { send } = await import('./httpClient');
  const events = await send(`http://${address}/events`, {});
  const hanging = once(server, 'request');
  const lost = send(`http://${address}/lost`, {}).catch(networkError);
  await hanging;
  expect(await outcomeOf(`http://${address}/idle`)).toEqual(['answered']);
  vi.setSystemTime(Date.now() + 60_000);
  expect(await outcomeOf(`http://${address}/new`)).toEqual(['answered']);
  expect(connected).toHaveLength(4);
  expect(await lost).toMatchObject({ message: 'net::ERR_CONNECTION_RESET' });
  await expect(events.text()).rejects.toThrow('terminated');
});
