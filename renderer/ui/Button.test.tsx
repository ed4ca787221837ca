import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { describe, expect, it, vi } from 'vitest';
import { Button } from './Button';
import { Card } from './Card';

describe('Button', () => {
  it.each([
    ['busy', { busy: true }],
    ['disabled', { disabled: true }],
    ['aria-disabled', { 'aria-disabled': 'true' as const }],
  ])('does nothing while %s', async (_, props) => {
    const onClick = vi.fn();
    render(
      <Button {...props} onClick={onClick}>
        Delete {3} files
      </Button>,
    );
    const button = screen.getByRole<HTMLButtonElement>('button', { name: 'Delete 3 files' });
    expect(button.disabled).toBe(true);
    await userEvent.click(button);
    expect(onClick).not.toHaveBeenCalled();
  });

  it('keeps both faces in the layout and reads out the one that shows', () => {
    const { rerender, container } = render(<Button busyLabel="Saving…">Save</Button>);
    expect(screen.getByRole('button', { name: 'Save' }).textContent).toBe('SaveSaving…');
    // A hidden spinner that turns keeps the whole page at work.
    expect(container.querySelector('[class*=spin]')).toBeNull();
    rerender(
      <Button busy busyLabel="Saving…">
        Save
      </Button>,
    );
    expect(screen.getByRole('button', { name: 'Saving…' }).textContent).toBe('SaveSaving…');
  });

  it('submits no form unless asked to', async () => {
    const onSubmit = vi.fn((event: React.FormEvent) => event.preventDefault());
    render(
      <form onSubmit={onSubmit}>
        <Button>Plain</Button>
        <Button type="submit">Send</Button>
      </form>,
    );
    await userEvent.click(screen.getByRole('button', { name: 'Plain' }));
    expect(onSubmit).not.toHaveBeenCalled();
    await userEvent.click(screen.getByRole('button', { name: 'Send' }));
    expect(onSubmit).toHaveBeenCalledOnce();
  });
});

describe('Card', () => {
  it('is a button only when interactive, and leaves the keys of its controls alone', async () => {
    const onClick = vi.fn();
    const onMenu = vi.fn((event: React.MouseEvent) => event.stopPropagation());
    const content = (
      <button type="button" onClick={onMenu}>
        Menu
      </button>
    );
    const { rerender } = render(<Card onClick={onClick}>{content}</Card>);
    await userEvent.click(screen.getByText('Menu').parentElement as HTMLElement);
    expect(onClick).not.toHaveBeenCalled();

    rerender(
      <Card interactive ariaLabel="Skyforge" onClick={onClick}>
        {content}
      </Card>,
    );
    await userEvent.click(screen.getByRole('button', { name: 'Skyforge' }));
    await userEvent.tab();
    await userEvent.keyboard('{Enter}');
    expect(onMenu).toHaveBeenCalledOnce();
    expect(onClick).toHaveBeenCalledOnce();
    await userEvent.tab({ shift: true });
    await userEvent.keyboard('{Enter} ');
    expect(onClick).toHaveBeenCalledTimes(3);
  });
});
