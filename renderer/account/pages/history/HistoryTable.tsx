import type { ReactNode } from 'react';
import { mapInOrder } from '../../../ui';
import '../../account.css';

export interface HistoryTableRow {
  key: string;
  /** One for each heading, in the same order. */
  cells: readonly ReactNode[];
}

interface HistoryTableProps {
  headings: readonly ReactNode[];
  rows: readonly HistoryTableRow[];
  /** Shown in place of rows when there are none. */
  empty?: ReactNode;
  footer?: ReactNode;
  /** On narrow screens every row becomes a block, with the headings beside the values. */
  responsive?: boolean;
  /** Indices of the columns that hold numbers. */
  numericColumns?: readonly number[];
}

export function HistoryTable({
  headings,
  rows,
  empty,
  footer,
  responsive = false,
  numericColumns = [],
}: HistoryTableProps) {
  const numeric = (column: number) => numericColumns.includes(column) || undefined;
  const labelOf = (column: number) => {
    const heading = headings[column];
    return typeof heading === 'string' ? heading : undefined;
  };

  return (
    <div className="quorvel-history" data-responsive={responsive || undefined}>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls a wide table through it. */}
      <div className="quorvel-history__scroll" tabIndex={0}>
        <table className="quorvel-history__table">
          <thead>
            <tr>
              {mapInOrder(headings, (heading, column) => (
                <th scope="col" data-numeric={numeric(column)}>
                  {heading}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {rows.map(({ key, cells }) => (
              <tr key={key}>
                {mapInOrder(cells, (cell, column) => (
                  <td data-label={labelOf(column)} data-numeric={numeric(column)}>
                    {cell}
                  </td>
                ))}
              </tr>
            ))}
            {rows.length === 0 && (
              <tr>
                <td colSpan={headings.length} className="quorvel-history__empty">
                  {empty}
                </td>
              </tr>
            )}
          </tbody>
        </table>
      </div>
      {footer && <div className="quorvel-history__footer">{footer}</div>}
    </div>
  );
}
