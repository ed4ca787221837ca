import type { TextRow, TextRows } from './catalog/rows';

/** The texts of one language: groups of keys, as i18next takes them. */
export interface CatalogTree {
  readonly [key: string]: string | CatalogTree;
}

export function isTextRow(entry: TextRow | TextRows): entry is TextRow {
  return Array.isArray(entry);
}

/** Takes one language out of the rows: 0 is English, 1 Korean. */
export function pickColumn(rows: TextRows, column: 0 | 1): CatalogTree {
  return Object.fromEntries(
    Object.entries(rows).map(([key, entry]) => [key, isTextRow(entry) ? entry[column] : pickColumn(entry, column)]),
  );
}

/** The text behind a dotted key, if the tree holds one of its own there. */
export function findText(tree: CatalogTree, key: string): string | undefined {
  let node: string | CatalogTree | undefined = tree;
  for (const segment of key.split('.')) {
    if (typeof node !== 'object' || !Object.hasOwn(node, segment)) return undefined;
    node = node[segment];
  }
  return typeof node === 'string' ? node : undefined;
}
