// Which rows of the explorer are open, selected and focused, and how clicks and keys change that.
import { type RefObject, useLayoutEffect, useMemo, useRef, useState } from 'react';
import type { ExplorerNode } from '../model/explorerNode';
import { ROW_HEIGHT } from './ExplorerTreeRows';
import { isOpenFolder, rowRange, visibleRows } from './explorerRows';
import { explorerSubtreeIds, findExplorerNode, sortExplorerNodes } from './explorerTree';

interface Modifiers {
  shiftKey: boolean;
  ctrlKey: boolean;
  metaKey: boolean;
}

const NONE: ReadonlySet<string> = new Set();

function bringIntoView(area: HTMLElement, index: number): void {
  if (index < 0) return;
  const top = index * ROW_HEIGHT;
  if (top < area.scrollTop) area.scrollTop = top;
  else if (top + ROW_HEIGHT > area.scrollTop + area.clientHeight) {
    area.scrollTop = top + ROW_HEIGHT - area.clientHeight;
  }
}

const without = (ids: ReadonlySet<string>, gone: Iterable<string>): ReadonlySet<string> => {
  const kept = new Set(ids);
  for (const id of gone) kept.delete(id);
  return kept;
};

export function useExplorerSelection(
  root: ExplorerNode,
  scroller: RefObject<HTMLElement | null>,
  /** Called when people open a folder that wasn't read whole. */
  onOpenPartial: (folder: ExplorerNode) => void,
) {
  /** The folders that people have closed. */
  const [collapsed, setCollapsed] = useState(NONE);
  const [selection, setSelection] = useState(NONE);
  const [anchor, setAnchor] = useState<string | null>(null);
  const [focusedId, setFocusedId] = useState(root.id);
  /** The row that is to have the focus, and where it was: another may have taken its place by then. */
  const [wanted, setWanted] = useState<{ id: string; index: number } | null>(null);

  const [knownRoot, setKnownRoot] = useState(root);
  if (root !== knownRoot) {
    setKnownRoot(root);
    const there = new Set(explorerSubtreeIds(root));
    if ([...selection].some((id) => !there.has(id))) {
      setSelection(new Set([...selection].filter((id) => there.has(id))));
    }
    if (!there.has(focusedId)) setFocusedId(root.id);
  }

  const rows = useMemo(() => visibleRows(root, collapsed), [root, collapsed]);
  const indexOf = (id: string) => rows.findIndex(({ node }) => node.id === id);
  const latest = useRef({ rows, root });
  latest.current = { rows, root };

  useLayoutEffect(() => {
    if (!wanted) return;
    // Closing menus and dialogs restore the focus: this has to come after them.
    const frame = requestAnimationFrame(() => {
      const area = scroller.current;
      // Whoever has gone on to another panel or menu meanwhile stays there.
      const holder = document.activeElement;
      const isElsewhere = holder?.closest('[role="menu"]') || !area?.parentElement?.contains(holder);
      if (!area || (holder && holder !== document.body && isElsewhere)) return;
      const { rows, root } = latest.current;
      const index = rows.findIndex(({ node }) => node.id === wanted.id);
      const neighbour = rows[Math.min(Math.max(wanted.index, 0), rows.length - 1)];
      if (index < 0 && wanted.id !== root.id && neighbour) {
        setFocusedId(neighbour.node.id);
        setWanted({ id: neighbour.node.id, index: 0 });
        return;
      }
      const element = [...area.querySelectorAll<HTMLElement>('[data-node-id]')].find(
        ({ dataset }) => dataset.nodeId === wanted.id,
      );
      (element ?? area).focus({ preventScroll: true });
      bringIntoView(area, index);
    });
    return () => cancelAnimationFrame(frame);
  }, [wanted, scroller]);

  const focusRow = (id: string, index = indexOf(id)) => {
    setFocusedId(id);
    setWanted({ id, index });
  };
  const selectOnly = (id: string) => {
    setSelection(new Set([id]));
    setAnchor(id);
  };
  const clear = () => {
    setSelection(NONE);
    setAnchor(null);
  };
  const setExpanded = (id: string, expanded: boolean) => {
    setCollapsed((ids) => (expanded ? without(ids, [id]) : new Set(ids).add(id)));
    const folder = expanded ? findExplorerNode(root, id) : null;
    if (folder?.isPartial) onOpenPartial(folder);
  };
  const isOpen = (node: ExplorerNode) => isOpenFolder(node, collapsed);

  return {
    rows,
    isOpen,
    selection,
    focusedId,
    focusRow,
    selectOnly,
    clear,
    setExpanded,
    setFocusedId,
    indexOf,

    toggle: (folder: ExplorerNode) => setExpanded(folder.id, !isOpen(folder)),
    collapseAll: () => setCollapsed(new Set(explorerFolders(root).flatMap(({ id }) => (id === root.id ? [] : [id])))),
    selectAll: () => setSelection(new Set(rows.map(({ node }) => node.id))),

    /** Tells whether it was a plain click, which opens things. */
    click(id: string, { shiftKey, ctrlKey, metaKey }: Modifiers): boolean {
      setFocusedId(id);
      const adds = ctrlKey || metaKey;
      const range = shiftKey && anchor !== null ? rowRange(rows, anchor, id) : null;
      if (range) {
        setSelection(new Set(adds ? [...selection, ...range] : range));
        return false;
      }
      if (adds) setSelection(selection.has(id) ? without(selection, [id]) : new Set(selection).add(id));
      else setSelection(new Set([id]));
      setAnchor(id);
      return !adds && !shiftKey;
    },

    /** Where an arrow key leads from a row, or null for other keys. Left and right open and close folders on the way. */
    step(from: string, key: string): string | null {
      const index = indexOf(from);
      const row = rows[index];
      const wasOpen = row !== undefined && isOpen(row.node);
      switch (key) {
        case 'ArrowDown':
          return (rows[index + 1] ?? row)?.node.id ?? root.id;
        case 'ArrowUp':
          return rows[Math.max(index - 1, 0)]?.node.id ?? root.id;
        case 'ArrowRight':
          if (row?.node.kind === 'folder' && !wasOpen) setExpanded(from, true);
          return (wasOpen && sortExplorerNodes(row.node.children ?? [])[0]?.id) || from;
        case 'ArrowLeft':
          if (wasOpen) setExpanded(from, false);
          return wasOpen ? from : (row?.parent.id ?? root.id);
        default:
          return null;
      }
    },

    /** Selects a row that a key led to; with Shift, everything on the way from where the selection began. */
    selectStep(from: string, to: string, extend: boolean) {
      if (extend) {
        const start = anchor ?? from;
        setAnchor(start);
        setSelection(new Set(rowRange(rows, start, to) ?? (to === root.id ? [] : [to])));
      } else {
        setSelection(new Set(to === root.id ? [] : [to]));
        setAnchor(to);
      }
      focusRow(to);
    },

    /** Moved and renamed entries stay selected. */
    replaceIds(pairs: ReadonlyMap<string, string>) {
      setSelection((ids) => new Set([...ids].map((id) => pairs.get(id) ?? id)));
    },

    forget(node: ExplorerNode) {
      const gone = explorerSubtreeIds(node);
      setSelection((ids) => without(ids, gone));
      setAnchor((id) => (id !== null && gone.includes(id) ? null : id));
    },
  };
}

const explorerFolders = (node: ExplorerNode): ExplorerNode[] =>
  node.kind === 'folder' ? [node, ...(node.children ?? []).flatMap(explorerFolders)] : [];

export type ExplorerSelection = ReturnType<typeof useExplorerSelection>;
