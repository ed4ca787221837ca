import './media.css';
import { CircleAlert } from 'lucide-react';
import { translateKey } from '../../../text';

interface GenerationStatusBadgeProps {
  status: string;
  /** Of the interface. */
  language: string;
}

/** Stands where a result will be, or would have been. The workspace says it aloud, so the cards don't. */
export function GenerationStatusBadge({ status, language }: GenerationStatusBadgeProps) {
  if (status === 'failed' || status === 'error') {
    return (
      <span role="alert" aria-live="off" className="quorvel-generation-status text-danger">
        <CircleAlert aria-hidden />
        {translateKey('queueStatus.failed', language)}
      </span>
    );
  }
  return (
    <span role="status" aria-live="off" className="quorvel-generation-status" data-running>
      <span aria-hidden className="quorvel-turning" />
      {translateKey(status === 'asking' ? 'media.waitingForAnswer' : 'media.generating', language)}
    </span>
  );
}
