/*
 * Checks the attributes that the table puts on its cells, and the single cell that stands in for
 * missing rows.
 */
import { render, screen, within } from '@testing-library/react';
import { expect, it } from 'vitest';
import { HistoryTable } from './HistoryTable';

/**
 * The middle heading is an element, so no label can be taken from it; the test also makes its
 * column the numeric one.
 */
const HEADINGS = ['Plugin', <b key="credits">Credits</b>, 'Date'];

it('labels every cell with its heading for the stacked layout, where the heading is text', () => {
  render(
    <HistoryTable headings={HEADINGS} rows={[{ key: '1', cells: ['Artwork', 20, 'today'] }]} numericColumns={[1]} />,
  );
  const cells = screen.getAllByRole('cell');
  expect(cells.map((cell) => [cell.textContent, cell.dataset.label, cell.dataset.numeric])).toEqual([
    ['Artwork', 'Plugin', undefined],
    ['20', undefined, 'true'],
    ['today', 'Date', undefined],
  ]);
});

it('says in one full-width cell that there is nothing', () => {
  render(<HistoryTable headings={HEADINGS} rows={[]} empty="No credits used." />);
  // Group 0 is the table's head, so index 1 picks the body.
  const cell = within(screen.getAllByRole('rowgroup')[1] as HTMLElement).getByRole('cell');
  expect([cell.getAttribute('colspan'), cell.textContent]).toEqual(['3', 'No credits used.']);
});
