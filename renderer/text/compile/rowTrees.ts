import type { TextRow, TextRows } from '../catalog/rows';
import type { CatalogTree } from '../catalogTree';

function isTextRow(entry: TextRow | TextRows): entry is TextRow {
  return Array.isArray(entry);
}

/** Takes one language out of the rows: 0 is English, 1 Korean. */
export function pickColumn(rows: TextRows, column: 0 | 1): CatalogTree {
  return Object.fromEntries(
    Object.entries(rows).map(([key, entry]) => [key, isTextRow(entry) ? entry[column] : pickColumn(entry, column)]),
  );
}

/** Every row with its dotted key. */
export function* keyedRows(rows: TextRows, prefix = ''): Generator<readonly [key: string, row: TextRow]> {
  for (const [key, entry] of Object.entries(rows)) {
    if (isTextRow(entry)) yield [prefix + key, entry];
    else yield* keyedRows(entry, `${prefix}${key}.`);
  }
}
