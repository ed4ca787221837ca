import './workspaceKit.css';
import { Download, Trash2, X } from 'lucide-react';
import { BaseButton, IconButton } from '../../ui';

interface BulkActionBarProps {
  isOpen: boolean;
  selectedCount: number;
  isPending?: boolean;
  onDownload(): void;
  onDelete(): void;
  onClose(): void;
  onToggleAll?(): void;
  labels: Record<'selected' | 'download' | 'delete' | 'close' | 'toggleAll', string>;
  /** One line of icons inside a panel, or a bar that floats at the bottom of the list. */
  position?: 'inline' | 'container';
}

/** What can be done with the chosen items of a list. */
export function BulkActionBar({
  isOpen,
  selectedCount,
  isPending = false,
  onDownload,
  onDelete,
  onClose,
  onToggleAll,
  labels,
  position = 'container',
}: BulkActionBarProps) {
  if (!isOpen) return null;
  const isOff = selectedCount === 0 || isPending;
  if (position === 'inline') {
    return (
      <div className="quorvel-bulk-bar" data-position={position}>
        <span role="status" className="flex-1 text-caption text-muted">
          {labels.selected}
        </span>
        <IconButton label={labels.download} icon={<Download aria-hidden />} disabled={isOff} onClick={onDownload} />
        <IconButton
          label={labels.delete}
          icon={<Trash2 aria-hidden />}
          className="text-danger hover:text-danger"
          disabled={isOff}
          onClick={onDelete}
        />
        <IconButton label={labels.close} icon={<X aria-hidden />} disabled={isPending} onClick={onClose} />
      </div>
    );
  }
  return (
    <div className="quorvel-bulk-bar" data-position={position}>
      <IconButton label={labels.close} icon={<X aria-hidden />} disabled={isPending} onClick={onClose} />
      {onToggleAll && (
        <BaseButton size="sm" disabled={isPending} onClick={onToggleAll}>
          {labels.toggleAll}
        </BaseButton>
      )}
      <span
        role="status"
        data-any={selectedCount > 0 || undefined}
        className="px-2 text-label font-semibold text-muted tabular-nums data-any:text-accent-strong"
      >
        {labels.selected}
      </span>
      <BaseButton size="sm" disabled={isOff} busy={isPending && selectedCount > 0} onClick={onDownload}>
        <Download aria-hidden />
        {labels.download}
      </BaseButton>
      <BaseButton size="sm" variant="danger" disabled={isOff} onClick={onDelete}>
        <Trash2 aria-hidden />
        {labels.delete}
      </BaseButton>
    </div>
  );
}
