import { describe, expect, it, vi } from 'vitest';
import { z } from 'zod';
import { installFakeBridge } from '../testing/fakeBridge';
import type { ApiClient } from './apiClient';
import { ApiError } from './apiError';
import { authRetrySkipPaths } from './apiRoutes';
import { AuthRetryApiClient, type AuthRetryOptions } from './authRetryApiClient';
import { toUploadFilePart } from './toUploadFilePart';

const postForm = vi.fn<ApiClient['postForm']>();
const refusal = new ApiError('Unauthorized', 401, null);

function setUp(options: Partial<AuthRetryOptions> = {}) {
  const get = vi.fn<() => Promise<unknown>>();
  const refresh = vi.fn<() => Promise<unknown>>(() => Promise.reject(refusal));
  const session = { epoch: 1 };
  const onAuthFailure = vi.fn();
  const client = new AuthRetryApiClient({ get, postForm } as unknown as ApiClient, {
    onAuthFailure,
    refresh,
    skipPaths: authRetrySkipPaths,
    getSessionEpoch: () => session.epoch,
    ...options,
  });
  return { get, refresh, client, session, onAuthFailure, read: (path = '/plugins') => client.get(path, z.unknown()) };
}

describe('AuthRetryApiClient', () => {
  it('ends a session once, however many of its requests are refused', async () => {
    const { get, refresh, session, onAuthFailure, read } = setUp();
    get.mockRejectedValue(refusal);
    const results = await Promise.allSettled(Array.from({ length: 10 }, () => read()));
    expect(results.every((result) => result.status === 'rejected' && result.reason === refusal)).toBe(true);
    expect(onAuthFailure).toHaveBeenCalledTimes(1);
    await expect(read()).rejects.toBe(refusal);
    expect(refresh).toHaveBeenCalledTimes(2);

    session.epoch = 2;
    await expect(read()).rejects.toBe(refusal);
    expect(onAuthFailure).toHaveBeenCalledTimes(2);
  });

  it('ends it at the first refusal when nothing renews it', async () => {
    const { get, onAuthFailure, read } = setUp({ refresh: undefined });
    get.mockRejectedValue(refusal);
    await Promise.all([expect(read()).rejects.toBe(refusal), expect(read()).rejects.toBe(refusal)]);
    expect(get).toHaveBeenCalledTimes(2);
    expect(onAuthFailure).toHaveBeenCalledTimes(1);
  });

  it('keeps the replies of one account from the next', async () => {
    const { get, session, onAuthFailure, read } = setUp();
    const outcome = async (path: string, settle: () => Promise<unknown>) => {
      get.mockImplementationOnce(async () => {
        session.epoch += 1;
        return settle();
      });
      return read(path).catch((error: unknown) => error);
    };
    expect(await outcome('/members', async () => 'theirs')).toMatchObject({
      message: 'Account changed while this request was running.',
      status: 409,
      body: null,
    });
    const failure = new ApiError('Broken', 500);
    expect(await outcome('/members', () => Promise.reject(failure))).toBe(failure);
    expect(await outcome('/members', () => Promise.reject(refusal))).toBe(refusal);
    expect(await outcome('auth/login', async () => 'signed in')).toBe('signed in');
    expect(onAuthFailure).not.toHaveBeenCalled();
  });

  it('never ends a session for a refused sign-in', async () => {
    const { get, onAuthFailure, read } = setUp();
    get.mockRejectedValue(refusal);
    await expect(read('/auth/login')).rejects.toBe(refusal);
    expect(onAuthFailure).not.toHaveBeenCalled();
  });

  it('ends the session only when the page lets it go, and no later one', async () => {
    const ends: (() => void)[] = [];
    const { get, session, onAuthFailure, read } = setUp({ letGo: (end) => ends.push(end) });
    get.mockRejectedValue(refusal);
    await Promise.allSettled([read(), read()]);
    expect(onAuthFailure).not.toHaveBeenCalled();
    for (const end of ends) end();
    expect(onAuthFailure).toHaveBeenCalledTimes(1);

    session.epoch = 2;
    await expect(read()).rejects.toBe(refusal);
    session.epoch = 3;
    ends.at(-1)?.();
    expect(onAuthFailure).toHaveBeenCalledTimes(1);
  });

  it('renews the session once for all refused requests and sends them again', async () => {
    const { get, refresh, onAuthFailure, read } = setUp();
    refresh.mockRejectedValueOnce(refusal).mockResolvedValue('member');
    get.mockRejectedValueOnce(refusal).mockRejectedValueOnce(refusal).mockResolvedValue('fresh');
    await expect(Promise.all([read(), read()])).resolves.toEqual(['fresh', 'fresh']);
    expect(refresh).toHaveBeenCalledTimes(2);

    // What is refused with a good session is wrong in itself.
    get.mockReset().mockRejectedValue(refusal);
    await expect(read('/auth/password')).rejects.toBe(refusal);
    expect(get).toHaveBeenCalledTimes(2);
    expect(onAuthFailure).not.toHaveBeenCalled();
  });

  it('ends no session when nobody can tell whether it goes on', async () => {
    const { get, refresh, onAuthFailure, read } = setUp();
    const unreachable = new ApiError('NETWORK_ERROR', 0, undefined, 'NETWORK_ERROR');
    refresh.mockRejectedValue(unreachable);
    get.mockRejectedValue(refusal);
    await expect(read()).rejects.toBe(refusal);
    await expect(read('/members')).rejects.toBe(unreachable);
    expect(get).toHaveBeenCalledTimes(2);
    expect(onAuthFailure).not.toHaveBeenCalled();
  });

  it('registers the files of a form anew, since the host reads them for one request', async () => {
    const file = new File(['picture'], 'hero.png', { type: 'image/png' });
    installFakeBridge(() => undefined);
    window.quorvelDesktop!.registerUpload = vi
      .fn()
      .mockResolvedValueOnce({ fileRef: 'ref-1' })
      .mockResolvedValueOnce({ fileRef: 'ref-2' });
    const { client, refresh } = setUp();
    refresh.mockResolvedValue('member');
    postForm.mockRejectedValueOnce(refusal).mockResolvedValueOnce('made');
    const form = { fields: { prompt: 'hero' }, files: [await toUploadFilePart(file, 'image')] };
    await expect(client.postForm('/plugins/image', form, z.unknown())).resolves.toBe('made');
    expect(postForm.mock.calls.map(([, { files }]) => files?.[0]?.fileRef)).toEqual(['ref-1', 'ref-2']);
  });
});
