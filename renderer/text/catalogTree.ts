/** The texts of one language, in groups: a text's key is the way to it. */
export interface CatalogTree {
  [key: string]: string | CatalogTree;
}

/** What one language needs of one room. */
export interface RoomTexts {
  keyed: CatalogTree;
  /** The texts that screens write in place, mostly in English, and how this language shows them. */
  ui: Readonly<Record<string, string>>;
  /** The same for texts that screens write in Korean. */
  source: Readonly<Record<string, string>>;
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

/** Adds the second tree's texts to the first. Both may hold a part of the same group. */
export function mergeTexts(tree: CatalogTree, more: CatalogTree): void {
  for (const [key, value] of Object.entries(more)) {
    const known = tree[key];
    if (typeof known === 'object' && typeof value === 'object') mergeTexts(known, value);
    else tree[key] = value;
  }
}
