/*
 * Shows a paged query as a table, with a failure notice above and a button for the next page in
 * the footer. The caller flattens the loaded pages into `rows`; the query itself only decides
 * which of notice, placeholder, table and button appear. A failed first load leaves the notice
 * alone, while a later failure keeps the table and hides the button.
 */
import type { UseInfiniteQueryResult } from '@tanstack/react-query';
import { useTranslation } from '../../../text';
import { Button, SkeletonList } from '../../../ui';
import { QueryFailure } from '../QueryFailure';
import { HistoryTable, type HistoryTableRow } from './HistoryTable';

interface HistoryListProps {
  query: UseInfiniteQueryResult;
  headings: readonly string[];
  /** Of all pages that are loaded. */
  rows: readonly HistoryTableRow[];
  emptyMessage: string;
  failureMessage: string;
}

/** A history that is read page by page. The third column holds numbers. */
export function HistoryList({ query, headings, rows, emptyMessage, failureMessage }: HistoryListProps) {
  const { t } = useTranslation();
  // Also the retry after a failed next page, because `refetch` would read the pages already loaded
  // again instead of going on from the last one.
  const loadNext = () => query.fetchNextPage();

  // Seen only while `rows` is empty. The table is left out when the first load fails, so the
  // failure text here serves a later fetch that fails.
  let empty = <>{query.isError ? failureMessage : emptyMessage}</>;
  if (query.isPending) {
    empty = <SkeletonList label={t('common.loading')} kind="table" columns={headings.length} />;
  }
  return (
    <>
      <QueryFailure
        query={query}
        message={failureMessage}
        retry={query.isFetchNextPageError ? loadNext : query.refetch}
      />
      {!query.isLoadingError && (
        <HistoryTable
          responsive
          numericColumns={[2]}
          headings={headings}
          rows={rows}
          empty={empty}
          footer={
            query.hasNextPage &&
            !query.isError && (
              <Button variant="ghost" disabled={query.isFetching} onClick={() => void loadNext()}>
                {t('billing.loadMore')}
              </Button>
            )
          }
        />
      )}
    </>
  );
}
