/*
 * Renders one small pill with an icon, a shortened label and, on request, a button that removes
 * it. What removal means is left to the caller.
 */
import { FileText, Image, X } from 'lucide-react';
import { classNames } from '../../ui';

interface ContextChipProps {
  /** `code` is a part of the project, the others were brought along. */
  kind: 'code' | 'file' | 'image';
  label: string;
  /**
   * The label is cut off at 280px, so the title is where a long path or address can be read in
   * full.
   */
  title?: string;
  /**
   * Without it the chip has no button and can only be looked at.
   */
  onRemove?: () => void;
}

/** One thing that goes or went with a message. */
export function ContextChip({ kind, label, title, onRemove }: ContextChipProps) {
  const Icon = kind === 'image' ? Image : FileText;
  return (
    <span
      title={title}
      className={classNames(
        'inline-flex h-6 max-w-full items-center gap-1.5 rounded-md px-2 text-caption font-semibold',
        kind === 'code' ? 'bg-accent-soft text-accent-strong' : 'bg-surface-muted text-muted',
      )}
    >
      <Icon aria-hidden size={14} className="flex-none" />
      <span className="max-w-[280px] truncate">{label}</span>
      {onRemove && (
        <button
          type="button"
          aria-label={`Remove ${label}`}
          onClick={onRemove}
          className="-mr-1 grid size-5 flex-none place-items-center rounded-sm transition-colors hover:bg-ink/10 hover:text-ink"
        >
          <X aria-hidden size={14} />
        </button>
      )}
    </span>
  );
}
