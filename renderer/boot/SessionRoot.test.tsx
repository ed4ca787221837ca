/*
 * Runs the whole application from its root against a host that answers from a table of routes.
 * Each test sets the address and the replies it needs before it renders, then signs in through the
 * form as a person would. Replies can be swapped while the application runs, which is how the
 * tests make reading the session fail and recover.
 */
import { act, render, screen, waitFor, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { installAccountHost, memberSnapshot, refusal } from '../account/testing/accountHost';
import { useCodeEditorGuard } from '../core/guards/useCodeEditorGuard';
import { NavigationStore } from '../core/routes/navigationStore';
import type { RuntimeConfig } from '../core/runtimeConfig';
import { SessionStore } from '../core/sessionStore';
import { switchUiLanguage } from '../text';
import { createAppServices } from './createAppServices';
import { SessionRoot } from './startRenderer';

const http: RuntimeConfig = {
  runtime: 'desktop',
  apiMode: 'http',
  apiBaseUrl: 'https://web.example/external-api',
  quorvelWebUrl: 'https://web.example',
};

/** A service that knows one account; nobody is signed in at first. */
function installService(member = {}) {
  // Login and logout set this flag and `GET /members` reads it, so the answer is 401 until the
  // login and again after the logout.
  let signedIn = false;
  const snapshot = () => (signedIn ? memberSnapshot(member) : refusal(401));
  const routes = {
    'GET /locales': () => ({ items: [] }),
    'GET /members': snapshot,
    'POST /auth/login': () => {
      signedIn = true;
      return snapshot();
    },
    'POST /auth/logout': () => {
      signedIn = false;
    },
    'GET /plugins': () => ({ plugins: [] }),
    'GET /credits/balance': () => ({ totalBalance: 0, subscriptionBalance: 0, permanentBalance: 0 }),
  };
  // No newer version of the application.
  return installAccountHost(routes, { get: () => null });
}

/**
 * Waits for the form, since the session is read before it appears. Enter in the password field
 * submits it.
 */
async function signIn() {
  await userEvent.type(await screen.findByLabelText('Email'), 'ana@example.com');
  await userEvent.type(screen.getByLabelText('Password'), 'secret-1{Enter}');
}

// The tests share one window, so an address or a stored session left behind would change how the
// next one starts.
beforeEach(() => {
  window.history.replaceState(null, '', '/');
  sessionStorage.clear();
  localStorage.clear();
});
// The language outlives the rendered tree, so it is set back even if a test stops halfway.
afterEach(() => switchUiLanguage('en'));

it('asks for the sign-in that a page needs, goes on to it, and speaks the language of the account', async () => {
  installService({ preferredLocale: 'fr-CA' });
  window.history.replaceState(null, '', '/projects/prj_1?category=3d&plugin=three_d.ai_maker');
  render(<SessionRoot services={createAppServices(http)} />);
  await signIn();
  await waitFor(() => expect(window.location.pathname).toBe('/projects/prj_1'));
  // Both values come from the query of the first address, `category=3d` and
  // `plugin=three_d.ai_maker`, so the query has to survive the sign-in as well as the path.
  expect(NavigationStore.getState().route).toMatchObject({ workspaceTab: '3d', pluginType: 'three_d.ai_maker' });
  await waitFor(() => expect(document.documentElement.lang).toBe('fr-CA'));

  await userEvent.click(await screen.findByRole('button', { name: /^Ana / }));
  await userEvent.click(screen.getByRole('button', { name: 'Se déconnecter' }));
  await screen.findByLabelText('Email');
  // Signing out leaves neither the page nor the language of the account behind.
  expect(window.location.pathname).toBe('/');
  expect(document.documentElement.lang).toBe('en');
});

it('goes on after the sign-in with the plugin that was started before it', async () => {
  const host = installService();
  const creditPrice = { billingType: 'FIXED', credit: '10' };
  // Replaced before rendering, so that the first read of the catalogue already finds the plugin.
  host.routes['GET /plugins'] = () => ({
    plugins: [{ id: 1, title: 'Artwork', pluginKey: 'ART_GENERATOR', category: 'IMAGE_GENERATION', creditPrice }],
  });
  window.history.replaceState(null, '', '/library');
  render(<SessionRoot services={createAppServices(http)} />);
  const card = (await screen.findByRole('heading', { name: 'Artwork' })).closest('article') as HTMLElement;
  // Nobody is signed in yet, so the click leads to the sign-in form. The started plugin must be
  // remembered until the dialog can open.
  await userEvent.click(within(card).getByRole('button'));
  await signIn();
  const dialog = await screen.findByRole('dialog', { name: 'Choose a Project' });
  await within(dialog).findByText('Artwork');
  expect(window.location.pathname).toBe('/library');
});

it('keeps the screens and their unsaved work when the session is read again, even in vain', async () => {
  const host = installService();
  render(<SessionRoot services={createAppServices(http)} />);
  await signIn();
  const title = await screen.findByText('Every asset of your game, in one place');
  // From here on reading the session fails, and the bump below causes such a read.
  host.routes['GET /members'] = () => refusal(500);
  await act(async () => SessionStore.getState().bump());
  // Looks at the element found earlier instead of searching again: a remounted screen would show
  // the same text in a new element and go unnoticed.
  expect(title.isConnected).toBe(true);

  // `dispatchEvent` returns false once a listener has prevented the default, which works only for
  // a cancelable event. True therefore means that leaving the page is held up.
  const isRefused = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }));
  expect(isRefused()).toBe(false);
  // Stands for an open editor with one unsaved file, without rendering the editor.
  useCodeEditorGuard.getState().register('prj_1:code.godot', {
    getDirtyNames: () => ['main.gd'],
    saveAll: async () => {},
    discardAll: () => {},
  });
  expect(isRefused()).toBe(true);
  await userEvent.click(screen.getByRole('button', { name: 'Projects' }));
  await screen.findByRole('dialog', { name: 'Save changes?' });
  expect(window.location.pathname).toBe('/');
  // The guard's store lives outside the tree, so this entry would otherwise hold up navigation in
  // the tests that follow.
  act(() => useCodeEditorGuard.getState().unregister('prj_1:code.godot'));
});

it.each([
  ['when people try again', true],
  ['by itself', false],
])('goes on %s after the session could not be read', async (_how, byHand) => {
  // The fake clock runs along with real time in steps of 200 ms, so that waiting still comes to an
  // end.
  vi.useFakeTimers({ shouldAdvanceTime: true, advanceTimeDelta: 200 });
  const host = installService();
  // Keeps the working reply, which is put back once the retry button has appeared.
  const { 'GET /members': members } = host.routes;
  host.routes['GET /members'] = () => refusal(500);
  render(<SessionRoot services={createAppServices(http)} />);
  const retry = await screen.findByRole('button', { name: 'Retry' }, { timeout: 5_000 });
  if (members) host.routes['GET /members'] = members;
  if (byHand) {
    const asked = host.requests().length;
    await act(async () => retry.click());
    // The click itself must lead to exactly two requests, counted as soon as `act` is done.
    expect(host.requests()).toHaveLength(asked + 2);
  }
  // After a click the form must come within a second; without one there is time for the
  // application to try again by itself.
  await screen.findByLabelText('Email', undefined, { timeout: byHand ? 1_000 : 10_000 });
  vi.useRealTimers();
});
