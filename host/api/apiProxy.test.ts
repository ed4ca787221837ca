import { mkdtemp, rm, truncate, writeFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { type FormData, fetch, Request } from 'undici';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import type { ApiRequestArgs } from '../../shared/bridge';
import type { SessionCookie } from '../shell/shell';
import { type ApiLogRecord, ApiProxyManager } from './apiProxy';
import { TestPage } from './testing/testPage';

interface Received {
  url: string;
  headers: IncomingMessage['headers'];
  body: Buffer;
}

let server: Server;
let origin: string;
let folder: string;
let received: Received[];
/** Runs when a request for /hang has arrived, which is never answered. */
let onHang: () => void;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quorvel-proxy-'));
  server = createServer(async (request, response) => {
    received.push({ url: request.url ?? '', headers: request.headers, body: await buffer(request) });
    if (request.url?.startsWith('/v1/hang')) onHang();
    else if (request.url?.startsWith('/v1/moved')) response.writeHead(302, { location: '/v1/other' }).end();
    else response.writeHead(request.url === '/v1/missing' ? 404 : 200).end('{"answer":"한"}');
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(async () => {
  server.closeAllConnections();
  server.close();
  await rm(folder, { recursive: true });
});

let cookies: SessionCookie[];
let removed: string[];
let log: ApiLogRecord[];
let page: TestPage;
let proxy: ApiProxyManager;

function createProxy(packaged = false, assertUploadPath = async (path: string) => path): ApiProxyManager {
  return new ApiProxyManager({
    session: {
      fetch: (url, options) => fetch(url, { ...options, headers: [...options.headers] }),
      cookies: async () => cookies,
      removeCookie: async (url, name) => void removed.push(`${name} ${url}`),
    },
    assertUploadPath,
    packaged,
    log: (_tag, record) => log.push(record),
  });
}

beforeEach(() => {
  received = [];
  removed = [];
  log = [];
  cookies = [];
  onHang = () => {};
  page = new TestPage();
  proxy = createProxy();
  proxy.initialize('https://quorvel.example/welcome', `${origin}/v1/`);
});
afterEach(() => {
  page.destroy();
  vi.useRealTimers();
});

const request = (args: Partial<ApiRequestArgs>, by = page) =>
  Promise.resolve().then(() => proxy.ops.request({ method: 'GET', path: '/thing', ...args }, by));

/** A request that the service has got and will not answer. */
async function hangingRequest(args: Partial<ApiRequestArgs> = {}, by = page) {
  const arrived = new Promise<void>((resolve) => {
    onHang = resolve;
  });
  const reply = request({ path: '/hang', ...args }, by);
  await arrived;
  return { reply };
}

const register = async (path: string, by = page) => (await proxy.ops.registerUpload({ path }, by)).fileRef;
const withFile = (fileRef: string) => ({
  method: 'POST',
  form: { fields: {}, files: [{ field: 'file', filename: 'a.png', mimeType: 'image/png', fileRef }] },
});

const readForm = ({ headers, body }: Received): Promise<FormData> =>
  new Request(origin, {
    method: 'POST',
    headers: { 'content-type': headers['content-type'] ?? '' },
    body,
  }).formData();

describe('destination', () => {
  it.each([
    ['ftp://api.test/'],
    ['https://user@api.test/'],
    ['https://api.test/?a=1'],
    ['https://api.test/v1?'],
    ['https://api.test/#a'],
  ])('refuses %s', (address) => {
    expect(() => createProxy().initialize('https://quorvel.example/', address)).toThrow('Invalid API destination');
  });

  it('is pinned once', async () => {
    const fresh = createProxy();
    expect(fresh.streamSource.getBaseUrl()).toBeNull();
    expect(() => fresh.ops.configure({}, page)).toThrow('API destination is not initialized');
    fresh.initialize('https://quorvel.example/welcome');
    fresh.initialize('https://quorvel.example/', 'https://quorvel.example/external-api//');
    expect(() => fresh.initialize('https://quorvel.example/', 'https://other.example/')).toThrow(
      'API destination already initialized',
    );
    expect(fresh.ops.configure({}, page)).toEqual({ baseUrl: 'https://quorvel.example/external-api' });
  });

  it.each([
    ['thing?a=1&b=%20', '/v1/thing?a=1&b=%20'],
    ['/thing/../other', '/v1/other'],
    ['', null],
    ['/a#b', null],
    ['/../secret', null],
    ['/%2e%2e/secret', null],
    ['/a/..\\..\\v2', null],
  ])('sends %j to %j', async (path, expected) => {
    if (expected === null) await expect(request({ path })).rejects.toThrow('Invalid API path');
    else await request({ path });
    expect(received.map(({ url }) => url)).toEqual(expected === null ? [] : [expected]);
  });
});

describe('request', () => {
  it('answers every status with its text, and refuses redirects', async () => {
    const date = expect.stringMatching(/ GMT$/);
    expect(await request({})).toEqual({ status: 200, statusText: 'OK', bodyText: '{"answer":"한"}', date });
    expect(await request({ path: '/missing' })).toMatchObject({ status: 404, statusText: 'Not Found' });
    expect(await request({ path: '/moved?token=secret', requestId: 'r1' })).toEqual({
      status: 0,
      statusText: 'NETWORK_ERROR',
      bodyText: '',
      errorCode: 'NETWORK_ERROR',
      diagnostic: { requestId: 'r1', method: 'GET', path: '/v1/moved' },
    });
  });

  it('keeps headers that are the host’s own to itself', async () => {
    const headers = {
      Authorization: 'no',
      COOKIE: 'no=1',
      Origin: 'https://no.example',
      Host: 'no.example',
      'X-Request-ID': 'no',
      'accept-language': 'ko-KR',
      'X-Other': 'yes',
    };
    await request({ headers, requestId: 'r1' });
    await request({});
    expect(received[0]?.headers).toMatchObject({
      origin: 'https://quorvel.example',
      'x-request-id': 'r1',
      'accept-language': 'ko-KR',
      accept: 'application/json',
      'x-other': 'yes',
      host: new URL(origin).host,
    });
    expect(received[0]?.headers).not.toHaveProperty('authorization');
    expect(received[0]?.headers).not.toHaveProperty('cookie');
    expect(received[1]?.headers['accept-language']).toBe('en');
    await expect(request({ headers: { 'bad name': 'x' } })).rejects.toThrow();
    expect(log.at(-1)?.reason).toBe('invalid-request');
  });

  it('sends JSON, null included', async () => {
    await request({ method: 'post', body: { name: '한' }, headers: { 'content-type': 'text/plain' } });
    await request({ method: 'PUT', body: null });
    await request({ method: 'DELETE' });
    expect(received.map(({ headers, body }) => [headers['content-type'], body.toString()])).toEqual([
      ['application/json', '{"name":"한"}'],
      ['application/json', 'null'],
      [undefined, ''],
    ]);
  });

  it.each([
    [{ method: 'HEAD' }, 'Unsupported API method'],
    [{ timeoutMs: 0 }, 'Invalid timeout'],
    [{ timeoutMs: 600_001 }, 'Invalid timeout'],
    [{ timeoutMs: Number.NaN }, 'Invalid timeout'],
    [
      { method: 'POST', form: { fields: {}, files: [{ field: 'f', filename: 'a', mimeType: '' }] } },
      'Missing upload bytes',
    ],
  ])('refuses %j', async (args, message) => {
    await expect(request(args)).rejects.toThrow(message);
    expect(received).toEqual([]);
  });

  it.each<[number, Partial<ApiRequestArgs>]>([
    [600_000, { timeoutMs: 600_000 }],
    [60_000, {}],
    [300_000, { method: 'POST', form: { fields: { name: 'a' } } }],
  ])('ends with its time-out, after %i ms for %j', async (limitMs, args) => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const { reply } = await hangingRequest(args);
    await vi.advanceTimersByTimeAsync(limitMs - 1);
    expect(log).toEqual([]);
    await vi.advanceTimersByTimeAsync(1);
    expect(await reply).toEqual({ status: 0, statusText: 'TIMEOUT', bodyText: '', errorCode: 'TIMEOUT' });
  });

  it('ends when its own page cancels, reloads or closes', async () => {
    const other = new TestPage();
    const cancelled = { errorCode: 'CANCELLED', status: 0 };
    const { reply } = await hangingRequest({ requestId: 'r1' });
    await expect(request({ requestId: 'r1' }, other)).rejects.toThrow('Duplicate request ID');
    const others = await hangingRequest({}, other);
    await proxy.ops.cancel({ requestId: 'r1' }, other);
    await proxy.ops.cancel({ requestId: 'unknown' }, page);
    expect((await request({ path: '/after' })).status).toBe(200);
    await proxy.ops.cancel({ requestId: 'r1' }, page);
    expect(await reply).toMatchObject(cancelled);

    const again = await hangingRequest({ requestId: 'r1' });
    page.reload();
    expect(await again.reply).toMatchObject(cancelled);
    other.destroy();
    expect(await others.reply).toMatchObject(cancelled);
  });

  it('logs neither queries nor, when packaged, what went well', async () => {
    await request({ path: '/thing?token=secret', requestId: 'r1' });
    expect(log).toEqual([
      {
        requestId: 'r1',
        method: 'GET',
        path: '/v1/thing',
        status: 200,
        durationMs: expect.any(Number),
        reason: 'completed',
      },
    ]);
    log = [];
    proxy = createProxy(true);
    proxy.initialize(origin, `${origin}/v1`);
    for (const path of ['/thing', '/missing', '/moved']) await request({ path });
    expect(log.map(({ path, status, reason }) => [path, status, reason])).toEqual([
      ['/v1/missing', 404, 'completed'],
      ['/v1/moved', 0, 'NETWORK_ERROR'],
    ]);
  });

  it('names the network’s code and nothing else of its message', async () => {
    proxy = new ApiProxyManager({
      session: {
        fetch: () => Promise.reject(new Error('net::ERR_CONNECTION_REFUSED at http://api.test/?token=secret')),
        cookies: async () => [],
        removeCookie: async () => {},
      },
      assertUploadPath: async (path) => path,
      packaged: true,
      log: (_tag, record) => log.push(record),
    });
    proxy.initialize(origin, `${origin}/v1`);
    const reply = await request({ path: '/thing?token=secret' });
    expect(reply.diagnostic?.networkCode).toBe('ERR_CONNECTION_REFUSED');
    expect(log[0]?.networkCode).toBe('ERR_CONNECTION_REFUSED');
    expect(JSON.stringify([reply, log])).not.toContain('secret');
  });
});

describe('forms and uploads', () => {
  let file: string;
  const contents = Buffer.from(Array.from({ length: 200_000 }, (_, index) => (index * 31) % 256));
  beforeEach(async () => {
    file = join(folder, 'picked.png');
    await writeFile(file, contents);
  });

  it('sends fields, then files by reference and by value, byte for byte', async () => {
    await request({
      method: 'POST',
      headers: { 'Content-Type': 'text/plain' },
      form: {
        fields: { name: '한', tags: ['b', 'a'], 'the "script"': 'one\ntwo\r\n' },
        files: [
          { field: 'image', filename: '그림.png', mimeType: 'image/png', fileRef: await register(file) },
          { field: 'image', filename: 'b.bin', mimeType: '', bytes: new Uint8Array([0, 255]) },
          { field: 'other', filename: 'c', mimeType: 'text/plain\r\nX-Other: 1', fileRef: await register(file) },
        ],
      },
    });
    const form = await readForm(received[0]!);
    expect([...form.keys()]).toEqual(['name', 'tags', 'tags', 'the "script"', 'image', 'image', 'other']);
    expect([form.get('name'), ...form.getAll('tags')]).toEqual(['한', 'b', 'a']);
    expect(form.get('the "script"')).toBe('one\ntwo\r\n');
    expect(form.get('other')).toMatchObject({ type: 'application/octet-stream' });
    const [picked, given] = form.getAll('image').filter((entry) => typeof entry !== 'string');
    expect([picked?.name, picked?.type, given?.name]).toEqual(['그림.png', 'image/png', 'b.bin']);
    expect(contents.equals(Buffer.from(await picked!.arrayBuffer()))).toBe(true);
    expect([...new Uint8Array(await given!.arrayBuffer())]).toEqual([0, 255]);
  });

  it('takes a reference once, from its page, for the file as it was', async () => {
    const fileRef = await register(file);
    await expect(request(withFile(fileRef), new TestPage())).rejects.toThrow('Invalid upload reference');
    await truncate(file, 5);
    await expect(request(withFile(fileRef))).rejects.toThrow('Upload file changed');
    await expect(request(withFile(fileRef))).rejects.toThrow('Invalid upload reference');

    const sent = await register(file);
    expect((await request(withFile(sent))).status).toBe(200);
    await expect(request(withFile(sent))).rejects.toThrow('Invalid upload reference');
  });

  it('forgets references that are released, expire or lose their page', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const refs = [await register(file), await register(file), await register(file)] as const;
    await proxy.ops.releaseUploads({ fileRefs: [refs[0]] }, new TestPage());
    await proxy.ops.releaseUploads({ fileRefs: [7, refs[1]] }, page);
    await expect(request(withFile(refs[1]))).rejects.toThrow('Invalid upload reference');
    expect((await request(withFile(refs[0]))).status).toBe(200);
    await vi.advanceTimersByTimeAsync(600_000);
    await expect(request(withFile(refs[2]))).rejects.toThrow('Invalid upload reference');
    const late = await register(file);
    page.reload();
    await expect(request(withFile(late))).rejects.toThrow('Invalid upload reference');
  });

  it('registers files of the scope only, and not too many', async () => {
    await expect(register(folder)).rejects.toThrow('Upload requires a file');
    await expect(register(join(folder, 'none'))).rejects.toThrow('ENOENT');
    for (let count = 0; count < 128; count++) await register(file);
    await expect(register(file)).rejects.toThrow('Too many pending uploads');

    proxy = createProxy(false, (path) => {
      throw new Error(`Path is outside the allowed scope: ${path}`);
    });
    proxy.initialize(origin, origin);
    await expect(register(file)).rejects.toThrow('Path is outside the allowed scope');
  });

  it('ends as cancelled when that happens during a file check that fails', async () => {
    const fileRef = await register(file);
    await truncate(file, 5);
    const reply = request({ ...withFile(fileRef), requestId: 'r1' });
    await Promise.resolve();
    await proxy.ops.cancel({ requestId: 'r1' }, page);
    expect(await reply).toMatchObject({ errorCode: 'CANCELLED' });
    expect(received).toEqual([]);
  });
});

it('clears the session: its cookies go, and no others', async () => {
  proxy = createProxy();
  proxy.initialize('https://quorvel.example/', 'https://api.quorvel.example/v1');
  cookies = [
    { name: 'access_token', domain: '.quorvel.example', path: '/', secure: true },
    { name: 'refresh_token', domain: 'api.quorvel.example', path: '/v1', secure: false },
    { name: 'access_token', domain: 'other.example', path: '/', secure: true },
    { name: 'access_token', domain: 'i.quorvel.example', path: '/', secure: true },
    { name: 'theme', domain: '.quorvel.example', path: '/', secure: true },
  ];
  await proxy.ops.clearSession({}, page);
  expect(removed).toEqual(['access_token https://quorvel.example/', 'refresh_token http://api.quorvel.example/v1']);
});

it('clears the session: running requests are aborted, so that a late reply stores no cookie', async () => {
  const { reply } = await hangingRequest();
  await proxy.ops.clearSession({}, page);
  expect(await reply).toMatchObject({ errorCode: 'CANCELLED' });
});
