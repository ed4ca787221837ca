import type { DragEvent, KeyboardEvent, MouseEvent } from 'react';
import { isTextField, matchesShortcut } from '../../ui';
import { codeShortcuts } from '../model/codeShortcuts';
import { TREE_NODES_DRAG } from '../model/dragTypes';
import type { ExplorerNode } from '../model/explorerNode';
import type { OpenMenu } from './ExplorerContextMenu';
import { findExplorerNode, findExplorerParent } from './explorerTree';
import type { ExplorerSelection } from './useExplorerSelection';

interface InputTargets {
  busy: boolean;
  onOpenFile(file: ExplorerNode): void;
  onSelectFolder(folder: ExplorerNode): void;
  onRename(node: ExplorerNode): void;
  onDelete(): void;
  onSaveActive(): void;
  onMenu(menu: OpenMenu): void;
}

/** What the mouse and the keys do in the explorer's tree. The part without rows stands for the code folder. */
export function useExplorerInput(root: ExplorerNode, tree: ExplorerSelection, targets: InputTargets) {
  const { rows, selection } = tree;
  const { busy, onSelectFolder } = targets;

  const nodeAt = (target: EventTarget): ExplorerNode | null => {
    const id = target instanceof Element && target.closest<HTMLElement>('[data-node-id]')?.dataset.nodeId;
    return id ? (rows.find(({ node }) => node.id === id)?.node ?? null) : null;
  };
  const folderOf = (node: ExplorerNode): ExplorerNode =>
    node.kind === 'folder' ? node : (findExplorerParent(root, node.id) ?? root);
  const openNode = (node: ExplorerNode) => {
    if (node.kind === 'folder') tree.toggle(node);
    else targets.onOpenFile(node);
  };

  return {
    folderAt: (target: EventTarget) => folderOf(nodeAt(target) ?? root),
    handlers: {
      onClick: (event: MouseEvent) => {
        const node = nodeAt(event.target);
        if (node) {
          onSelectFolder(folderOf(node));
          // The second click of a double click would close the folder again.
          if (tree.click(node.id, event) && event.detail !== 2) openNode(node);
        } else if (!busy && !isTextField(event.target as Element)) {
          tree.clear();
          onSelectFolder(root);
          tree.focusRow(root.id);
        }
      },
      onKeyDown: (event: KeyboardEvent) => {
        if (busy || isTextField(event.target as Element)) return;
        const withMod = event.ctrlKey || event.metaKey;
        const current = nodeAt(event.target)?.id ?? tree.focusedId;
        const chosen = selection.size === 1 ? findExplorerNode(root, [...selection][0] ?? '') : null;
        const next = withMod || event.altKey ? null : tree.step(current, event.key);
        if (next !== null) {
          tree.selectStep(current, next, event.shiftKey && /Up|Down/.test(event.key));
          onSelectFolder(folderOf(findExplorerNode(root, next) ?? root));
        } else if (matchesShortcut(event, codeShortcuts.selectAll)) tree.selectAll();
        else if (matchesShortcut(event, codeShortcuts.save)) targets.onSaveActive();
        else if (matchesShortcut(event, codeShortcuts.delete)) targets.onDelete();
        else if (withMod || event.altKey) return;
        else if (matchesShortcut(event, codeShortcuts.rename) && chosen) targets.onRename(chosen);
        else if (event.key === 'Escape') tree.clear();
        else if (event.key === 'Enter') {
          // After Tab nothing is selected yet: the focused row counts.
          const node = selection.size === 0 ? nodeAt(event.target) : chosen;
          if (node && selection.size === 0) tree.selectOnly(node.id);
          if (node) openNode(node);
        } else return;
        event.preventDefault();
        event.stopPropagation();
      },
      onContextMenu: (event: MouseEvent) => {
        if (isTextField(event.target as Element)) return;
        event.preventDefault();
        if (busy) return;
        const node = nodeAt(event.target) ?? root;
        if (!selection.has(node.id)) tree.selectOnly(node.id);
        tree.setFocusedId(node.id);
        targets.onMenu({ x: event.clientX, y: event.clientY, node });
      },
      onDragStart: (event: DragEvent) => {
        const node = nodeAt(event.target);
        if (!node || busy) {
          event.preventDefault();
          return;
        }
        if (!selection.has(node.id)) tree.selectOnly(node.id);
        const ids = selection.has(node.id) ? [...selection] : [node.id];
        event.dataTransfer.setData(TREE_NODES_DRAG, JSON.stringify(ids));
        event.dataTransfer.effectAllowed = 'move';
      },
    },
  };
}
