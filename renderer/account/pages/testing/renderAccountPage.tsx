/*
 * Renders an account page for a test, with a signed-in account, fake services and its own query
 * client, and returns the view with a user to act on it.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import { render } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import type { ReactNode } from 'react';
import { onTestFinished } from 'vitest';
import { type AppServices, ServicesProvider } from '../../../core/services';
import { SessionStore } from '../../../core/sessionStore';
import type { AuthService } from '../../auth/authService';

type Billing = NonNullable<AppServices['billing']>;

/**
 * Each fake needs just the methods that the page under test calls.
 */
export interface FakeServices {
  auth?: Partial<AuthService>;
  billing?: Partial<Billing>;
  credits?: Partial<AppServices['credits']>;
  pricedPlugins?: { list(): Promise<unknown[]> };
  apiClient?: Partial<AppServices['apiClient']>;
  appSettings?: Partial<AppServices['appSettings']>;
}

/** Shows a page to somebody who is signed in. A page may call no service that the test doesn't give it. */
export function renderAccountPage(page: ReactNode, fakes: FakeServices) {
  SessionStore.getState().setAccount('cus_ana');
  // The session store outlives the test, so the account is taken out again for the next one.
  onTestFinished(() => SessionStore.getState().setAccount(null));
  // The fakes are spread last: a test's pricedPlugins replaces the empty list given here. The cast
  // hides absent services from the type check.
  const services = {
    config: { quorvelWebUrl: 'https://web.example' },
    pricedPlugins: { list: async () => [] },
    ...fakes,
  } as unknown as AppServices;
  // Failures show at once.
  const queries = new QueryClient({ defaultOptions: { queries: { retry: false } } });
  const view = render(
    <ServicesProvider services={services}>
      <QueryClientProvider client={queries}>{page}</QueryClientProvider>
    </ServicesProvider>,
  );
  return { ...view, user: userEvent.setup() };
}
