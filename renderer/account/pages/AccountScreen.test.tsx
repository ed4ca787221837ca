import { fireEvent, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { NavigationStore } from '../../core/routes/navigationStore';
import { gate } from '../../core/testing/gate';
import { AccountScreen } from './AccountScreen';
import { renderAccountPage } from './testing/renderAccountPage';

const type = (field: HTMLElement, value: string) => fireEvent.change(field, { target: { value } });
const click = (name: string) => screen.findByRole('button', { name }).then((button) => button.click());

it('marks the current tab and leads to the others', async () => {
  renderAccountPage(<AccountScreen tab="credits" />, { auth: { listCreditUsage: async () => [] } });
  expect(await screen.findByText('No usage history yet.')).toBeTruthy();
  expect(screen.getByRole('button', { current: 'page' }).textContent).toBe('Credit usage');
  await click('Subscription');
  expect(NavigationStore.getState().route).toEqual({ name: 'account', tab: 'subscription' });
});

it('changes the password by the rule of the sign-up', async () => {
  const changePassword = vi.fn(async () => {});
  const { user } = renderAccountPage(<AccountScreen tab="password" />, { auth: { changePassword } });
  type(await screen.findByLabelText('Current password'), 'old-pass1');
  const fill = async (password: string, confirmation: string) => {
    type(screen.getByLabelText('New password'), password);
    type(screen.getByLabelText('Confirm password'), confirmation);
    await user.click(screen.getByRole('button', { name: 'Change' }));
  };
  for (const [password = '', confirmation = ''] of [
    ['seven-7', 'seven-7'],
    ['eight-88', 'eight-89'],
  ]) {
    await fill(password, confirmation);
    expect(screen.getByRole('alert').textContent).toMatch(/^Use 8–20 characters/);
  }
  expect(changePassword).not.toHaveBeenCalled();
  await fill('old-pass1', 'old-pass1');
  expect(changePassword).toHaveBeenCalledWith('old-pass1', 'old-pass1');
  await vi.waitFor(() => expect(NavigationStore.getState().route).toEqual({ name: 'account', tab: 'settings' }));
});

it('leaves people on the page that they went to before the password was changed', async () => {
  const changed = gate();
  const { user, unmount } = renderAccountPage(<AccountScreen tab="password" />, {
    auth: { changePassword: () => changed.passed },
  });
  for (const label of ['Current password', 'New password', 'Confirm password']) {
    type(await screen.findByLabelText(label), 'old-pass1');
  }
  await user.click(screen.getByRole('button', { name: 'Change' }));
  unmount();
  NavigationStore.getState().openAccount('credits');
  changed.open();
  await new Promise((resolve) => setTimeout(resolve));
  expect(NavigationStore.getState().route).toEqual({ name: 'account', tab: 'credits' });
});

it('closes an account for whoever types its address', async () => {
  const withdraw = vi.fn(async () => {});
  const session = { userId: 'cus_ana', displayName: 'Ana', email: 'ana@example.com', accessToken: '' };
  const { user } = renderAccountPage(<AccountScreen tab="withdrawal" />, {
    auth: { withdraw, getSession: async () => session },
  });
  NavigationStore.getState().openAccount('withdrawal');
  const close = () => screen.getByRole<HTMLButtonElement>('button', { name: 'Delete account' });
  const email = await screen.findByRole('textbox', { name: 'Enter your account email to confirm' });
  type(email, 'Ana@example.com');
  await user.click(screen.getByRole('combobox'));
  await user.click(screen.getByRole('option', { name: 'Missing features' }));
  expect(close().disabled).toBe(true);
  await user.click(screen.getByRole('checkbox'));
  await user.click(close());
  expect((await screen.findByRole('alert')).textContent).toBe('The email address does not match your account.');
  expect(withdraw).not.toHaveBeenCalled();

  type(email, ' ana@example.com ');
  await user.click(close());
  expect(withdraw).toHaveBeenCalledWith('MISSING_FEATURES');
  // Whoever signs in next isn't led back here.
  const signInPage = { name: 'public', pathname: '/auth/login', search: '' };
  await vi.waitFor(() => expect(NavigationStore.getState().route).toEqual(signInPage));
});

it.each([
  [null, 'Based on your IP address (KR)'],
  [
    { countryCode: 'KR', countryName: 'Korea', verifiedAt: '2026-05-01', ageVerified: true, resolvedVia: 'ip' },
    'May 1, 2026',
  ],
])('shows the verification %j', async (validation, text) => {
  renderAccountPage(<AccountScreen tab="validation" />, {
    auth: {
      getValidation: async () => validation,
      getDetectedRegion: async () => ({ countryCode: 'KR', countryName: 'Korea', source: 'ip' }),
    },
  });
  expect(await screen.findByText(text)).toBeTruthy();
});
