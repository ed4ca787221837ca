import { fireEvent, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { type ReactNode, useRef, useState } from 'react';
import { describe, expect, it, vi } from 'vitest';
import { Modal } from './Modal';
import { useFocusTrap } from './useFocusTrap';

function Opener({ children }: { children: (close: () => void) => ReactNode }) {
  const [open, setOpen] = useState(false);
  return (
    <>
      <button type="button" onClick={() => setOpen(true)}>
        Open
      </button>
      <Modal open={open} label="Outer" onClose={() => setOpen(false)}>
        {children(() => setOpen(false))}
      </Modal>
    </>
  );
}

function Inner() {
  const [open, setOpen] = useState(true);
  return (
    <Modal open={open} label="Inner" onClose={() => setOpen(false)}>
      <button type="button">Inner button</button>
    </Modal>
  );
}

function Drawer() {
  const [open, setOpen] = useState(false);
  const drawer = useRef<HTMLElement>(null);
  useFocusTrap(drawer, { enabled: open, onClose: () => setOpen(false) });
  return (
    <>
      <button type="button" onClick={() => setOpen(true)}>
        Menu
      </button>
      <nav ref={drawer}>
        <button type="button">Home</button>
      </nav>
    </>
  );
}

const overlay = (name: string) => screen.getByRole('dialog', { name }).parentElement as HTMLElement;
const focusedName = () => document.activeElement?.textContent;

describe('Modal', () => {
  it('holds the focus, cycles through its controls and gives the focus back', async () => {
    render(
      <Opener>
        {() => (
          <>
            <button type="button">First</button>
            <button type="button" disabled>
              Off
            </button>
            <div aria-hidden="true">
              <button type="button">Hidden</button>
            </div>
            <button type="button">Last</button>
          </>
        )}
      </Opener>,
    );
    const opener = screen.getByRole('button', { name: 'Open' });
    await userEvent.click(opener);
    expect(focusedName()).toBe('First');
    await userEvent.tab({ shift: true });
    expect(focusedName()).toBe('Last');
    await userEvent.tab();
    expect(focusedName()).toBe('First');
    opener.focus();
    expect(focusedName()).toBe('First');

    screen.getByRole('dialog').focus();
    await userEvent.tab({ shift: true });
    expect(focusedName()).toBe('Last');

    await userEvent.keyboard('{Escape}');
    expect(screen.queryByRole('dialog')).toBeNull();
    expect(document.activeElement).toBe(opener);
  });

  it('leaves the keys of a composition to the input method', async () => {
    render(<Opener>{() => <input />}</Opener>);
    await userEvent.click(screen.getByRole('button', { name: 'Open' }));
    const field = screen.getByRole('textbox');
    expect(document.activeElement).toBe(field);
    fireEvent.keyDown(field, { key: 'Escape', isComposing: true });
    expect(screen.getByRole('dialog')).toBeTruthy();
    fireEvent.keyDown(field, { key: 'Escape' });
    expect(screen.queryByRole('dialog')).toBeNull();
  });

  it('takes the focus itself when it holds nothing to focus', async () => {
    render(<Opener>{() => <p>Text</p>}</Opener>);
    await userEvent.click(screen.getByRole('button', { name: 'Open' }));
    expect(document.activeElement).toBe(screen.getByRole('dialog'));
    await userEvent.tab();
    expect(document.activeElement).toBe(screen.getByRole('dialog'));
  });

  it('lets only the upper of two dialogs react, also when both are born open', async () => {
    const closeOuter = vi.fn();
    render(
      <Modal open label="Outer" onClose={closeOuter}>
        <button type="button">Outer button</button>
        <Inner />
      </Modal>,
    );
    expect(focusedName()).toBe('Inner button');
    screen.getByText('Outer button').focus();
    expect(focusedName()).toBe('Inner button');
    await userEvent.click(overlay('Outer'));
    expect(closeOuter).not.toHaveBeenCalled();

    await userEvent.keyboard('{Escape}');
    expect(screen.queryByRole('dialog', { name: 'Inner' })).toBeNull();
    expect(closeOuter).not.toHaveBeenCalled();
    expect(focusedName()).toBe('Outer button');
    await userEvent.keyboard('{Escape}');
    expect(closeOuter).toHaveBeenCalledOnce();
  });

  it('keeps its place and the focus when its name changes', async () => {
    const dialog = (label: string) => (
      <Modal open label={label}>
        <button type="button">First</button>
        <input aria-label="Name" />
      </Modal>
    );
    const { rerender } = render(dialog('Rename a'));
    await userEvent.click(screen.getByRole('textbox'));
    rerender(dialog('Rename ab'));
    expect(document.activeElement).toBe(screen.getByRole('textbox'));
    expect(screen.getByRole('dialog', { name: 'Rename ab' })).toBeTruthy();
  });

  it('leaves the focus alone when it closes below another one', async () => {
    const dialogs = (lower: boolean, upper: boolean) => (
      <>
        <button type="button">Opener</button>
        <Modal open={lower} label="Lower" />
        <Modal open={upper} label="Upper">
          <button type="button">First</button>
          <input />
        </Modal>
      </>
    );
    const { rerender } = render(dialogs(false, false));
    screen.getByText('Opener').focus();
    rerender(dialogs(true, false));
    rerender(dialogs(true, true));
    await userEvent.click(screen.getByRole('textbox'));
    rerender(dialogs(false, true));
    expect(document.activeElement).toBe(screen.getByRole('textbox'));
  });

  it('gives the focus back when a drawer that stays on the page is closed', async () => {
    render(<Drawer />);
    await userEvent.click(screen.getByText('Menu'));
    expect(focusedName()).toBe('Home');
    await userEvent.keyboard('{Escape}');
    expect(focusedName()).toBe('Menu');
  });

  it('is named by its first heading when it has no name of its own', () => {
    render(
      <Modal open>
        <h2 id="mine">Export</h2>
        <h3>Format</h3>
      </Modal>,
    );
    expect(screen.getByRole('dialog', { name: 'Export' }).getAttribute('aria-labelledby')).toBe('mine');
  });

  it('closes on a click beside it, but not when the press began inside', async () => {
    const onClose = vi.fn();
    const onOpenerClick = vi.fn();
    render(
      // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: stands for a clickable opener.
      <div onClick={onOpenerClick}>
        <Modal open label="Outer" onClose={onClose}>
          <p>Text</p>
        </Modal>
      </div>,
    );
    await userEvent.click(screen.getByText('Text'));
    fireEvent.pointerDown(screen.getByText('Text'));
    fireEvent.click(overlay('Outer'));
    expect(onClose).not.toHaveBeenCalled();
    await userEvent.click(overlay('Outer'));
    expect(onClose).toHaveBeenCalledOnce();
    expect(onOpenerClick).not.toHaveBeenCalled();
  });

  it('stays while busy and keeps Escape from later listeners', async () => {
    const onClose = vi.fn();
    const later = vi.fn();
    render(
      <Modal open busy label="Outer" onClose={onClose}>
        <p>Text</p>
      </Modal>,
    );
    window.addEventListener('keydown', later);
    await userEvent.keyboard('{Escape}');
    await userEvent.click(overlay('Outer'));
    window.removeEventListener('keydown', later);
    expect(onClose).not.toHaveBeenCalled();
    expect(later).not.toHaveBeenCalled();
    expect(screen.getByRole('dialog').getAttribute('aria-busy')).toBe('true');
  });

  it('locks scrolling until the last dialog is gone', () => {
    document.body.style.overflow = 'scroll';
    const dialogs = (first: boolean, second: boolean) => (
      <>
        <Modal open={first} label="A" />
        <Modal open={second} label="B" />
      </>
    );
    const overflow = () => [document.body.style.overflow, document.documentElement.style.overflow];
    const { rerender } = render(dialogs(true, true));
    expect(overflow()).toEqual(['hidden', 'hidden']);
    rerender(dialogs(false, true));
    expect(overflow()).toEqual(['hidden', 'hidden']);
    rerender(dialogs(false, false));
    expect(overflow()).toEqual(['scroll', '']);
    document.body.style.overflow = '';
  });
});
