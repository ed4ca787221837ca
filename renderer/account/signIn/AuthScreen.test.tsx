import { render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { describe, expect, it, vi } from 'vitest';
import { createHttpServices } from '../../boot/testing/createHttpServices';
import { ScreenNameStore } from '../../core/screenName';
import { type AppServices, ServicesProvider } from '../../core/services';
import { SessionStore } from '../../core/sessionStore';
import { gate } from '../../core/testing/gate';
import type { AuthService } from '../auth/authService';
import { installAccountHost, memberSnapshot, refusal } from '../testing/accountHost';
import { AuthScreen } from './AuthScreen';

function show(auth: Partial<AuthService>) {
  const services = { auth, config: { quorvelWebUrl: 'https://web.example/' } } as AppServices;
  const view = render(
    <ServicesProvider services={services}>
      <AuthScreen />
    </ServicesProvider>,
  );
  return { ...view, user: userEvent.setup() };
}

const press = (name: string) => userEvent.click(screen.getByRole('button', { name }));
const alerts = () => screen.queryAllByRole('alert').map(({ textContent }) => textContent);

describe('signing in by e-mail', () => {
  it('says what is missing, then shows why the service refused', async () => {
    const signInWithEmail = vi.fn().mockRejectedValue(new Error('The email or password is incorrect.'));
    const { user } = show({ signInWithEmail });
    await press('Sign in');
    expect(alerts()).toEqual(['Enter a valid email address.', 'Enter your password.']);
    expect(signInWithEmail).not.toHaveBeenCalled();

    await user.type(screen.getByLabelText('Email'), '  ana@example.com ');
    await user.type(screen.getByLabelText('Password'), 'x{Enter}');
    await waitFor(() => expect(alerts()).toEqual(['The email or password is incorrect.']));
    expect(signInWithEmail).toHaveBeenCalledExactlyOnceWith('ana@example.com', 'x');
  });
});

describe('signing in through the browser', () => {
  it('keeps the field for the code when the browser delivered a wrong one', async () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    let signedIn = false;
    installAccountHost(
      {
        'GET /members': () => (signedIn ? memberSnapshot() : refusal(401)),
        'POST /auth/native/token': ({ body }) => {
          if ((body as { code: string }).code !== 'right') return refusal(400, 'The sign-in code is not valid.');
          signedIn = true;
          return {};
        },
      },
      { startNativeCallback: () => ({ port: 4321 }), waitNativeCallback: () => ({ code: 'wrong' }) },
    );
    const { user } = show(createHttpServices().auth);
    await press('Sign in with Google');
    expect((await screen.findByRole('alert')).textContent).toContain('The sign-in code is not valid.');

    const code = await screen.findByRole('textbox', { name: 'One-time sign-in code' });
    await user.type(code, '  {Enter}');
    expect(alerts()).toHaveLength(1);
    await user.type(code, ' right {Enter}');
    await waitFor(() => expect(SessionStore.getState().accountId).toBe('cus_ana'));
    vi.restoreAllMocks();
  });

  it('drops what an attempt reports after it was given up', async () => {
    const opened = gate();
    const cancelNativeSignIn = vi.fn().mockResolvedValue(undefined);
    let report: (message: string) => void = () => {};
    const beginOAuthSignIn = vi.fn((_provider, onError) => {
      report = onError;
      return opened.passed;
    });
    show({ beginOAuthSignIn, cancelNativeSignIn });
    await press('Login with Kakao');
    expect(beginOAuthSignIn).toHaveBeenCalledWith('kakao', expect.any(Function));
    await press('Sign up');
    expect(cancelNativeSignIn).toHaveBeenCalled();
    await press('Sign in');
    opened.open();
    report('Too late');
    await waitFor(() =>
      expect(screen.getByRole('button', { name: 'Login with Kakao' })).toHaveProperty('disabled', false),
    );
    expect(screen.queryByRole('textbox', { name: 'One-time sign-in code' })).toBeNull();
    expect(alerts()).toEqual([]);
  });

  it('gives up the attempt with its panel, also where the service has nothing to cancel', async () => {
    const { unmount } = show({ beginOAuthSignIn: async () => {} });
    await press('Sign in with Google');
    await screen.findByRole('textbox', { name: 'One-time sign-in code' });
    await press('Cancel');
    expect(screen.queryByRole('textbox', { name: 'One-time sign-in code' })).toBeNull();
    unmount();
  });
});

it('creates an account once everything required is given', async () => {
  const signUp = vi.fn().mockRejectedValueOnce(new Error()).mockResolvedValue(undefined);
  const { user } = show({ signUp });
  expect(ScreenNameStore.getState().name).toBe('Sign in');
  await press('Sign up');
  expect(ScreenNameStore.getState().name).toBe('Sign up');
  expect(screen.getByRole('link', { name: 'Marketing terms' })).toHaveProperty(
    'href',
    'https://web.example/terms/marketing',
  );
  const password = screen.getByLabelText('Password');
  expect(document.getElementById(password.getAttribute('aria-describedby') ?? '')?.textContent).toMatch(/^Use 8–20/);
  await user.type(screen.getByLabelText('Email'), ' ana@example.com');
  await user.type(password, 'abcd1234');
  await user.type(screen.getByLabelText('Confirm password'), 'abcd123');
  await user.click(screen.getByLabelText('I agree to the terms of service (required)'));
  await press('Sign up');
  expect(alerts()).toEqual([expect.stringContaining('Check your email address')]);
  expect([...document.querySelectorAll('[aria-invalid="true"]')]).toEqual([screen.getByLabelText('Confirm password')]);
  expect(signUp).not.toHaveBeenCalled();

  await user.type(screen.getByLabelText('Confirm password'), '4');
  await press('Sign up');
  await waitFor(() => expect(alerts()).toEqual(['Could not create the account.']));
  await press('Sign up');
  expect((await screen.findByRole('status')).textContent).toBe('Account created. Sign in to continue.');
  expect(signUp).toHaveBeenLastCalledWith({
    email: 'ana@example.com',
    password: 'abcd1234',
    isTermsOfServiceAgreed: true,
    isMarketingAgreed: false,
  });
  expect(screen.queryByLabelText('Email')).toBeNull();
});

it('sends a temporary password once', async () => {
  const sendTemporaryPassword = vi.fn().mockResolvedValue(undefined);
  const { user } = show({ sendTemporaryPassword });
  await press('Forgot password');
  await press('Send temporary password');
  expect(alerts()).toEqual(['Enter a valid email address.']);
  await user.type(screen.getByLabelText('Email'), 'ana@example.com');
  await press('Send temporary password');
  expect((await screen.findByRole('status')).textContent).toBe('A temporary password has been sent to your email.');
  expect(sendTemporaryPassword).toHaveBeenCalledExactlyOnceWith('ana@example.com');
  expect(screen.queryByRole('button', { name: 'Send temporary password' })).toBeNull();
});
