import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, it, vi } from 'vitest';
import { AddressToCopy } from './AddressToCopy';

it('copies the address, and has it selected where the clipboard is refused', async () => {
  const user = userEvent.setup();
  const address = 'https://web.example/checkout/native?kind=card&state=1';
  render(<AddressToCopy address={address} />);
  await user.click(screen.getByRole('button', { name: 'Copy address' }));
  await screen.findByRole('button', { name: 'Address copied' });
  expect(await navigator.clipboard.readText()).toBe(address);
  vi.spyOn(navigator.clipboard, 'writeText').mockRejectedValue(new Error('refused'));
  await user.click(screen.getByRole('button', { name: 'Address copied' }));
  const field = screen.getByRole<HTMLInputElement>('textbox', { name: 'Web address' });
  expect(field.value.slice(field.selectionStart ?? 0, field.selectionEnd ?? 0)).toBe(address);
});
