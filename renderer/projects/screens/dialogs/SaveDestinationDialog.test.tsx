import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { describe, expect, it, vi } from 'vitest';
import { SaveDestinationDialog } from './SaveDestinationDialog';

describe('SaveDestinationDialog', () => {
  const renderDialog = (given: Partial<Parameters<typeof SaveDestinationDialog>[0]> = {}) => {
    const onConfirm = vi.fn();
    const dialog = (open: boolean) => (
      <SaveDestinationDialog
        open={open}
        onClose={() => {}}
        title="Download document"
        fileName="Plan.md"
        pluginWorkspaceAvailable
        busy={false}
        onBrowse={async () => '/exports'}
        onConfirm={onConfirm}
        {...given}
      />
    );
    const { rerender } = render(dialog(true));
    return { onConfirm, setOpen: (open: boolean) => rerender(dialog(open)) };
  };
  const radio = (name: RegExp) => screen.getByRole<HTMLInputElement>('radio', { name });
  const press = (name: string) => userEvent.click(screen.getByRole('button', { name }));

  it('saves into the project, or into the folder that was picked', async () => {
    const { onConfirm, setOpen } = renderDialog({ formats: ['md', 'txt'] });
    await press('Save');
    expect(onConfirm).toHaveBeenLastCalledWith({ destination: { kind: 'plugin' }, format: 'md' });

    await userEvent.click(radio(/Choose folder/));
    await press('Browse…');
    await press('Save');
    const destination = { kind: 'custom', dir: '/exports' };
    expect(onConfirm).toHaveBeenLastCalledWith({ destination, format: 'md' });

    setOpen(false);
    setOpen(true);
    expect(radio(/This WorkChannel folder/).checked).toBe(true);
  });

  it('wants a folder for a project without one', async () => {
    const onBrowse = vi.fn(async (): Promise<string | null> => null);
    const { onConfirm } = renderDialog({ pluginWorkspaceAvailable: false, onBrowse });
    expect(radio(/only/).disabled).toBe(true);
    expect(radio(/Choose folder/).checked).toBe(true);
    await press('Browse…');
    await press('Save');
    expect(onConfirm).not.toHaveBeenCalled();

    onBrowse.mockResolvedValue('/exports');
    await press('Browse…');
    await press('Save');
    expect(onConfirm).toHaveBeenCalledOnce();
  });
});
