import { CircleAlert } from 'lucide-react';
import { translateKey } from '../../../text';

interface GenerationStatusBadgeProps {
  status: string;
  /** Of the interface. */
  language: string;
}

/** Stands where a result will be, or would have been. The workspace tells of it aloud, not every card. */
export function GenerationStatusBadge({ status, language }: GenerationStatusBadgeProps) {
  if (status === 'failed' || status === 'error') {
    return (
      <span className="quorvel-generation-status text-danger">
        <CircleAlert aria-hidden />
        {translateKey('queueStatus.failed', language)}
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
