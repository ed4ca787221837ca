import { describe, expect, it, vi } from 'vitest';
import { z } from 'zod';
import type { ApiClient } from './apiClient';
import { ApiError } from './apiError';
import { authRetrySkipPaths } from './apiRoutes';
import { AuthRetryApiClient, type AuthRetryOptions } from './authRetryApiClient';

const refusal = new ApiError('Unauthorized', 401, null);

function setUp(options: Partial<AuthRetryOptions> = {}) {
  const get = vi.fn<() => Promise<unknown>>();
  const session = { epoch: 1 };
  const onAuthFailure = vi.fn();
  const client = new AuthRetryApiClient({ get } as unknown as ApiClient, {
    onAuthFailure,
    skipPaths: authRetrySkipPaths,
    getSessionEpoch: () => session.epoch,
    ...options,
  });
  return { get, session, onAuthFailure, read: (path = '/members') => client.get(path, z.unknown()) };
}

describe('AuthRetryApiClient', () => {
  it('ends a session once, however many of its requests are refused', async () => {
    const { get, session, onAuthFailure, read } = setUp();
    get.mockRejectedValue(refusal);
    const results = await Promise.allSettled(Array.from({ length: 10 }, () => read()));
    expect(results.every((result) => result.status === 'rejected' && result.reason === refusal)).toBe(true);
    expect(onAuthFailure).toHaveBeenCalledTimes(1);

    session.epoch = 2;
    await expect(read()).rejects.toBe(refusal);
    expect(onAuthFailure).toHaveBeenCalledTimes(2);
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

  it('asks about unsaved work first, once, and ends the session when the work is saved', async () => {
    let unsaved = true;
    let pending: (() => void) | null = null;
    const guardedNavigate = vi.fn((action: () => void) => {
      if (unsaved) pending = action;
      else action();
    });
    const { get, session, onAuthFailure, read } = setUp({ hasUnsavedWork: () => unsaved, guardedNavigate });
    get.mockRejectedValue(refusal);
    await Promise.allSettled([read(), read()]);
    expect(guardedNavigate).toHaveBeenCalledTimes(1);
    expect(onAuthFailure).not.toHaveBeenCalled();

    unsaved = false;
    await expect(read()).rejects.toBe(refusal);
    expect(onAuthFailure).toHaveBeenCalledTimes(1);

    session.epoch = 2;
    (pending as (() => void) | null)?.();
    expect(onAuthFailure).toHaveBeenCalledTimes(1);
  });

  it('renews the session once for all refused requests and sends them again', async () => {
    const refresh = vi.fn(async () => {});
    const { get, onAuthFailure, read } = setUp({ refresh });
    get.mockRejectedValueOnce(refusal).mockRejectedValueOnce(refusal).mockResolvedValue('fresh');
    await expect(Promise.all([read(), read()])).resolves.toEqual(['fresh', 'fresh']);
    expect(refresh).toHaveBeenCalledTimes(1);
    expect(onAuthFailure).not.toHaveBeenCalled();

    refresh.mockRejectedValue(new Error('no'));
    get.mockReset().mockRejectedValue(refusal);
    await expect(read()).rejects.toBe(refusal);
    expect(get).toHaveBeenCalledTimes(1);
    expect(onAuthFailure).toHaveBeenCalledTimes(1);
  });
});
