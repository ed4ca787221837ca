import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { useState } from 'react';
import { expect, it, vi } from 'vitest';
import { AccountMenu } from './AccountMenu';

const labels = {
  account: 'My account',
  plan: 'Current plan',
  credits: 'Credits',
  pricing: 'Pricing',
  signOut: 'Sign out',
  error: 'Could not sign out.',
};

interface Actions {
  onPricing(): void;
  onSignOut(): Promise<void>;
}

function Menu(actions: Actions) {
  const [open, setOpen] = useState(false);
  return (
    <>
      <AccountMenu
        name="Ana"
        collapsed={false}
        open={open}
        onOpenChange={setOpen}
        plan="PRO"
        credits="12,480"
        labels={labels}
        onAccount={() => {}}
        guardSignOut={(signOut) => signOut()}
        {...actions}
      />
      <button type="button">Elsewhere</button>
    </>
  );
}

function renderMenu(onSignOut = async () => {}) {
  const onPricing = vi.fn();
  render(<Menu onPricing={onPricing} onSignOut={onSignOut} />);
  return { onPricing, trigger: screen.getByRole('button', { name: 'Ana My account' }) };
}

const dialog = () => screen.queryByRole('dialog', { name: 'My account' });

it('opens from its button and closes on every way out', async () => {
  const { trigger, onPricing } = renderMenu();
  await userEvent.click(trigger);
  expect(dialog()?.textContent).toContain('12,480');
  expect(document.activeElement?.textContent).toBe('Pricing');

  await userEvent.keyboard('{Escape}');
  expect(dialog()).toBeNull();
  expect(document.activeElement).toBe(trigger);

  await userEvent.keyboard('{Enter}');
  expect(dialog()).not.toBeNull();
  await userEvent.click(screen.getByRole('button', { name: 'Elsewhere' }));
  expect(dialog()).toBeNull();

  await userEvent.click(trigger);
  await userEvent.click(screen.getByRole('button', { name: 'Pricing' }));
  expect(dialog()).toBeNull();
  expect(onPricing).toHaveBeenCalledOnce();
});

it('signs out once at a time and says when it failed', async () => {
  let fail = (_: Error) => {};
  const signOut = vi.fn(() => new Promise<void>((_, reject) => (fail = reject)));
  const { trigger } = renderMenu(signOut);
  await userEvent.click(trigger);
  const button = screen.getByRole<HTMLButtonElement>('button', { name: 'Sign out' });
  await userEvent.dblClick(button);
  expect(signOut).toHaveBeenCalledOnce();
  fail(new Error('offline'));
  expect((await screen.findByRole('alert')).textContent).toBe('Could not sign out.');
  expect(button.disabled).toBe(false);
});
