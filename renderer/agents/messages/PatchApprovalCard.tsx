import { ChevronDown, ChevronUp } from 'lucide-react';
import { useState } from 'react';
import { UiText } from '../../text';
import { BaseButton, Button } from '../../ui';
import type { PatchApprovalMessage } from '../sessions/chatMessage';
import { DiffText, diffLineKind } from './DiffText';
import { PatchDecisionBadge, PatchedPath } from './messageBadges';

interface PatchApprovalCardProps {
  message: PatchApprovalMessage;
  /** Decides on the whole patch. */
  onDecide?: (messageId: string, approved: boolean) => void;
  onChangeDecide?: (messageId: string, changeIndex: number, approved: boolean) => void;
  onReviewPatch?: (messageId: string, changeIndex: number) => void;
}

function countLines(diff: string): { added: number; removed: number } {
  const kinds = diff.split('\n').map(diffLineKind);
  const count = (wanted: string) => kinds.filter((kind) => kind === wanted).length;
  return { added: count('added'), removed: count('removed') };
}

/** Files that the agent wants to change. People decide on each of them, on older patches on all at once. */
export function PatchApprovalCard({ message, onDecide, onChangeDecide, onReviewPatch }: PatchApprovalCardProps) {
  const { id, changes, patch, decision } = message;
  const [expanded, setExpanded] = useState<ReadonlySet<number>>(new Set());
  const toggle = (index: number) =>
    setExpanded((rows) =>
      rows.has(index) ? new Set([...rows].filter((row) => row !== index)) : new Set(rows).add(index),
    );

  return (
    <div className="flex w-full flex-col gap-2">
      <ul className="quorvel-patch">
        {changes.map(({ path, operation, reason, decision: changeDecision }, index) => {
          const diff = patch?.changes[index]?.unifiedDiff;
          const counts = diff && countLines(diff);
          const isExpanded = expanded.has(index);
          const Chevron = isExpanded ? ChevronUp : ChevronDown;
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: changes keep their places, and two can have one path.
            <li key={index}>
              <PatchedPath operation={operation} path={path} />
              {counts && (
                <span className="quorvel-patch__changes">
                  <span className="quorvel-patch__counts">
                    <span className="text-success">+{counts.added}</span>{' '}
                    <span className="text-danger">-{counts.removed}</span>
                  </span>
                  <button
                    type="button"
                    aria-label={`${isExpanded ? 'Hide' : 'Show'} changes for ${path}`}
                    aria-expanded={isExpanded}
                    onClick={() => toggle(index)}
                    className="quorvel-patch__link"
                  >
                    {isExpanded ? 'Hide' : 'Changes'}
                    <Chevron aria-hidden />
                  </button>
                </span>
              )}
              {reason && <p className="quorvel-patch__wide text-label text-muted">{reason}</p>}
              {diff && isExpanded && (
                <div className="quorvel-patch__wide">
                  <DiffText diff={diff} />
                </div>
              )}
              {patch && (
                <div className="quorvel-patch__wide quorvel-patch__actions">
                  {diff && onReviewPatch && (
                    <button type="button" onClick={() => onReviewPatch(id, index)} className="quorvel-patch__link">
                      <UiText source="Compare changes" />
                    </button>
                  )}
                  {changeDecision ? (
                    <PatchDecisionBadge decision={changeDecision} />
                  ) : (
                    <Decision subject={path} onDecide={(approved) => onChangeDecide?.(id, index, approved)} />
                  )}
                </div>
              )}
            </li>
          );
        })}
      </ul>
      {!patch && (
        <div className="quorvel-patch__actions">
          {decision ? (
            <PatchDecisionBadge decision={decision} />
          ) : (
            <Decision onDecide={(approved) => onDecide?.(id, approved)} />
          )}
        </div>
      )}
    </div>
  );
}

interface DecisionProps {
  /** The path that it is about; not named where it is about everything. */
  subject?: string;
  onDecide(approved: boolean): void;
}

function Decision({ subject, onDecide }: DecisionProps) {
  const small = 'h-7 rounded-md px-2.5 text-caption';
  return (
    // Side by side, also where only one of them would fit beside the link.
    <div className="flex flex-none gap-1.5">
      <Button size="sm" className={small} aria-label={subject && `Approve ${subject}`} onClick={() => onDecide(true)}>
        <UiText source="Approve" />
      </Button>
      <BaseButton
        size="sm"
        className={small}
        aria-label={subject && `Reject ${subject}`}
        onClick={() => onDecide(false)}
      >
        <UiText source="Reject" />
      </BaseButton>
    </div>
  );
}
