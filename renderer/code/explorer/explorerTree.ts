// The tree of a code folder, as functions that give a new tree and leave the old one as it was.
import { compareText } from '../../text';
import { childPathOf } from '../model/codePaths';
import type { ExplorerNode } from '../model/explorerNode';

export function findExplorerNode(tree: ExplorerNode, id: string): ExplorerNode | null {
  if (tree.id === id) return tree;
  for (const child of tree.children ?? []) {
    const found = findExplorerNode(child, id);
    if (found) return found;
  }
  return null;
}

/** The folder that holds the entry; null for the root and for what isn't in the tree. */
export function findExplorerParent(tree: ExplorerNode, id: string): ExplorerNode | null {
  for (const child of tree.children ?? []) {
    if (child.id === id) return tree;
    const parent = findExplorerParent(child, id);
    if (parent) return parent;
  }
  return null;
}

/** Changes one node. Whatever doesn't lead to it stays the same object. */
function withChangedNode(node: ExplorerNode, id: string, change: (node: ExplorerNode) => ExplorerNode): ExplorerNode {
  if (node.id === id) return change(node);
  const { children } = node;
  if (!children) return node;
  let changed = false;
  const next = children.map((child) => {
    const after = withChangedNode(child, id, change);
    changed ||= after !== child;
    return after;
  });
  return changed ? { ...node, children: next } : node;
}

/** Falls back to the root when the folder is gone. */
export function insertExplorerChild(tree: ExplorerNode, folderId: string, child: ExplorerNode): ExplorerNode {
  const folder = findExplorerNode(tree, folderId);
  const target = folder?.kind === 'folder' ? folder.id : tree.id;
  return withChangedNode(tree, target, (node) => ({ ...node, children: [...(node.children ?? []), child] }));
}

/** The root itself stays. */
export function removeExplorerNode(tree: ExplorerNode, id: string): ExplorerNode {
  const { children } = tree;
  if (!children) return tree;
  const kept = children.flatMap((child) => (child.id === id ? [] : [removeExplorerNode(child, id)]));
  const unchanged = kept.length === children.length && kept.every((child, index) => child === children[index]);
  return unchanged ? tree : { ...tree, children: kept };
}

export const replaceExplorerNode = (tree: ExplorerNode, node: ExplorerNode): ExplorerNode =>
  withChangedNode(tree, node.id, () => node);

export function setExplorerFileContent(tree: ExplorerNode, id: string, content: string): ExplorerNode {
  return withChangedNode(tree, id, (node) => (node.kind === 'file' ? { ...node, content } : node));
}

/** Parents before their children. */
export function explorerSubtreeIds(node: ExplorerNode): string[] {
  return [node.id, ...(node.children ?? []).flatMap(explorerSubtreeIds)];
}

/** The same entry at another path, with everything below it. */
export function rebaseExplorerNode(node: ExplorerNode, id: string, name = node.name): ExplorerNode {
  const children = node.children?.map((child) => rebaseExplorerNode(child, childPathOf(id, child.name)));
  return { ...node, id, name, ...(children && { children }) };
}

/** Folders first, then by name. */
export function sortExplorerNodes(nodes: readonly ExplorerNode[]): ExplorerNode[] {
  return [...nodes].sort((a, b) => (a.kind === b.kind ? compareText(a.name, b.name) : a.kind === 'folder' ? -1 : 1));
}

/** The entries that a drag carries; none when the drag comes from elsewhere. */
export function parseTreeDragIds(payload: string): string[] {
  try {
    const ids: unknown = JSON.parse(payload);
    return Array.isArray(ids) && ids.every((id) => typeof id === 'string') ? ids : [];
  } catch {
    return [];
  }
}

/** The chosen nodes that lie in no other chosen one, in the order of the tree; never the root. */
export function topmostNodes(tree: ExplorerNode, ids: ReadonlySet<string>): ExplorerNode[] {
  return (tree.children ?? []).flatMap((child) => (ids.has(child.id) ? [child] : topmostNodes(child, ids)));
}

/** Gives the nodes that have to move, or fails when one of them can't. */
export function validateExplorerMove(
  tree: ExplorerNode,
  ids: readonly string[],
  destinationId: string,
): ExplorerNode[] {
  const destination = findExplorerNode(tree, destinationId);
  if (destination?.kind !== 'folder') throw new Error('Destination folder was not found.');
  const alreadyThere = new Set((destination.children ?? []).map(({ id }) => id));
  const moving = topmostNodes(tree, new Set(ids)).filter(({ id }) => !alreadyThere.has(id));
  if (moving.some((node) => findExplorerNode(node, destinationId))) {
    throw new Error('A folder cannot be moved into itself or a child folder.');
  }
  const taken = new Set((destination.children ?? []).map(({ name }) => name.toLowerCase()));
  for (const { name } of moving) {
    if (taken.has(name.toLowerCase())) throw new Error(`Destination already contains ${name}.`);
    taken.add(name.toLowerCase());
  }
  return moving;
}
