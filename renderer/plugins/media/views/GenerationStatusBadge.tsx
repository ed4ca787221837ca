import './media.css';
import { CircleAlert } from 'lucide-react';
import { translateKey } from '../../../text';
import { classNames } from '../../../ui';

interface GenerationStatusBadgeProps {
  status: string;
  /** Of the interface. */
  language: string;
}

/** Stands where a result will be, or would have been. The workspace tells of it aloud, not every card. */
export function GenerationStatusBadge({ status, language }: GenerationStatusBadgeProps) {
  const isUnknown = status === 'result_unconfirmed';
  if (isUnknown || status === 'failed' || status === 'error') {
    return (
      <span className={classNames('quorvel-generation-status', isUnknown ? 'text-warning' : 'text-danger')}>
        <CircleAlert aria-hidden />
        {translateKey(`queueStatus.${isUnknown ? status : 'failed'}`, language)}
      </span>
    );
  }
  return (
    <span className="quorvel-generation-status" data-running>
      <span aria-hidden className="quorvel-turning" />
      {translateKey('media.generating', language)}
    </span>
  );
}
