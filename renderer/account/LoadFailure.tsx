import type { UseQueryResult } from '@tanstack/react-query';
import { FailureState } from '../ui';

export interface LoadFailureProps {
  query: Pick<UseQueryResult, 'data' | 'isError' | 'isFetching' | 'refetch'>;
  message: string;
  retryLabel: string;
  /** The retry, in place of a refetch. */
  retry?: () => unknown;
}

/** Says that something didn't load and offers to try again; small where earlier data is still on the screen. */
export function LoadFailure({ query, message, retryLabel, retry = query.refetch }: LoadFailureProps) {
  if (!query.isError) return null;
  return (
    <FailureState
      layout={query.data === undefined ? 'block' : 'inline'}
      message={message}
      retryLabel={retryLabel}
      onRetry={() => void retry()}
      busy={query.isFetching}
    />
  );
}
