import { describe, expect, it, vi } from 'vitest';
import { z } from 'zod';
import type { ApiProxyResponse } from '../../../shared/bridge';
import { setCurrentLanguage } from '../../text';
import { type BridgeCall, installFakeBridge } from '../testing/fakeBridge';
import { gate } from '../testing/gate';
import { ApiError } from './apiError';
import { DesktopApiClient } from './desktopApiClient';

const LOCALES = {
  items: ['en-US', 'ko-KR'].map((code, sortOrder) => ({
    code,
    displayName: code,
    isActive: true,
    isDefault: false,
    sortOrder,
  })),
};

const reply = (body: unknown, status = 200): ApiProxyResponse => ({
  status,
  statusText: '',
  bodyText: body === null ? '' : JSON.stringify(body),
});

/** A host that answers `/locales` and leaves every other request to the test. */
function installHost(answer: (request: Record<string, unknown>) => unknown) {
  const bridge = installFakeBridge(({ op, args }: BridgeCall) => {
    if (op !== 'request') return undefined;
    return args.path === '/locales' ? reply(LOCALES) : answer(args);
  });
  const requests = () => bridge.argsOf('request').filter(({ path }) => path !== '/locales');
  return { ...bridge, requests };
}

const anything = z.unknown();

describe('DesktopApiClient', () => {
  it('sends the server its own locale and gives back what the schema makes of the reply', async () => {
    const host = installHost(() => reply({ id: '7' }));
    setCurrentLanguage('ko');
    const client = new DesktopApiClient();

    await expect(client.get('/things', z.object({ id: z.coerce.number() }))).resolves.toEqual({ id: 7 });
    await client.post('/runs', null, anything, { language: 'fr-CA', requestId: 'r1', timeoutMs: 600_000 });
    setCurrentLanguage('en');

    expect(host.requests()).toEqual([
      {
        method: 'GET',
        path: '/things',
        requestId: expect.any(String),
        timeoutMs: 60_000,
        headers: { 'Accept-Language': 'ko-KR' },
      },
      {
        method: 'POST',
        path: '/runs',
        body: null,
        requestId: 'r1',
        timeoutMs: 600_000,
        headers: { 'Accept-Language': 'fr-CA' },
      },
    ]);
  });

  it.each([
    ['the message of the body', reply({ message: 'No credits', detail: 'x' }, 402), 'No credits', 402],
    ['its detail', reply({ message: '', detail: 'Gone' }, 410), 'Gone', 410],
    ['the status text', { ...reply(null, 500), statusText: 'Server Error' }, 'Server Error', 500],
    ['the status', reply(null, 502), 'HTTP 502', 502],
  ])('fails a refused request with %s', async (_from, answer, message, status) => {
    installHost(() => answer);
    await expect(new DesktopApiClient().delete('/things/1')).rejects.toMatchObject({
      name: 'ApiError',
      message,
      status,
      code: undefined,
    });
  });

  it('says what the network did', async () => {
    const diagnostic = { requestId: 'r2', method: 'GET', path: '/api/v1/things', networkCode: 'ERR_CONNECTION_RESET' };
    installHost(() => ({ status: 0, statusText: '', bodyText: '', errorCode: 'NETWORK_ERROR', diagnostic }));
    await expect(new DesktopApiClient().get('/things', anything)).rejects.toMatchObject({
      message: 'NETWORK_ERROR [GET /api/v1/things; ERR_CONNECTION_RESET; request=r2]',
      status: 0,
      code: 'NETWORK_ERROR',
      body: diagnostic,
    });
  });

  it('takes a web page for no reply, whatever is asked for', async () => {
    installHost(() => ({ ...reply(null), bodyText: '\n<!DOCTYPE html><title>Welcome to the hotel</title>' }));
    const client = new DesktopApiClient();
    const lost = { name: 'ApiError', status: 0, code: 'NETWORK_ERROR' };
    await expect(client.post('/billing/payment-orders/confirm', {}, anything)).rejects.toMatchObject(lost);
    await expect(client.delete('/things/1')).rejects.toMatchObject(lost);
  });

  it('cancels an upload in flight once, then releases its files', async () => {
    const answer = gate<ApiProxyResponse>();
    const host = installHost(() => answer.passed);
    const caller = new AbortController();
    const upload = new DesktopApiClient().postForm(
      '/members/profile-image',
      {
        fields: { crop: ['1', '2'] },
        files: [
          { field: 'a', filename: 'a.png', mimeType: 'image/png', fileRef: 'ref-1', blob: new Blob(['unread']) },
          { field: 'b', filename: 'b.png', mimeType: 'image/png', blob: new Blob(['AB']) },
        ],
      },
      anything,
      { signal: caller.signal, requestId: 'up' },
    );
    const failure = upload.catch((error: unknown) => error);
    await vi.waitFor(() => expect(host.requests()).toHaveLength(1));
    expect(host.requests()[0]).toMatchObject({
      timeoutMs: 300_000,
      form: {
        fields: { crop: ['1', '2'] },
        files: [
          { field: 'a', filename: 'a.png', mimeType: 'image/png', fileRef: 'ref-1' },
          { field: 'b', filename: 'b.png', mimeType: 'image/png', bytes: new Uint8Array([65, 66]) },
        ],
      },
    });

    caller.abort();
    answer.open({ status: 0, statusText: 'CANCELLED', bodyText: '', errorCode: 'CANCELLED' });

    expect(await failure).toBeInstanceOf(ApiError);
    expect(await failure).toMatchObject({ message: 'Request interrupted', status: 0, code: 'CANCELLED' });
    expect(host.calls.slice(-2).map(({ op, args }) => [op, args])).toEqual([
      ['cancel', { requestId: 'up' }],
      ['releaseUploads', { fileRefs: ['ref-1'] }],
    ]);
    expect(host.argsOf('cancel')).toHaveLength(1);
  });

  it('releases registered files even when nothing was sent', async () => {
    const host = installHost(() => reply(null));
    const form = { fields: {}, files: [{ field: 'f', filename: 'f', mimeType: 'image/png', fileRef: 'ref-2' }] };
    const client = new DesktopApiClient();
    await expect(client.putForm('/x', form, anything, { signal: AbortSignal.abort() })).rejects.toMatchObject({
      code: 'CANCELLED',
    });
    for (const timeoutMs of [0, -1, 600_001, Number.NaN]) {
      await expect(client.putForm('/x', form, anything, { timeoutMs })).rejects.toThrow('Invalid request timeout');
    }
    expect(host.requests()).toEqual([]);
    expect(host.argsOf('releaseUploads')).toHaveLength(5);
  });

  it('ends a request that takes too long', async () => {
    vi.useFakeTimers();
    try {
      const answer = gate<ApiProxyResponse>();
      const host = installHost(() => answer.passed);
      const failure = new DesktopApiClient().get('/slow', anything, { timeoutMs: 1000 }).catch((error) => error);
      await vi.advanceTimersByTimeAsync(999);
      expect(host.argsOf('cancel')).toEqual([]);
      await vi.advanceTimersByTimeAsync(1);
      expect(host.argsOf('cancel')).toHaveLength(1);
      answer.open({ status: 0, statusText: 'CANCELLED', bodyText: '', errorCode: 'CANCELLED' });
      expect(await failure).toMatchObject({ code: 'TIMEOUT' });
    } finally {
      vi.useRealTimers();
    }
  });
});
