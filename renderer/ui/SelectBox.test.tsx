/*
 * Runs SelectBox through real key presses and clicks, in its floating form and as a sheet, alone
 * and inside a Modal. The helpers read the state from the button's ARIA attributes, so the tests
 * also hold those attributes to what is on the screen. The window's width decides which form
 * opens; it has to be set before the press that opens the list, and it is put back after each
 * test.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { Modal } from './Modal';
import { SelectBox, StringSelectBox } from './SelectBox';

/**
 * The enabled indices are 1 and 3, with a disabled option before each of them.
 */
const OPTIONS = [
  { value: 'photo', label: 'Photo', disabled: true },
  { value: 'pixel', label: 'Pixel art' },
  { value: 'ink', label: 'Ink', disabled: true },
  { value: 'oil', label: 'Oil' },
];

const trigger = () => screen.getByRole('combobox');
const isOpen = () => trigger().getAttribute('aria-expanded') === 'true';
/**
 * The focus stays on the button while the list floats, so the active option is found by the id the
 * button points to; null when it points to none.
 */
const activeLabel = () =>
  document.getElementById(trigger().getAttribute('aria-activedescendant') ?? '')?.textContent ?? null;

function resizeTo(width: number) {
  window.innerWidth = width;
  // Within act, so that the resulting state is rendered before the next expectation.
  act(() => void window.dispatchEvent(new Event('resize')));
}

afterEach(() => {
  // A narrow width left behind would make the next test open a sheet.
  window.innerWidth = 1024;
});

describe('SelectBox', () => {
  it('is worked by the keyboard alone, skipping disabled options and stopping at the ends', async () => {
    const onChange = vi.fn();
    render(<SelectBox options={OPTIONS} onChange={onChange} placeholder="Style" />);
    expect(trigger().textContent).toBe('Style');
    await userEvent.tab();

    await userEvent.keyboard('{ArrowDown}');
    // With no value the active index starts at 0, which is disabled, so the first enabled one, 1,
    // stands in for it.
    expect([isOpen(), activeLabel()]).toEqual([true, 'Pixel art']);
    // The first press goes from 1 to 3; the second finds no later option and stays.
    await userEvent.keyboard('{ArrowDown}{ArrowDown}');
    expect(activeLabel()).toBe('Oil');
    await userEvent.keyboard('{Home}');
    expect(activeLabel()).toBe('Pixel art');
    await userEvent.keyboard('{ArrowUp}{End}{Enter}');
    expect(onChange).toHaveBeenLastCalledWith('oil');
    expect([isOpen(), trigger().textContent]).toEqual([false, 'Oil']);

    // Enter and Space open a closed list by the button's own click, not by the key handler.
    await userEvent.keyboard(' ');
    expect([isOpen(), activeLabel()]).toEqual([true, 'Oil']);
    await userEvent.keyboard(' ');
    expect(isOpen()).toBe(false);
    // Choosing the option that is already selected is reported again.
    expect(onChange).toHaveBeenCalledTimes(2);
    expect(document.activeElement).toBe(trigger());
  });

  it('has its Escape before the dialog around it, and its clicks stay its own', async () => {
    const onClose = vi.fn();
    render(
      <Modal open label="Form" onClose={onClose}>
        <SelectBox options={OPTIONS} />
      </Modal>,
    );
    await userEvent.click(trigger());
    await userEvent.click(screen.getByRole('option', { name: 'Oil' }));
    expect(trigger().textContent).toBe('Oil');
    await userEvent.click(trigger());
    // The focus is on the button, outside the popover, so the popover's capturing listener on the
    // document takes this key and stops it there.
    await userEvent.keyboard('{Escape}');
    expect(isOpen()).toBe(false);
    expect(onClose).not.toHaveBeenCalled();
    await userEvent.keyboard('{Escape}');
    expect(onClose).toHaveBeenCalledOnce();
  });

  it.each([
    ['a press elsewhere', () => userEvent.click(document.body)],
    ['Tab', () => userEvent.tab()],
    ['a second press on the button', () => userEvent.click(trigger())],
    ['a change to a narrow window', async () => resizeTo(600)],
  ])('closes on %s', async (_, leave) => {
    // At 1024 px the list floats, so the resize to 600 crosses the limit and closes it.
    render(<SelectBox options={OPTIONS} />);
    await userEvent.click(trigger());
    expect(isOpen()).toBe(true);
    await leave();
    expect(isOpen()).toBe(false);
    expect(screen.queryByRole('listbox')).toBeNull();
  });

  it('stays closed while read-only, and closes for good when it becomes so', async () => {
    const { rerender } = render(<SelectBox options={OPTIONS} />);
    await userEvent.click(trigger());
    // The open state itself is reset here, not just hidden, which is why lifting readonly below
    // doesn't bring the list back.
    rerender(<SelectBox options={OPTIONS} readonly />);
    expect(isOpen()).toBe(false);
    await userEvent.click(trigger());
    // A read-only button isn't disabled: it still takes the focus and the keys, and the handlers
    // ignore them.
    await userEvent.keyboard('{Enter}{ArrowDown}');
    expect([isOpen(), document.activeElement === trigger()]).toEqual([false, true]);
    rerender(<SelectBox options={OPTIONS} />);
    expect(isOpen()).toBe(false);
  });

  it('stays open when there is nothing to choose', async () => {
    render(<SelectBox options={[]} />);
    await userEvent.click(trigger());
    // With no enabled option the moves give -1, and choosing -1 returns before it would close the
    // list.
    await userEvent.keyboard('{ArrowDown}{End}{Enter}');
    expect([isOpen(), activeLabel()]).toEqual([true, null]);
  });

  it('opens as a sheet in a narrow window', async () => {
    window.innerWidth = 700;
    const onChange = vi.fn();
    const onClose = vi.fn();
    render(
      <Modal open label="Form" onClose={onClose}>
        <SelectBox options={OPTIONS} onChange={onChange} ariaLabel="Style" translateLabel={(text) => `${text}!`} />
      </Modal>,
    );
    await userEvent.click(trigger());
    expect(trigger().getAttribute('aria-haspopup')).toBe('dialog');
    const sheet = screen.getByRole('dialog', { name: 'Style!' });
    expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Close!' }));

    // Tab goes past the disabled Photo to Pixel art; its focus makes it the active option, so
    // ArrowDown leads on to Oil.
    await userEvent.tab();
    await userEvent.keyboard('{ArrowDown}');
    expect(document.activeElement?.textContent).toBe('Oil!');
    await userEvent.keyboard('{Escape}');
    // The sheet's own key handler stops Escape, so the outer dialog doesn't hear of it.
    expect([sheet.isConnected, onClose.mock.calls.length]).toEqual([false, 0]);
    expect(document.activeElement).toBe(trigger());

    await userEvent.click(trigger());
    await userEvent.click(screen.getByRole('option', { name: 'Oil!' }));
    expect(onChange).toHaveBeenCalledWith('oil');
    expect(screen.queryByRole('dialog', { name: 'Style!' })).toBeNull();
  });

  it('follows its value and labels plain values', () => {
    const box = (value: number) => <SelectBox options={[1, 2]} value={value} getOptionLabel={(n) => `${n}×`} />;
    const { rerender } = render(box(1));
    expect(trigger().textContent).toBe('1×');
    // No option has the value 9, so the text falls back as if nothing were selected.
    rerender(box(9));
    expect(trigger().textContent).toBe('Select');
  });

  it('reports text from a StringSelectBox', async () => {
    const onChange = vi.fn();
    render(<StringSelectBox options={[3]} onChange={onChange} />);
    await userEvent.click(trigger());
    fireEvent.click(screen.getByRole('option'));
    // The option's value is the number 3; the caller gets text.
    expect(onChange).toHaveBeenCalledWith('3');
  });
});
