import type { ExplorerNode } from '../model/explorerNode';
import { sortExplorerNodes } from './explorerTree';

export interface ExplorerRow {
  node: ExplorerNode;
  parent: ExplorerNode;
  /** 0 at the top level. */
  depth: number;
}

/** A folder that wasn't read whole stays closed until somebody looks into it. */
export const isOpenFolder = ({ id, kind, isPartial }: ExplorerNode, collapsed: ReadonlySet<string>): boolean =>
  kind === 'folder' && !isPartial && !collapsed.has(id);

/** What the open folders show, from top to bottom; the root itself isn't shown. */
export function visibleRows(root: ExplorerNode, collapsed: ReadonlySet<string>): ExplorerRow[] {
  const rows: ExplorerRow[] = [];
  const addBelow = (parent: ExplorerNode, depth: number) => {
    for (const node of sortExplorerNodes(parent.children ?? [])) {
      rows.push({ node, parent, depth });
      if (isOpenFolder(node, collapsed)) addBelow(node, depth + 1);
    }
  };
  addBelow(root, 0);
  return rows;
}

/** The row after everything that a folder shows: a new entry is named there. */
export function endOfFolder(rows: readonly ExplorerRow[], folderId: string): { index: number; depth: number } {
  const at = rows.findIndex(({ node }) => node.id === folderId);
  const folder = rows[at];
  if (!folder) return { index: rows.length, depth: 0 };
  const after = rows.findIndex(({ depth }, index) => index > at && depth <= folder.depth);
  return { index: after < 0 ? rows.length : after, depth: folder.depth + 1 };
}

/** The ids from one row to another, whichever comes first; null when one of them isn't shown. */
export function rowRange(rows: readonly ExplorerRow[], from: string, to: string): string[] | null {
  const places = [from, to].map((id) => rows.findIndex(({ node }) => node.id === id));
  const [first, last] = [Math.min(...places), Math.max(...places)];
  return first < 0 ? null : rows.slice(first, last + 1).map(({ node }) => node.id);
}

/** The paths from the root of the chosen rows; "." for the root when none of them is shown. */
export function selectedPaths(rows: readonly ExplorerRow[], selection: ReadonlySet<string>): string[] {
  const pathOf = new Map<string, string>();
  const paths = rows.flatMap(({ node, parent }) => {
    const above = pathOf.get(parent.id);
    const path = above === undefined ? node.name : `${above}/${node.name}`;
    pathOf.set(node.id, path);
    return selection.has(node.id) ? path : [];
  });
  return paths.length > 0 ? paths : ['.'];
}

/** The same on the disk, in the way in which the root is written. */
export function absolutePath(rootPath: string, path: string): string {
  if (path === '.') return rootPath;
  const root = rootPath.replace(/[\\/]+$/, '');
  return rootPath.includes('\\') ? `${root}\\${path.replaceAll('/', '\\')}` : `${root}/${path}`;
}
