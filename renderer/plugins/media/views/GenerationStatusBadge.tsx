import { CircleAlert } from 'lucide-react';
import { translateKey } from '../../../text';

interface GenerationStatusBadgeProps {
  status: string;
  /** Of the interface. */
  language: string;
}

/** Stands where a result will be, or would have been. */
export function GenerationStatusBadge({ status, language }: GenerationStatusBadgeProps) {
  if (status === 'failed' || status === 'error') {
    return (
      <span role="alert" className="quorvel-generation-status text-danger">
        <CircleAlert aria-hidden />
        {translateKey('queueStatus.failed', language)}
      </span>
    );
  }
  return (
    <span role="status" className="quorvel-generation-status" data-running>
      <span aria-hidden className="quorvel-turning" />
      {translateKey('media.generating', language)}
    </span>
  );
}
