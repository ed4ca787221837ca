/*
 * Checks both dialog families through their buttons, the Escape key and the overlay, as a user
 * meets them. The confirm tests hand in actions that hang, reject or throw, then look at the alert
 * text, the disabled buttons and the number of calls. The form test goes through the same three
 * ways of closing twice, first busy and then idle, so that the difference comes from `busy` alone.
 */
import { act, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { describe, expect, it, vi } from 'vitest';
import { ApiError } from '../core/api/apiError';
import { ConfirmDialog, SimpleConfirmDialog } from './ConfirmDialog';
import { FormModal } from './FormModal';

const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name });

describe('ConfirmDialog', () => {
  it('runs a failing action once on a double click, shows why it failed and stays open for another try', async () => {
    // Each call of `onConfirm` puts its own `reject` in here, so `fail` settles the latest run.
    // The second failure below therefore belongs to the second press.
    let fail = (_: Error) => {};
    const onConfirm = vi.fn(() => new Promise<void>((_, reject) => (fail = reject)));
    const onCancel = vi.fn();
    const dialog = (open: boolean) => (
      <ConfirmDialog open={open} title="Delete?" message="It is gone then." onConfirm={onConfirm} onCancel={onCancel} />
    );
    const { rerender } = render(dialog(true));

    await userEvent.dblClick(button('Confirm'));
    expect(onConfirm).toHaveBeenCalledOnce();
    expect([button('Confirm').disabled, button('Cancel').disabled, button('Close').disabled]).toEqual([
      true,
      true,
      true,
    ]);
    // The promise is still open at this point, so Escape meets a busy dialog and must not cancel
    // it.
    await userEvent.keyboard('{Escape}');
    expect(onCancel).not.toHaveBeenCalled();

    await act(async () => fail(new Error('The folder is in use.')));
    expect(screen.getByRole('alert').textContent).toBe('The folder is in use.');
    expect(screen.getByRole('dialog', { name: 'Delete?' })).toBeTruthy();

    await userEvent.click(button('Confirm'));
    expect(onConfirm).toHaveBeenCalledTimes(2);
    expect(screen.queryByRole('alert')).toBeNull();
    await act(async () => fail(new ApiError('ERR_CONNECTION_REFUSED', 0, null, 'NETWORK_ERROR')));
    expect(screen.getByRole('alert').textContent).toBe('Could not reach the server. Check your connection.');

    // Closing unmounts the inner component and its error state with it; opening again starts
    // without the old message.
    rerender(dialog(false));
    rerender(dialog(true));
    expect(screen.queryByRole('alert')).toBeNull();
  });

  it('runs the action once when two presses come before the next drawing', () => {
    const onConfirm = vi.fn(() => new Promise<void>(() => {}));
    render(<ConfirmDialog open title="Delete?" onConfirm={onConfirm} onCancel={() => {}} />);
    // Both clicks share one `act`, so no render disables the button between them. Only the
    // `running` ref can stop the second one.
    act(() => {
      button('Confirm').click();
      button('Confirm').click();
    });
    expect(onConfirm).toHaveBeenCalledOnce();
  });

  it('shows a failure that is thrown at once, or is no error', async () => {
    // The throw happens before any promise exists, and the value is a string instead of an
    // `Error`.
    const onConfirm = () => {
      throw 'no space left';
    };
    render(
      <SimpleConfirmDialog
        open
        title="Save?"
        cancelLabel="No"
        confirmLabel="Yes"
        onConfirm={onConfirm}
        onCancel={() => {}}
      />,
    );
    await userEvent.click(button('Yes'));
    expect(screen.getByRole('alert').textContent).toBe('no space left');
    expect(screen.queryByRole('button', { name: 'Close' })).toBeNull();
  });

  it('says that it works while the caller is busy', () => {
    render(<ConfirmDialog open busy title="Delete?" confirmLabel="Delete" onConfirm={() => {}} onCancel={() => {}} />);
    expect([button('Working…').disabled, button('Cancel').disabled, button('Close').disabled]).toEqual([
      true,
      true,
      true,
    ]);
  });
});

describe('FormModal', () => {
  it('closes by button, key and overlay, unless busy', async () => {
    const onClose = vi.fn();
    const closeEveryWay = async () => {
      await userEvent.click(button('Close'));
      await userEvent.keyboard('{Escape}');
      // The overlay has no role to find it by, so it is reached as the parent of the dialog
      // element.
      await userEvent.click(screen.getByRole('dialog', { name: 'New project' }).parentElement as HTMLElement);
    };
    const { rerender } = render(<FormModal open busy title="New project" onClose={onClose} />);
    await closeEveryWay();
    expect(onClose).not.toHaveBeenCalled();
    rerender(<FormModal open title="New project" onClose={onClose} />);
    await closeEveryWay();
    // One call for each way of closing; the busy round before added none.
    expect(onClose).toHaveBeenCalledTimes(3);
  });
});
