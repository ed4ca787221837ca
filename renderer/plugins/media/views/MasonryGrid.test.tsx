import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, it, vi } from 'vitest';
import { columnsOf, placeCards } from '../../../ui';
import { MasonryGrid } from './MasonryGrid';

it('deals cards of any height round the columns', () => {
  expect(columnsOf(800, { gap: 16, minColumn: 240 })).toEqual({ cols: 3, cardWidth: 256 });
  expect(columnsOf(200, { gap: 16, minColumn: 240 })).toEqual({ cols: 1, cardWidth: 200 });
  const { places, height } = placeCards([100, 300, 50], { cols: 2, cardWidth: 240, gap: 16 });
  expect(places.map(({ left, top }) => [left, top])).toEqual([
    [0, 0],
    [256, 0],
    [0, 116],
  ]);
  expect(height).toBe(300);
});

it('draws only the cards in sight of thousands, and reaches all of them by key', async () => {
  Element.prototype.scrollIntoView = vi.fn();
  render(
    <MasonryGrid
      items={Array.from({ length: 5000 }, (_, index) => index)}
      getKey={String}
      heightOf={() => 200}
      isFocusable={(item) => item !== 1}
      renderCard={(item, tabIndex) => (
        <button type="button" data-card tabIndex={tabIndex}>
          {item}
        </button>
      )}
    />,
  );
  const drawn = () => screen.getAllByRole('button').length;
  expect(drawn()).toBeLessThan(20);
  const keys = async (text: string) => {
    await userEvent.keyboard(text);
    return document.activeElement?.textContent;
  };
  await userEvent.tab();
  expect(await keys('{ArrowDown}')).toBe('2');
  expect(await keys('{End}')).toBe('4999');
  expect(drawn()).toBeLessThan(20);
  expect(await keys('{ArrowUp}')).toBe('4998');
  await userEvent.tab();
  expect(document.activeElement).toBe(document.body);
});
