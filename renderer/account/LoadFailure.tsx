import type { UseQueryResult } from '@tanstack/react-query';
import { Button, ContentState } from '../app/ui';

export interface LoadFailureProps {
  query: Pick<UseQueryResult, 'data' | 'isError' | 'isFetching' | 'refetch'>;
  message: string;
  retryLabel: string;
  /** Tries again in place of reading everything anew. */
  retry?: () => unknown;
}

/** Says that something didn't load and offers to try again; small where earlier data is still on the screen. */
export function LoadFailure({ query, message, retryLabel, retry = query.refetch }: LoadFailureProps) {
  if (!query.isError) return null;
  return (
    <ContentState
      state="error"
      layout={query.data === undefined ? 'block' : 'inline'}
      message={message}
      action={
        <Button size="sm" variant="subtle" busy={query.isFetching} onClick={() => void retry()}>
          {retryLabel}
        </Button>
      }
    />
  );
}
