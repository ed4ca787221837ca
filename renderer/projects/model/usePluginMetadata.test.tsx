import { act, renderHook, waitFor } from '@testing-library/react';
import type { ReactNode } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { type AppServices, ServicesProvider } from '../../core/services';
import { gate } from '../../core/testing/gate';
import { switchUiLanguage } from '../../text';
import type { PluginDefinition } from './pluginDefinition';
import { usePluginMetadata } from './usePluginMetadata';
import { useScopedFallbackData } from './useScopedFallbackData';

const pluginIn = (displayName: string) =>
  ({ pluginType: 'image.artwork', displayName, manifest: { displayName } }) as PluginDefinition;

afterEach(() => act(() => switchUiLanguage('en')));

it('shows the types of the plugins while their names load in another language', async () => {
  const korean = gate<PluginDefinition[]>();
  const list = vi.fn(async (language?: string) => (language === 'ko' ? korean.passed : [pluginIn('Artwork')]));
  const services = { plugins: { list } } as unknown as AppServices;
  const wrapper = ({ children }: { children: ReactNode }) => (
    <ServicesProvider services={services}>{children}</ServicesProvider>
  );
  const { result } = renderHook(usePluginMetadata, { wrapper });
  const names = () => result.current.data?.map(({ displayName }) => displayName);
  await waitFor(() => expect(names()).toEqual(['Artwork']));
  await act(() => switchUiLanguage('ko'));
  expect(names()).toEqual(['image.artwork']);
  await act(async () => korean.open([pluginIn('아트워크')]));
  await waitFor(() => expect(names()).toEqual(['아트워크']));
});

it('says all the time that a service is out of reach, and has the plugins soon after it answers', async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  let isThere = false;
  const listCatalog = async () => (isThere ? [] : Promise.reject(new Error('No connection.')));
  const services = { plugins: { list: async () => [pluginIn('Artwork')], listCatalog } } as unknown as AppServices;
  const wrapper = ({ children }: { children: ReactNode }) => (
    <ServicesProvider services={services}>{children}</ServicesProvider>
  );
  const said: boolean[] = [];
  const read = () => {
    const metadata = usePluginMetadata();
    said.push(metadata.isUnanswered && metadata.error !== null);
    return metadata;
  };
  const { result } = renderHook(read, { wrapper });
  await act(() => vi.advanceTimersByTimeAsync(5000));
  said.length = 0;
  await act(() => vi.advanceTimersByTimeAsync(15_000));
  expect(new Set(said)).toEqual(new Set([true]));
  expect(result.current.data).toBeUndefined();
  isThere = true;
  await act(() => vi.advanceTimersByTimeAsync(10_000));
  expect(result.current).toMatchObject({ isUnanswered: false, data: [{ displayName: 'Artwork' }] });
  vi.useRealTimers();
});

it('carries nothing into another scope, and nothing past a refusal', () => {
  const fallback = (text: string) => text.toUpperCase();
  const { result, rerender } = renderHook(useScopedFallbackData<string>, {
    initialProps: { data: 'a', error: null, scope: '1', fallback },
  });
  const next = (scope: string, data?: string, status?: number) => {
    rerender({ data: data as string, error: status ? ({ status } as never) : null, scope, fallback });
    return result.current;
  };
  expect(next('1')).toBe('A');
  expect(next('1', undefined, 500)).toBe('A');
  expect(next('2')).toBeUndefined();
  expect(next('2', 'b')).toBe('b');
  expect(next('2', 'b', 403)).toBeUndefined();
  expect(next('2')).toBeUndefined();
});
