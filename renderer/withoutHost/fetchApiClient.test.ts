// @vitest-environment node
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { z } from 'zod';
import { FetchApiClient } from './fetchApiClient';

const locales = {
  items: [{ code: 'en-GB', displayName: 'English', isActive: true, isDefault: true, sortOrder: null }],
};

const send = vi.fn<(url: string, init: RequestInit) => Promise<Response>>();

beforeEach(() => {
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) =>
    url.endsWith('/locales') && init.credentials === 'omit' ? Response.json(locales) : send(url, init),
  );
});
afterEach(() => {
  vi.unstubAllGlobals();
  send.mockReset();
});

const client = (token: string | null = null) => new FetchApiClient('http://service/api/v1/', async () => token);

describe('FetchApiClient', () => {
  it('sends cookies, the token and the locale of the server', async () => {
    send.mockImplementation(async () => Response.json({ ok: true }));
    await expect(client('secret').put('members', { nickname: 'Ana' }, z.object({ ok: z.boolean() }))).resolves.toEqual({
      ok: true,
    });
    expect(send).toHaveBeenCalledWith('http://service/api/v1/members', {
      method: 'PUT',
      credentials: 'include',
      signal: expect.anything(),
      body: '{"nickname":"Ana"}',
      headers: {
        Accept: 'application/json',
        Authorization: 'Bearer secret',
        'Accept-Language': 'en-GB',
        'Content-Type': 'application/json',
        'X-Request-ID': expect.any(String),
      },
    });
  });

  it('asks for the locales themselves in the plain language', async () => {
    send.mockImplementation(async () => Response.json(locales));
    await client().get('/locales', z.unknown());
    expect(send.mock.calls[0]?.[1].headers).toMatchObject({ 'Accept-Language': 'en' });
  });

  it('sends a form as the browser does', async () => {
    send.mockImplementation(async () => new Response(''));
    const file = { field: 'file', filename: 'a.txt', mimeType: 'text/plain' };
    await client().postForm(
      '/x',
      { fields: { tag: ['a', 'b'] }, files: [{ ...file, bytes: new Uint8Array([72]) }] },
      z.null(),
    );
    const { body, headers } = send.mock.calls[0]?.[1] ?? {};
    const form = body as FormData;
    expect(form.getAll('tag')).toEqual(['a', 'b']);
    expect(form.get('file')).toMatchObject({ name: 'a.txt', type: 'text/plain', size: 1 });
    expect(headers).not.toHaveProperty('Content-Type');

    const registered = { fields: {}, files: [{ ...file, fileRef: 'ref' }] };
    await expect(client().postForm('/x', registered, z.null())).rejects.toThrow('need the desktop transport');
  });

  it.each([
    ['NETWORK_ERROR', undefined],
    ['CANCELLED', new DOMException('Stop', 'AbortError')],
    ['TIMEOUT', new DOMException('Late', 'TimeoutError')],
  ])('reports %s', async (code, reason) => {
    const caller = new AbortController();
    send.mockImplementation(async () => {
      if (reason) caller.abort(reason);
      throw reason ?? new TypeError('fetch failed');
    });
    await expect(client().get('/x', z.unknown(), { signal: caller.signal })).rejects.toMatchObject({
      name: 'ApiError',
      message: 'Request failed',
      status: 0,
      code,
    });
  });
});
