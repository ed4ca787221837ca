import type { UseQueryResult } from '@tanstack/react-query';
import { Button, ContentState } from '../../app/ui';

interface LoadFailureProps {
  query: Pick<UseQueryResult, 'data' | 'isError' | 'isFetching' | 'refetch'>;
  message: string;
  retryLabel: string;
}

/** Says that something didn't load and offers to try again; small where earlier data is still on the screen. */
export function LoadFailure({ query, message, retryLabel }: LoadFailureProps) {
  if (!query.isError) return null;
  return (
    <ContentState
      state="error"
      layout={query.data === undefined ? 'block' : 'inline'}
      message={message}
      action={
        <Button size="sm" variant="subtle" busy={query.isFetching} onClick={() => void query.refetch()}>
          {retryLabel}
        </Button>
      }
    />
  );
}
