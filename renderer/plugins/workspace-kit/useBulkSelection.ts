import { useRef, useState } from 'react';

/** How an action on several items has ended; `count` tells with how many. */
export interface BulkNotice {
  kind: 'success' | 'error';
  action: 'download' | 'delete' | 'empty-download' | 'empty-delete' | 'unavailable';
  count: number;
}

interface BulkSelection<Item> {
  /** Another scope begins without a selection, whatever still runs in the earlier one. */
  scope?: string;
  items: readonly Item[];
  getItemId(item: Item): string;
  isItemSelectable?(item: Item): boolean;
  /** False says that not everything was saved. */
  downloadItems(items: Item[]): Promise<boolean>;
  deleteItems?(ids: string[]): Promise<void>;
  notify(notice: BulkNotice): void;
}

interface Selection {
  scope: string;
  isOpen: boolean;
  ids: ReadonlySet<string>;
  /** The action that runs; nothing can be changed meanwhile. */
  operation: symbol | null;
}

const NOTHING: ReadonlySet<string> = new Set();
const freshSelection = (scope: string): Selection => ({ scope, isOpen: false, ids: NOTHING, operation: null });

/** Lets people choose several items of a list and save or delete them together. */
export function useBulkSelection<Item>({
  scope = '',
  items,
  getItemId,
  isItemSelectable = () => true,
  downloadItems,
  deleteItems,
  notify,
}: BulkSelection<Item>) {
  const [selection, setSelection] = useState(() => freshSelection(scope));
  if (selection.scope !== scope) setSelection(freshSelection(scope));
  const latest = useRef(selection);
  latest.current = selection;
  const change = (next: Partial<Selection>) => {
    latest.current = { ...latest.current, ...next };
    setSelection(latest.current);
  };

  const selectable = items.filter(isItemSelectable);
  const selected = selectable.filter((item) => selection.ids.has(getItemId(item)));
  const isPending = selection.operation !== null;

  const run = async (action: 'download' | 'delete', work: () => Promise<boolean>) => {
    if (latest.current.operation) return;
    const count = selected.length;
    if (count === 0) return notify({ kind: 'error', action: `empty-${action}`, count });
    const operation = Symbol(action);
    change({ operation });
    const succeeded = await work().catch(() => false);
    if (latest.current.operation !== operation) return;
    change(succeeded ? { operation: null, isOpen: false, ids: NOTHING } : { operation: null });
    notify({ kind: succeeded ? 'success' : 'error', action, count });
  };

  const unlessPending = (next: () => Partial<Selection>) => () => {
    if (!latest.current.operation) change(next());
  };

  return {
    isOpen: selection.isOpen,
    selectedIds: selection.ids,
    selectedCount: selected.length,
    hasSelection: selected.length > 0,
    isBulkActionPending: isPending,
    isItemSelectable,
    isSelected: (id: string) => selection.ids.has(id),
    toggleOpen: unlessPending(() => ({ isOpen: !latest.current.isOpen, ids: NOTHING })),
    closeManagement: () => change({ isOpen: false, ids: NOTHING }),
    toggleSelection: (id: string) =>
      unlessPending(() => {
        const ids = new Set(latest.current.ids);
        if (!ids.delete(id)) ids.add(id);
        return { ids };
      })(),
    toggleAll: unlessPending(() => ({
      ids: selected.length === selectable.length ? NOTHING : new Set(selectable.map(getItemId)),
    })),
    handleBulkDownload: () => run('download', () => downloadItems(selected)),
    handleBulkDelete: async () => {
      if (!latest.current.operation && selected.length > 0 && !deleteItems) {
        return notify({ kind: 'error', action: 'unavailable', count: 0 });
      }
      await run('delete', async () => {
        await deleteItems?.(selected.map(getItemId));
        return true;
      });
    },
  };
}
