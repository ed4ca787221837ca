import { Check, Clock, FolderKanban, LoaderCircle, type LucideIcon, X } from 'lucide-react';
import { useState } from 'react';
import { BADGE_TONE_CLASSES, Badge, type BadgeTone, classNames } from '../../ui';
import type { QueueJobStatus } from '../model/queueJob';

export interface QueueItemRecord {
  title: string;
  plugin: string;
  project: string;
  status: QueueJobStatus;
  statusLabel: string;
  /** An ISO text, and how it is shown. */
  changedAt: string;
  date: string;
}

interface QueueItemProps {
  item: QueueItemRecord;
  /** Absent for a job whose plugin nobody knows. */
  onOpen?: () => void;
}

const LOOKS: Record<QueueJobStatus, { tone: BadgeTone; icon: LucideIcon }> = {
  running: { tone: 'accent', icon: LoaderCircle },
  queued: { tone: 'accent', icon: Clock },
  succeeded: { tone: 'success', icon: Check },
  failed: { tone: 'danger', icon: X },
  result_unconfirmed: { tone: 'neutral', icon: Clock },
  canceled: { tone: 'neutral', icon: X },
};

/** One job on the activity screen. */
export function QueueItem({ item, onOpen }: QueueItemProps) {
  const { title, plugin, project, status, statusLabel, changedAt, date } = item;
  const { tone, icon: Icon } = LOOKS[status];
  return (
    // Rows out of sight are neither laid out nor drawn: there can be hundreds.
    <li className="flex flex-none gap-3 rounded-xl border border-line-soft bg-surface px-3.5 py-3 [contain-intrinsic-height:auto_5.5rem] [content-visibility:auto]">
      <span
        aria-hidden
        className={classNames('grid size-9 flex-none place-items-center rounded-lg', BADGE_TONE_CLASSES[tone])}
      >
        <Icon className={classNames('size-4.5', status === 'running' && 'motion-safe:animate-spin')} />
      </span>
      <div className="flex min-w-0 flex-1 flex-col gap-1">
        <div className="flex items-start gap-3">
          <ExpandableName
            name={plugin}
            className="rounded-md bg-surface-muted px-2 text-caption leading-5 font-semibold text-muted"
          />
          <span className="flex-1" />
          <time dateTime={changedAt} className="flex-none text-caption leading-5 text-subtle tabular-nums">
            {date}
          </time>
          <Badge tone={tone}>{statusLabel}</Badge>
        </div>
        <div className="flex min-w-0 items-start gap-2">
          <FolderKanban aria-hidden className="mt-0.5 size-4 flex-none text-subtle" />
          <div className="flex min-w-0 flex-1 flex-col items-start">
            {onOpen ? (
              <button
                type="button"
                title={title}
                onClick={onOpen}
                className="max-w-full truncate rounded-sm font-semibold hover:text-accent-strong"
              >
                {title}
              </button>
            ) : (
              <ExpandableName name={title} className="font-semibold" />
            )}
            <ExpandableName name={project} className="text-caption text-subtle" />
          </div>
        </div>
      </div>
    </li>
  );
}

interface ExpandableNameProps {
  name: string;
  className?: string;
}

/** A name on one line, which shows all of itself after a click. */
function ExpandableName({ name, className }: ExpandableNameProps) {
  const [expanded, setExpanded] = useState(false);
  return (
    <button
      type="button"
      title={name}
      aria-expanded={expanded}
      onClick={() => setExpanded(!expanded)}
      className={classNames(
        'quorvel-hover-surface min-w-0 max-w-full rounded-sm text-left hover:text-ink',
        expanded ? 'break-words whitespace-normal' : 'truncate',
        className,
      )}
    >
      {name}
    </button>
  );
}
