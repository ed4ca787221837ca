/*
 * Renders the account settings over a stubbed auth service and checks the display name, the
 * notifications, the picture, the email verification and the reload after a failed read. Each test
 * opens the page through one helper, which waits for the first replies, so the fields can be
 * looked up at once. A test passes only the service methods it cares about and inspects the calls
 * on the object it gets back.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import type { AuthService } from '../../auth/authService';
import type { AccountProfile } from '../../auth/member';
import { renderAccountPage } from '../testing/renderAccountPage';
import { AccountSettingsPage } from './AccountSettingsPage';

/**
 * The address is unverified, since the button for verifying it disappears once it is verified.
 */
const profile: AccountProfile = {
  userId: 'cus_ana',
  displayName: 'Ana',
  email: 'ana@example.com',
  emailVerified: false,
  plan: 'free',
  planLabel: 'FREE',
  credits: 0,
};

/**
 * The given methods are spread last and so replace the defaults. The same object is returned,
 * which lets a test inspect the default mocks too.
 */
async function openSettings(auth: Partial<AuthService> = {}) {
  const services = {
    getAccountProfile: vi.fn(async (): Promise<AccountProfile | null> => profile),
    getNotificationPreferences: async () => ({ newsletter: true, announcements: false }),
    updateProfileImage: vi.fn(async () => profile),
    sendEmailCode: vi.fn(async () => {}),
    verifyEmailCode: vi.fn(async () => {}),
    ...auth,
  };
  const view = renderAccountPage(<AccountSettingsPage />, { auth: services });
  // Gives the replies that are already resolved time to reach the page before the test goes on.
  await act(async () => {});
  return { ...view, auth: services };
}

const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name });

it('stores what was edited, and shows the outcome beside it', async () => {
  // Refuses once and then accepts, so one test sees the message appear and go away again.
  const updateDisplayName = vi
    .fn()
    .mockRejectedValueOnce(new Error('Enter a display name.'))
    .mockResolvedValue({ ...profile, displayName: 'Ben' });
  const updateNotificationPreferences = vi.fn(async () => ({ newsletter: true, announcements: true }));
  const { user } = await openSettings({ updateDisplayName, updateNotificationPreferences });
  await user.clear(screen.getByLabelText('Display name'));
  await user.click(button('Save'));
  expect(screen.getByRole('alert').textContent).toBe('Enter a display name.');
  await user.type(screen.getByLabelText('Display name'), 'Ben{Enter}');
  // The empty name was sent as well, so the message came from the service's refusal and not from a
  // check in the form. The second call shows that Enter submits like the button.
  expect(updateDisplayName.mock.calls).toEqual([[''], ['Ben']]);
  expect(screen.queryByRole('alert')).toBeNull();

  await user.click(screen.getByRole('switch', { name: 'Product announcements' }));
  // Moving the switch stores nothing by itself. Saving then sends both preferences, with the
  // newsletter unchanged.
  expect(updateNotificationPreferences).not.toHaveBeenCalled();
  await user.click(button('Save notification settings'));
  expect(updateNotificationPreferences).toHaveBeenCalledWith({ newsletter: true, announcements: true });
  // The surrounding section shows that the outcome stands with the notifications and not with the
  // name.
  expect(screen.getByText('Saved.').closest('section')?.textContent).toContain('Notifications');
});

// The limit is 10 × 1024 × 1024 = 10,485,760 bytes: a picture of exactly that size is taken, one
// byte more is not. The text file is small enough but fails by its type, with the same message.
it.each([
  ['image/png', 10_485_760, true],
  ['image/png', 10_485_761, false],
  ['text/plain', 10, false],
])('takes a picture of type %s with %i bytes: %s', async (type, size, accepted) => {
  const { auth } = await openSettings();
  const file = new File([], 'picture', { type });
  // An empty file reports 0 bytes; overriding the property gives it any size without filling
  // memory.
  Object.defineProperty(file, 'size', { value: size });
  const input = screen.getByLabelText('Change profile image');
  await act(async () => fireEvent.change(input, { target: { files: [file] } }));
  expect(auth.updateProfileImage).toHaveBeenCalledTimes(accepted ? 1 : 0);
  expect(screen.queryByText('Choose an image smaller than 10 MB.') !== null).toBe(!accepted);
});

it('sends one code in three minutes and verifies the address with it', async () => {
  // Has to come before the page is rendered, so that its countdown runs on the fake clock.
  vi.useFakeTimers();
  try {
    const sendEmailCode = vi.fn().mockRejectedValueOnce(new Error('Mail is down')).mockResolvedValue(undefined);
    const { auth } = await openSettings({ sendEmailCode });
    // Clicks the element directly, because user-event waits on timers between its steps and those
    // stand still here.
    const press = (name: string) => act(async () => button(name).click());
    await press('Verify email');
    expect(screen.getByRole('alert').textContent).toBe('Mail is down');
    // Works at once, since a code that couldn't be sent starts no countdown.
    await press('Verify email');
    expect(screen.getByText('3:00')).toBeTruthy();
    // Of the 180 seconds 61 are gone, which leaves 119, shown as 1:59.
    act(() => void vi.advanceTimersByTime(61_000));
    expect(screen.getByText('1:59')).toBeTruthy();
    expect(button('Verify email').disabled).toBe(true);
    // 61 and 119 seconds make up the full 180, so the button can be pressed again.
    act(() => void vi.advanceTimersByTime(119_000));
    expect(button('Verify email').disabled).toBe(false);

    fireEvent.change(screen.getByRole('textbox', { name: 'Email verification code' }), { target: { value: '123456' } });
    await press('Confirm');
    // The address is the one from the profile; only the code was typed in.
    expect(auth.verifyEmailCode).toHaveBeenCalledWith('ana@example.com', '123456');
    expect(screen.getByText('Verified')).toBeTruthy();
    expect(screen.queryByRole('button', { name: 'Verify email' })).toBeNull();
  } finally {
    // Runs even when an expectation fails, since fake timers left in place would stall the tests
    // that follow.
    vi.useRealTimers();
  }
});

it('offers to load again what could not be read', async () => {
  // The first read resolves to null without an error, and the page has to treat that as a failure
  // as well.
  const { user, auth } = await openSettings({
    getAccountProfile: vi.fn().mockResolvedValueOnce(null).mockResolvedValue(profile),
  });
  expect(screen.getByRole('alert').textContent).toContain('Could not load account settings.');
  await user.click(button('Retry'));
  expect(await screen.findByDisplayValue('Ana')).toBeTruthy();
  // One read on opening and one for Retry.
  expect(auth.getAccountProfile).toHaveBeenCalledTimes(2);
});
