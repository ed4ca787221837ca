/*
 * Checks where ScrollStrip puts its scroll position and when its two buttons appear. Widths come
 * from getters on HTMLElement.prototype, and the scroll events that make the strip measure itself
 * are fired by hand. The tests share the row's width and two of them change it without putting it
 * back, so their order matters: the first two need 120.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, it, vi } from 'vitest';
import { ScrollStrip } from './ScrollStrip';

const strip = (activeKey: string, step?: number) => (
  <ScrollStrip activeKey={activeKey} previousLabel="Previous" nextLabel="Next" step={step}>
    {['a', 'b', 'c'].map((key) => (
      <button key={key} type="button">
        {key}
      </button>
    ))}
  </ScrollStrip>
);

const row = () => screen.getByText('a').parentElement as HTMLElement;
/**
 * Gives undefined for a button that isn't there, and 'false' for one that can still scroll.
 */
const arrows = () => ['Previous', 'Next'].map((name) => screen.queryByRole('button', { name })?.ariaDisabled);

// A row of three choices, 100 px each; jsdom lays nothing out itself.
let room = 120;
Object.defineProperties(HTMLElement.prototype, {
  clientWidth: { get: () => room, configurable: true },
  scrollWidth: { get: () => 300, configurable: true },
  offsetWidth: { get: () => 100, configurable: true },
  offsetLeft: {
    get(this: HTMLElement) {
      // Counted among its own siblings, so the choices start at 0, 100 and 200 whatever stands
      // beside the row.
      return 100 * [...(this.parentElement?.children ?? [])].indexOf(this);
    },
  },
});

it('keeps the active choice in the middle and offers to scroll where more choices are', async () => {
  const { rerender } = render(strip('b'));
  // The row has 20 px to spare around b: 100 - (120 - 100) / 2 = 90.
  expect(row().scrollLeft).toBe(90);
  fireEvent.scroll(row());
  expect(arrows()).toEqual(['false', 'false']);

  await userEvent.click(screen.getByRole('button', { name: 'Next' }));
  // Without a step, a press moves 0.8 * 120 = 96 px: 90 becomes 186. As 186 + 120 is past 299,
  // nothing is left for Next.
  expect(row().scrollLeft).toBe(186);
  fireEvent.scroll(row());
  expect(arrows()).toEqual(['false', 'true']);

  rerender(strip('a', 50));
  fireEvent.scroll(row());
  expect(arrows()).toEqual(['true', 'false']);
  const before = row().scrollLeft;
  await userEvent.click(screen.getByRole('button', { name: 'Next' }));
  expect(row().scrollLeft).toBe(before + 50);
});

it('shows all of the choice that the keyboard goes to', async () => {
  render(strip('a'));
  await userEvent.tab();
  await userEvent.tab();
  expect(document.activeElement?.textContent).toBe('b');
  expect(row().scrollLeft).toBe(90);
});

it('keeps the active choice in the middle of the room that is left beside the buttons', () => {
  const resized: (() => void)[] = [];
  vi.stubGlobal(
    'ResizeObserver',
    class {
      constructor(callback: () => void) {
        resized.push(callback);
      }
      observe() {}
      disconnect() {}
    },
  );
  render(strip('b'));
  room = 60;
  act(() => resized.at(-1)?.());
  // The choice is now wider than the row, so its middle is shown: 100 - (60 - 100) / 2 = 120.
  expect(row().scrollLeft).toBe(120);
  vi.unstubAllGlobals();
});

it('has no buttons where everything fits', () => {
  room = 300;
  // No child has this key, so nothing is scrolled, and 0 + 300 isn't below 299.
  render(strip('none'));
  fireEvent.scroll(row());
  expect(arrows()).toEqual([undefined, undefined]);
});
