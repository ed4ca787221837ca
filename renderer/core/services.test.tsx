import { type QueryClient, useQuery, useQueryClient } from '@tanstack/react-query';
import { act, render, renderHook, screen, waitFor } from '@testing-library/react';
import type { ReactNode } from 'react';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { queryKeys } from './queryClient';
import { type AppServices, ServicesProvider, useServices } from './services';
import { SessionStore } from './sessionStore';
import { gate } from './testing/gate';
import { useLegacyAsyncData } from './useLegacyAsyncData';

const services = { capabilities: { localProjects: true, cloudProjects: false } } as AppServices;
const wrapper = ({ children }: { children: ReactNode }) => (
  <ServicesProvider services={services}>{children}</ServicesProvider>
);

afterEach(() => act(() => SessionStore.getState().setAccount(null)));

it('counts changes of the account, and nothing else, as a new epoch', () => {
  const { setAccount, bump, sessionEpoch, revision } = SessionStore.getState();
  const heard = vi.fn();
  const unsubscribe = SessionStore.subscribe(heard);
  setAccount(null);
  expect(heard).not.toHaveBeenCalled();
  for (const account of ['ana', 'ana', null, 'ana', 'ben']) setAccount(account);
  bump();
  unsubscribe();
  expect(SessionStore.getState()).toMatchObject({
    accountId: 'ben',
    sessionEpoch: sessionEpoch + 4,
    revision: revision + 1,
  });
});

const cache: { current?: QueryClient } = {};

function Notes({ load }: { load: () => Promise<string> }) {
  cache.current = useQueryClient();
  const { data } = useQuery({ queryKey: queryKeys.account, queryFn: load });
  return <p>{data ?? 'loading'}</p>;
}

describe('ServicesProvider', () => {
  it('shows nothing of the account before', async () => {
    const load = vi.fn(async () => `notes of ${SessionStore.getState().accountId}`);
    act(() => SessionStore.getState().setAccount('ana'));
    render(<Notes load={load} />, { wrapper });
    await screen.findByText('notes of ana');
    load.mockReturnValue(new Promise(() => {}));
    const queries = cache.current;
    act(() => {
      SessionStore.getState().setAccount('ben');
      // Nothing may read the old data in between, so the cache is empty before anything renders.
      expect(queries?.getQueryCache().getAll()).toEqual([]);
    });
    expect(cache.current).not.toBe(queries);
    expect(screen.getByText('loading')).toBeDefined();
  });

  it('is required by useServices', () => {
    expect(renderHook(useServices, { wrapper }).result.current).toBe(services);
    vi.spyOn(console, 'error').mockImplementation(() => {});
    expect(() => renderHook(useServices)).toThrow('useServices must be used within a ServicesProvider');
    vi.restoreAllMocks();
  });
});

describe('useLegacyAsyncData', () => {
  it('keeps the data while another dependency loads, and tells services apart', async () => {
    class Repository {
      constructor(readonly name: string) {}
      readonly self = this;
    }
    const [first, second] = [new Repository('first'), new Repository('second')];
    const loaded = gate();
    const { result, rerender } = renderHook(
      ({ repository }) =>
        useLegacyAsyncData(async () => {
          if (repository === second) await loaded.passed;
          return repository.name;
        }, [repository, 1]),
      { wrapper, initialProps: { repository: first } },
    );
    expect(result.current).toEqual({ data: null, loading: true, error: null });
    await waitFor(() => expect(result.current).toEqual({ data: 'first', loading: false, error: null }));
    rerender({ repository: second });
    expect(result.current).toEqual({ data: 'first', loading: true, error: null });
    loaded.open();
    await waitFor(() => expect(result.current).toEqual({ data: 'second', loading: false, error: null }));
  });

  it('makes an error of whatever was thrown', async () => {
    vi.useFakeTimers();
    const load = vi.fn(() => Promise.reject('offline'));
    const { result } = renderHook(() => useLegacyAsyncData(load, []), { wrapper });
    await act(() => vi.advanceTimersByTimeAsync(5000));
    vi.useRealTimers();
    expect(result.current).toEqual({ data: null, loading: false, error: new Error('offline') });
    expect(load).toHaveBeenCalledTimes(2);
  });
});
