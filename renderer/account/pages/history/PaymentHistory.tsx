/*
 * Shows the payments of a chosen period and exports them. The number of months becomes a start and
 * an end date, which key the paged query, bound the export and name its file. The table holds the
 * pages loaded so far, whereas the export reads the orders by itself and doesn't depend on how far
 * the user has paged. Without a billing service the query stays disabled and a short text replaces
 * the table.
 */
import { useInfiniteQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { serviceNow } from '../../../core/api/serviceClock';
import { useServices } from '../../../core/services';
import { formatCurrency, useTranslation, useUiLanguage } from '../../../text';
import { fetchAllPaymentOrders, paymentOrdersCsv } from '../../billing/paymentOrders';
import { historyDateRange } from '../../credits/creditHistory';
import { FormAlert } from '../../formMessages';
import { accountKeys } from '../accountQueries';
import { FormPanel } from '../FormPanel';
import { useDisplayDate } from '../useDisplayDate';
import { HistoryList } from './HistoryList';
import { HistoryToolbar } from './HistoryToolbar';
import { useCsvExport } from './useCsvExport';

const PERIODS = [1, 3, 6, 12];

export function PaymentHistory() {
  const { billing } = useServices();
  const { t } = useTranslation();
  const language = useUiLanguage();
  const formatDisplayDate = useDisplayDate();
  const [months, setMonths] = useState(1);
  // Both dates are part of the query key, so they must come out equal from one render to the next;
  // a value that moved with the clock's milliseconds would start a new query each time.
  const { startDate, endDate } = historyDateRange(months, new Date(serviceNow()));
  // Throws at the time of the call rather than during render, so a missing service ends as a
  // failed query or export and not as a broken page.
  const connectedBilling = () => {
    if (!billing) throw new Error(t('billing.unavailable'));
    return billing;
  };

  const payments = useInfiniteQuery({
    queryKey: accountKeys.payments(startDate, endDate),
    queryFn: ({ pageParam }) => connectedBilling().listPaymentOrders(startDate, endDate, pageParam),
    initialPageParam: null as number | null,
    // Null tells the query that no page follows, which turns `hasNextPage` false and removes the
    // button under the table.
    getNextPageParam: (page) => (page.hasNext ? page.nextCursor : null),
    enabled: billing !== undefined,
  });

  // Serves as the header of the CSV too. The amount has to stay third, since HistoryList marks
  // column index 2 as numeric.
  const headings = [t('billing.productType'), t('billing.productName'), t('billing.amount'), t('billing.paymentDate')];
  // A running export keeps the dates of the render it was started from, so another period chosen
  // meanwhile changes neither its orders nor its file name.
  const csv = useCsvExport(async (isCurrent) => {
    const orders = await fetchAllPaymentOrders(connectedBilling(), startDate, endDate, isCurrent);
    return { text: paymentOrdersCsv(orders, headings), fileName: `quorvel-payments-${startDate}-${endDate}.csv` };
  });

  return (
    <FormPanel title={t('billing.paymentHistory')}>
      <HistoryToolbar
        label={t('billing.paymentHistory')}
        months={months}
        periods={PERIODS.map((count) => ({ value: count, label: t('billing.months', { count }) }))}
        onMonthsChange={setMonths}
        query={payments}
        csv={csv}
      />
      {billing ? (
        <HistoryList
          query={payments}
          headings={headings}
          rows={(payments.data?.pages ?? []).flatMap(({ items }) =>
            items.map(({ id, paymentPurpose, orderName, amount, createdAt }) => ({
              key: String(id),
              cells: [
                paymentPurpose === 'SUBSCRIPTION' ? t('account.subscription') : t('billing.creditPacks'),
                orderName,
                formatCurrency(amount, 'KRW', language),
                formatDisplayDate(createdAt),
              ],
            })),
          )}
          emptyMessage={t('billing.noHistory')}
          failureMessage={t('billing.historyFailed')}
        />
      ) : (
        <p className="text-muted">{t('billing.unavailable')}</p>
      )}
      {csv.state === 'failed' && <FormAlert>{t('billing.historyFailed')}</FormAlert>}
    </FormPanel>
  );
}
