import { act, renderHook } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { DesktopProductProvider } from './DesktopProductProvider';
import { useProduct } from './product';
import { NavigationStore } from './routes/navigationStore';
import { type AppServices, ServicesProvider } from './services';
import { SessionStore } from './sessionStore';

const services = { config: { quorvelWebUrl: 'https://web.example/' } } as AppServices;

it('gives screens the session for which it was built', () => {
  SessionStore.getState().setAccount('ana');
  const { result } = renderHook(useProduct, {
    wrapper: ({ children }) => (
      <ServicesProvider services={services}>
        <DesktopProductProvider>{children}</DesktopProductProvider>
      </ServicesProvider>
    ),
  });
  const platform = result.current;
  expect(platform).toMatchObject({ accountId: 'ana', language: 'en', companySiteUrl: 'https://web.example' });
  expect([platform.t('common.close'), platform.t('no.such.key')]).toEqual(['Close', 'no.such.key']);
  expect(platform.keys.creditUsage(3)).toEqual(['account', 'credit-usage', 'ana', 3]);
  act(() => platform.contact());
  expect(NavigationStore.getState().route).toMatchObject({ name: 'public', pathname: '/contact' });

  expect(platform.isCurrentSession()).toBe(true);
  act(() => SessionStore.getState().setAccount('ben'));
  expect(platform.isCurrentSession()).toBe(false);
  expect(result.current.accountId).toBe('ben');
});

it('is required by the screens that read it', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(() => renderHook(useProduct)).toThrow('ProductProvider is required.');
  vi.restoreAllMocks();
});
