import { ArrowDownWideNarrow, ArrowUpNarrowWide, ListChecks, RefreshCw } from 'lucide-react';
import { translateKey } from '../../../text';
import { classNames, IconButton } from '../../../ui';

interface HistoryToolbarProps {
  /** Of the interface. */
  language: string;
  sortOrder: 'desc' | 'asc';
  onSort(): void;
  isManagementOpen: boolean;
  onToggleManagement(): void;
  onRefresh?(): void;
  refreshing?: boolean;
}

export function HistoryToolbar({
  language,
  sortOrder,
  onSort,
  isManagementOpen,
  onToggleManagement,
  onRefresh,
  refreshing = false,
}: HistoryToolbarProps) {
  const text = (name: string) => translateKey(`media.${name}`, language);
  const SortIcon = sortOrder === 'desc' ? ArrowDownWideNarrow : ArrowUpNarrowWide;
  return (
    <div className="flex flex-wrap justify-end gap-1">
      {onRefresh && (
        <IconButton
          label={text('refreshAria')}
          icon={<RefreshCw aria-hidden className={classNames(refreshing && 'motion-safe:animate-spin')} />}
          disabled={refreshing}
          onClick={onRefresh}
        />
      )}
      <IconButton label={text('sortAria')} icon={<SortIcon aria-hidden />} onClick={onSort} />
      <IconButton
        label={text('manageHistory')}
        icon={<ListChecks aria-hidden />}
        pressed={isManagementOpen}
        onClick={onToggleManagement}
      />
    </div>
  );
}
