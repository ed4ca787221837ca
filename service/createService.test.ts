/*
 * Runs the service on a free loopback port and drives it over HTTP the way an application would,
 * checking status codes, bodies, cookies and stream bytes. The tests share one running service.
 * Its control client resets it before each test, so what one test buys, deletes or plans doesn't
 * reach the next. The same control client does what an ordinary client can't: it expires sessions,
 * plans or holds answers, reads the request log and writes to open streams. The last test starts a
 * service of its own, because it shuts it down.
 */
import { createHash } from 'node:crypto';
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { type RunningService, startService } from './createService';
import { DEMO_EMAIL, DEMO_PASSWORD, SECOND_EMAIL } from './seed';
import { TestClient } from './testClient';

/**
 * Set in beforeAll, so it can be read inside hooks and tests but not while the describe blocks are
 * being collected.
 */
let service: RunningService;

beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.close());
// The promise is returned, so a test doesn't begin before the reset has finished.
beforeEach(() => service.control.reset());

/**
 * A function, because the address isn't known until the service runs. Each call gives a client
 * with its own cookies, so two accounts can be signed in side by side.
 */
const client = () => new TestClient(service.url);

describe('sessions', () => {
  it('live in HttpOnly cookies with a lifetime, until they end', async () => {
    const mina = client();
    expect((await mina.request('GET', '/members')).status).toBe(401);
    expect((await mina.request('POST', '/auth/login', { email: DEMO_EMAIL, password: 'wrong' })).status).toBe(400);

    // getSetCookie keeps the two headers apart, where get would join them into one string.
    const cookies = (await mina.signIn()).headers.getSetCookie();
    expect(cookies).toHaveLength(2);
    // 2592000 seconds are 30 days. The pattern also fixes the order: Max-Age has to come before
    // HttpOnly.
    for (const cookie of cookies) expect(cookie).toMatch(/^(access|refresh)_token=.+Max-Age=2592000;.*HttpOnly/);
    expect(await mina.json('GET', '/members')).toMatchObject({
      member: { email: DEMO_EMAIL, customerKey: 'cus_mina' },
    });

    // The second account is the control sample: expiring the first one's sessions must give 401
    // there and leave this one at 200.
    const other = client();
    await other.signIn(SECOND_EMAIL);
    await service.control.expire(DEMO_EMAIL);
    expect((await mina.request('GET', '/credits/balance')).status).toBe(401);
    expect((await other.request('GET', '/credits/balance')).status).toBe(200);

    await other.request('POST', '/auth/logout', {});
    expect(other.cookies.size).toBe(0);
  });

  it('start with a code from the browser, which only its own verifier redeems', async () => {
    // 43 characters is the shortest verifier that PKCE permits. The challenge is its SHA-256 in
    // base64url, which has no padding.
    const verifier = 'v'.repeat(43);
    const challenge = createHash('sha256').update(verifier).digest('base64url');
    const redirect = `/auth/native?${new URLSearchParams({ challenge })}`;
    // The redirect has a query of its own and is encoded a second time here, so that the challenge
    // stays part of it instead of becoming a parameter of the login page.
    const opened = `${service.url}/auth/login?${new URLSearchParams({ redirect, provider: 'google' })}`;
    const page = await service.control.signInInBrowser(opened, SECOND_EMAIL);
    const [, code] = /<output>(.+)<\/output>/.exec(page)!;

    // A client without cookies, separate from the browser that signed in: its session can come
    // from nothing but the exchange.
    const app = client();
    const exchange = (codeVerifier: string) => app.request('POST', '/auth/native/token', { code, codeVerifier });
    // The order matters: the wrong verifier is refused without using up the code, since the next
    // line still redeems it. The last exchange then shows that a code works once, even with the
    // right verifier.
    expect((await exchange('w'.repeat(43))).status).toBe(400);
    expect((await exchange(verifier)).status).toBe(200);
    expect(await app.json('GET', '/members')).toMatchObject({ member: { email: SECOND_EMAIL } });
    expect((await exchange(verifier)).status).toBe(400);
  });

  it('send codes and payments to this computer only', async () => {
    const abroad = encodeURIComponent('http://example.com/callback');
    // The two pages spell the parameter differently, redirect_uri and redirectUri.
    for (const path of [
      `/auth/native?auto=1&challenge=c&redirect_uri=${abroad}`,
      `/checkout/native?auto=1&kind=card&redirectUri=${abroad}`,
    ]) {
      // With manual redirects a wrongly accepted address would show as a redirect status.
      // Otherwise fetch would follow it and report the answer of the other host.
      expect((await fetch(service.url + path, { redirect: 'manual' })).status).toBe(400);
    }
  });
});

it('sells credits: checkout page, confirmation, balance and history', async () => {
  const mina = client();
  await mina.signIn();
  const checkout = new URLSearchParams({
    kind: 'credit',
    customerKey: 'cus_mina',
    email: DEMO_EMAIL,
    orderId: 'order-1',
    state: 's',
    redirectUri: 'http://127.0.0.1:9/payment/callback',
    productId: '2',
  });
  // The callback needn't exist, as the redirect is read from its Location header and not followed.
  const paid = await fetch(`${service.url}/checkout/native?${checkout}&auto=1`, { redirect: 'manual' });
  const result = new URL(paid.headers.get('location')!).searchParams;
  // toEqual also fails on an additional parameter. The amount is text here because it comes out of
  // a query; the confirmation below sends it as a number.
  expect(Object.fromEntries(result)).toEqual({
    state: 's',
    paymentKey: 'pay_order-1',
    orderId: 'order-1',
    amount: '48400',
  });

  const order = { paymentKey: result.get('paymentKey'), orderId: 'order-1', amount: 48_400 };
  // A wrong amount is refused but leaves the order open, because the next line confirms it. The
  // balance is read after the repeated confirmation, so credits added twice would show there.
  expect((await mina.request('POST', '/billing/payment-orders/confirm', { ...order, amount: 1 })).status).toBe(400);
  expect((await mina.request('POST', '/billing/payment-orders/confirm', order)).status).toBe(200);
  expect((await mina.request('POST', '/billing/payment-orders/confirm', order)).status).toBe(400);
  expect(await mina.json('GET', '/credits/balance')).toMatchObject({ totalBalance: 17_480, permanentBalance: 11_000 });

  const first = await mina.json<{ nextCursor: number }>('GET', '/billing/payment-orders?limit=1');
  expect(first).toMatchObject({ items: [{ orderName: '5,000 credits', amount: 48_400 }], hasNext: true });
  // Goes on behind the first page. The new order and the 8 found here make 9, and a limit above
  // what is left ends the list with a null cursor.
  const second = await mina.json<{ items: unknown[] }>(
    'GET',
    `/billing/payment-orders?cursor=${first.nextCursor}&limit=100`,
  );
  expect(second).toMatchObject({ hasNext: false, nextCursor: null });
  expect(second.items).toHaveLength(8);
});

it('keeps a project tree for each account', async () => {
  const mina = client();
  await mina.signIn();
  const created = await mina.json<{ id: number }>('POST', '/ai-workspace/projects', { name: 'Nightcap' });
  expect(created).toMatchObject({ id: expect.any(Number), name: 'Nightcap', createdAt: expect.any(String) });
  await mina.request('PATCH', `/ai-workspace/projects/${created.id}`, { name: 'Nightcap 2', description: null });
  // A channel of a nested project moves into the new one.
  await mina.request('POST', '/ai-workspace/work-channels/1004/move', { projectId: created.id });
  await mina.request('DELETE', '/ai-workspace/projects/102');

  const { projects } = await mina.json<{ projects: { projects: { id: number }[] }[] }>('GET', '/ai-workspace/projects');
  // The new project comes last in the tree, and the moved channel is the one it holds.
  expect(projects.at(-1)).toMatchObject({ name: 'Nightcap 2', workChannels: [{ id: 1004 }] });
  expect(projects[0]?.projects.map(({ id }) => id)).toEqual([103]);

  const other = client();
  await other.signIn(SECOND_EMAIL);
  // Another account gets 404, not a refusal that would admit that the project exists.
  expect((await other.request('DELETE', `/ai-workspace/projects/${created.id}`)).status).toBe(404);
});

it('speaks the language of the request and shows the pictures that it names', async () => {
  // A client that hasn't signed in: the catalogue and the notices are readable without a session.
  const { plugins } = await client().json<{ plugins: { iconUrl: string; bannerUrl: string }[] }>(
    'GET',
    '/plugins?category=SOUND_GENERATION',
    undefined,
    {
      'accept-language': 'ko-KR',
    },
  );
  expect(plugins[0]).toMatchObject({ title: '배경음악', pluginKey: 'CURATION_SOUND_BGM_GENERATOR' });
  const mina = client();
  await mina.signIn();
  // One session reads the same history in two languages, so the names must follow the header of
  // each request and not the account.
  const names = async (language: string) => {
    const { items } = await mina.json<{ items: { pluginName: string; pluginCategory: string }[] }>(
      'GET',
      '/credits/history',
      undefined,
      { 'accept-language': language },
    );
    return items.map(({ pluginName, pluginCategory }) => `${pluginName}, ${pluginCategory}`);
  };
  expect(await names('ko-KR')).toContain('사운드 코드, 사운드');
  expect(await names('en-US')).toContain('Sound code, Sound');

  const { items } = await client().json<{ items: unknown[] }>('GET', '/notices?cursor=1');
  expect(items).toHaveLength(2);
  const notice = await client().json<{ bannerImageUrl: string }>('GET', '/notices/300');
  // The addresses are fetched exactly as they were given, without cookies, so they have to be
  // absolute and public. The wildcard origin lets a web page elsewhere read the bytes.
  for (const url of [plugins[0]!.iconUrl, plugins[0]!.bannerUrl, notice.bannerImageUrl]) {
    const picture = await fetch(url);
    expect(picture.headers.get('access-control-allow-origin')).toBe('*');
    expect(picture.headers.get('content-type')).toMatch(/^image\//);
  }
});

describe('steering', () => {
  it('plans answers for requests to come and logs what was sent', async () => {
    const mina = client();
    await mina.signIn();
    // The two uses are shared by everything the pattern matches: balance takes the first, history
    // the second, and the third request gets the real answer again.
    await service.control.answer({
      method: 'GET',
      path: '/credits/*',
      status: 503,
      body: { message: 'Busy' },
      times: 2,
    });
    await service.control.answer({ path: '/notices', drop: true });
    await service.control.answer({ path: '/members', hold: true });

    expect((await mina.request('GET', '/credits/balance')).status).toBe(503);
    expect(await mina.json('GET', '/credits/history')).toEqual({ message: 'Busy' });
    expect((await mina.request('GET', '/credits/balance')).status).toBe(200);
    await expect(mina.request('GET', '/notices')).rejects.toThrow();

    // Not awaited, since the answer doesn't come until release and waiting here would hang the
    // test.
    const held = mina.request('PUT', '/members', { nickname: 'Mina' });
    // The log entry is made before the request is answered and gets its status afterwards, so a
    // held request shows null.
    expect(await service.control.waitForRequests('PUT /members')).toMatchObject([
      { body: '{"nickname":"Mina"}', status: null, query: null },
    ]);
    await service.control.release();
    expect((await held).status).toBe(200);

    const form = new FormData();
    form.append('file', new File(['picture'], 'me.png', { type: 'image/png' }));
    const { url } = await mina.json<{ url: string }>('PUT', '/members/profile-image', form);
    expect(await (await fetch(url)).text()).toBe('picture');
    const [upload] = await service.control.requests('/members/profile-image');
    const sha256 = createHash('sha256').update('picture').digest('hex');
    // The log describes an uploaded file by size and hash: "picture" is 7 bytes long.
    expect(upload?.parts).toEqual([{ name: 'file', filename: 'me.png', type: 'image/png', size: 7, sha256 }]);
  });

  it('seeds accounts field by field', async () => {
    // An account with a known email changes in the fields that are named and keeps the rest, such
    // as its projects. An unknown email is added after the built-in accounts.
    await service.control.reset({ accounts: [{ email: DEMO_EMAIL, customerKey: '' }, { email: 'new@example.com' }] });
    const { accounts } = await service.control.fixture();
    expect(accounts.map(({ email, customerKey }) => [email, customerKey === ''])).toEqual([
      [DEMO_EMAIL, true],
      [SECOND_EMAIL, false],
      ['new@example.com', false],
    ]);
    expect(accounts[0]?.projects).not.toHaveLength(0);
  });
});

describe('event streams', () => {
  // Resolves with the body still open, so the caller has to read or drop the stream.
  const open = async (path: string, headers: Record<string, string> = {}) => {
    const mina = client();
    await mina.signIn();
    return mina.request('GET', path, undefined, headers);
  };

  it('carry bytes cut inside a character, and end when they are dropped', async () => {
    const stream = await open('/plugins/sse/stream', { 'accept-language': 'ko-KR' });
    // Waits until the service has registered the stream, because the bytes written below go to
    // streams that are open at that moment.
    expect(await service.control.waitForStream('progress')).toMatchObject({ acceptLanguage: 'ko-KR' });
    const reader = stream.body!.getReader();
    await reader.read(); // the greeting
    // Both reads are queued before the write, so that each receives one of its two pieces.
    const packets = [reader.read(), reader.read()];
    // "data: " takes 6 bytes and the Korean letter 3, so a cut after byte 7 leaves one byte of the
    // letter in the first piece. Only the joined pieces decode properly.
    await service.control.write('progress', 'data: 한\n\n', [7]);
    const [first, second] = (await Promise.all(packets)).map(({ value }) => Buffer.from(value!));
    expect(first).toHaveLength(7);
    expect(Buffer.concat([first!, second!]).toString()).toBe('data: 한\n\n');
    await service.control.dropStreams();
    // Reads on to the regular end; a stream that stayed open would run into the timeout. The 0
    // below is the number of streams that the event reached.
    while (!(await reader.read()).done);
    expect(await service.control.sendEvent('progress', { data: {} })).toBe(0);
  });

  it('repeat the agent events after the last one that the client knows', async () => {
    // Sent before a stream is open, so the client can get them only from what the service has
    // kept. Compared as text, 5-10 would sort before 5-9 and be lost.
    for (const id of ['5-9', '5-10', '5-11'])
      await service.control.sendEvent('agent', { id, event: 'delta', data: { id } });
    const stream = await open('/agent/events', { 'last-event-id': '5-9' });
    await service.control.waitForStream('agent');
    // Ends the body, without which text() would wait forever.
    await service.control.dropStreams();
    expect(await stream.text()).toBe(
      ': connected\n\nid: 5-10\nevent: delta\ndata: {"id":"5-10"}\n\nid: 5-11\nevent: delta\ndata: {"id":"5-11"}\n\n',
    );
    // Giving the position both in the query and in the header is refused, even when the two agree.
    expect((await open('/agent/events?after=5-9', { 'last-event-id': '5-9' })).status).toBe(400);
  });
});

it('closes at once, open streams and idle connections included', async () => {
  const closing = await startService();
  const login = await fetch(`${closing.url}/api/v1/auth/login`, {
    method: 'POST',
    body: JSON.stringify({ email: DEMO_EMAIL, password: DEMO_PASSWORD }),
  });
  // A request sends back just name=value, so the attributes behind the first semicolon are cut
  // off.
  const cookie = login.headers.getSetCookie()[0]!.split(';')[0]!;
  const stream = await fetch(`${closing.url}/api/v1/plugins/sse/stream`, {
    headers: { cookie, accept: 'text/event-stream', 'accept-language': 'en' },
  });
  // The stream is still open here, so a close that waited for clients to leave would never return.
  await closing.close();
  // The body breaks off with an error, unlike dropStreams, which ends it in an orderly way.
  await expect(stream.text()).rejects.toThrow();
  await expect(fetch(closing.url)).rejects.toThrow();
});
