import type { ReactNode } from 'react';
import { Button } from './Button';
import { ContentState } from './ContentState';

interface FailureStateProps {
  message: ReactNode;
  retryLabel: string;
  /** Without it there is nothing to try again. */
  onRetry?: () => void;
  /** A retry is running. */
  busy?: boolean;
  layout?: 'block' | 'inline';
}

/** Says what failed, and offers to try again. */
export function FailureState({ message, retryLabel, onRetry, busy, layout }: FailureStateProps) {
  return (
    <ContentState
      state="error"
      layout={layout}
      message={message}
      action={
        onRetry && (
          <Button size="sm" variant="subtle" busy={busy} onClick={onRetry}>
            {retryLabel}
          </Button>
        )
      }
    />
  );
}
