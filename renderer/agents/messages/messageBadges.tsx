// The short marks of files and changes in a conversation. They are codes, the same in every language.
import { Badge, type BadgeProps, classNames } from '../../ui';

interface Mark {
  text: string;
  tone: BadgeProps['tone'];
}

const FILE_KIND_BADGES = {
  document: { text: 'DOC', tone: 'accent' },
  image: { text: 'IMG', tone: 'success' },
  data: { text: 'DAT', tone: 'neutral' },
} as const satisfies Record<string, Mark>;

export function FileKindBadge({ kind }: { kind: keyof typeof FILE_KIND_BADGES }) {
  const { text, tone } = FILE_KIND_BADGES[kind];
  return <Badge tone={tone}>{text}</Badge>;
}

const PATCH_DECISION_LABELS = {
  approved: { text: 'Approved', tone: 'success' },
  rejected: { text: 'Rejected', tone: 'danger' },
  expired: { text: 'Expired', tone: 'neutral' },
  conflict: { text: 'Conflict', tone: 'neutral' },
} as const satisfies Record<string, Mark>;

export function PatchDecisionBadge({ decision }: { decision: keyof typeof PATCH_DECISION_LABELS }) {
  const { text, tone } = PATCH_DECISION_LABELS[decision];
  return <Badge tone={tone}>{text}</Badge>;
}

const PATCH_OPERATION_LETTERS = new Map([
  ['create', 'A'],
  ['update', 'M'],
  ['modify', 'M'],
  ['delete', 'D'],
]);

/** A file that the agent wants to change. */
export function PatchedPath({ operation, path }: { operation: string; path: string }) {
  const letter = PATCH_OPERATION_LETTERS.get(operation) ?? operation;
  return <MarkedPath mark={letter} isRemoval={operation === 'delete'} path={path} />;
}

/** A file that the agent has changed. */
export function EditedPath({ action, path }: { action: 'created' | 'edited' | 'deleted'; path: string }) {
  const sign = { created: '+', edited: '~', deleted: '-' }[action];
  return <MarkedPath mark={`${sign} ${action}`} isRemoval={action === 'deleted'} path={path} />;
}

function MarkedPath({ mark, isRemoval, path }: { mark: string; isRemoval: boolean; path: string }) {
  return (
    <span title={path} className="flex min-w-0 items-baseline gap-2 font-mono text-label">
      <b className={classNames('flex-none', isRemoval ? 'text-danger' : 'text-success')}>{mark}</b>
      {/* The ellipsis stands at the beginning: files of one folder differ at the end. */}
      <span dir="rtl" className="truncate">
        <bdi dir="ltr">{path}</bdi>
      </span>
    </span>
  );
}
