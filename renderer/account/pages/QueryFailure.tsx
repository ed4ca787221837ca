import type { UseQueryResult } from '@tanstack/react-query';
import { Button, ContentState } from '../../app/ui';
import { useTranslation } from '../../text';

interface QueryFailureProps {
  query: Pick<UseQueryResult, 'data' | 'isError' | 'isFetching' | 'refetch'>;
  message: string;
  /** Tries again in place of reading everything anew. */
  retry?: () => unknown;
}

/** Says that a query failed, and offers to try again. Takes little room where earlier data is still on the screen. */
export function QueryFailure({ query, message, retry = query.refetch }: QueryFailureProps) {
  const { t } = useTranslation();
  if (!query.isError) return null;
  return (
    <ContentState
      state="error"
      layout={query.data === undefined ? 'block' : 'inline'}
      message={message}
      action={
        <Button size="sm" variant="subtle" disabled={query.isFetching} onClick={() => void retry()}>
          {t('common.retryMetadata')}
        </Button>
      }
    />
  );
}
