import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { useRef, useState } from 'react';
import { expect, it } from 'vitest';
import { Modal } from './Modal';
import { Popover } from './Popover';

function Menu() {
  const [open, setOpen] = useState(false);
  const trigger = useRef<HTMLButtonElement>(null);
  const popup = useRef<HTMLDivElement>(null);
  return (
    <>
      <button ref={trigger} type="button" onClick={() => setOpen(!open)}>
        Tools
      </button>
      {open && (
        <Popover ref={popup} trigger={trigger} onClose={() => setOpen(false)} role="menu">
          <button type="button">Cut</button>
          <button type="button" onClick={() => setOpen(false)}>
            Paste
          </button>
          <input aria-label="Name" onKeyDown={(event) => event.key === 'Escape' && event.stopPropagation()} />
        </Popover>
      )}
      <button type="button">Next</button>
    </>
  );
}

const isOpen = () => screen.queryByRole('menu') !== null;
const press = (...keys: string[]) => userEvent.keyboard(keys.join(''));

it('closes once people go on elsewhere, by mouse or by key', async () => {
  render(<Menu />);
  const tools = screen.getByRole('button', { name: 'Tools' });
  for (const leave of [tools, screen.getByRole('button', { name: 'Next' }), document.body]) {
    await userEvent.click(tools);
    await userEvent.click(screen.getByRole('button', { name: 'Cut' }));
    expect(isOpen()).toBe(true);
    await userEvent.click(leave);
    expect(isOpen()).toBe(false);
  }
  await userEvent.click(tools);
  await press('{Tab}{Tab}{Tab}');
  expect([isOpen(), document.activeElement]).toEqual([true, screen.getByRole('textbox')]);
  await press('{Tab}');
  expect([isOpen(), document.activeElement]).toEqual([false, screen.getByRole('button', { name: 'Next' })]);
});

it('gives the focus back once something is chosen', async () => {
  render(<Menu />);
  await userEvent.click(screen.getByRole('button', { name: 'Tools' }));
  await press('{Tab}{Tab}{Enter}');
  expect([isOpen(), document.activeElement]).toEqual([false, screen.getByRole('button', { name: 'Tools' })]);
});

it('has its Escape before the dialog around it, and after the field inside it', async () => {
  let closed = 0;
  render(
    <Modal open label="Form" onClose={() => closed++}>
      <Menu />
    </Modal>,
  );
  const tools = screen.getByRole('button', { name: 'Tools' });
  const states: unknown[] = [];
  const note = () => states.push([isOpen(), document.activeElement === tools, closed]);
  await userEvent.click(tools);
  await userEvent.click(screen.getByRole('textbox'));
  await press('{Escape}');
  note();
  await press('{Shift>}{Tab}{/Shift}{Escape}');
  note();
  await press('{Enter}{Escape}');
  note();
  await press('{Escape}');
  note();
  expect(states).toEqual([
    [true, false, 0],
    [false, true, 0],
    [false, true, 0],
    [false, true, 1],
  ]);
});
