import { useInfiniteQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { queryKeys } from '../../../core/queryClient';
import { useServices } from '../../../core/services';
import { SessionStore } from '../../../core/sessionStore';
import { useTranslation, useUiLanguage } from '../../../text';
import type { PagedCreditUsage } from '../../credits/creditHistory';
import { toCsv } from '../../csv';
import { FormAlert } from '../../formMessages';
import { FormPanel } from '../FormPanel';
import { groupCount } from '../groupCount';
import { useDisplayDate } from '../useDisplayDate';
import { HistoryList } from './HistoryList';
import { HistoryToolbar } from './HistoryToolbar';
import { useCsvExport } from './useCsvExport';

export function CreditUsagePage() {
  const { auth } = useServices();
  const { t } = useTranslation();
  const language = useUiLanguage();
  const accountId = SessionStore((state) => state.accountId);
  const formatDisplayDate = useDisplayDate();
  const [months, setMonths] = useState(1);

  const usage = useInfiniteQuery({
    queryKey: queryKeys.creditUsage.period(accountId, months),
    queryFn: async ({ pageParam }): Promise<PagedCreditUsage> =>
      (await auth.listCreditUsagePage?.(months, pageParam)) ?? {
        entries: await auth.listCreditUsage(months),
        nextCursor: null,
      },
    initialPageParam: null as number | null,
    getNextPageParam: (page) => page.nextCursor,
    enabled: accountId !== null,
  });

  const headings = [
    t('account.colPlugin'),
    t('account.colCategory'),
    t('account.colCreditsUsed'),
    t('account.colDate'),
  ];
  const csv = useCsvExport(async () => {
    const entries = await auth.listCreditUsage(months);
    const rows = entries.map(({ pluginName, category, creditsUsed, usedAt }) => [
      pluginName,
      category,
      String(creditsUsed),
      formatDisplayDate(usedAt),
    ]);
    return { text: toCsv([headings, ...rows]), fileName: 'quorvel-credit-usage.csv' };
  });

  return (
    <FormPanel title={t('account.creditUsage')}>
      <HistoryToolbar
        label={t('account.periodAria')}
        months={months}
        periods={[
          { value: 1, label: t('account.period1') },
          { value: 3, label: t('account.period3') },
          { value: 6, label: t('account.period6') },
        ]}
        onMonthsChange={setMonths}
        query={usage}
        csv={csv}
      />
      {csv.state === 'failed' && <FormAlert>{t('account.creditUsageLoadFailed')}</FormAlert>}
      <HistoryList
        query={usage}
        headings={headings}
        rows={(usage.data?.pages ?? []).flatMap(({ entries }) =>
          entries.map(({ id, pluginName, category, creditsUsed, usedAt }) => ({
            key: id,
            cells: [
              pluginName,
              category,
              groupCount(t('account.creditsUsed', { count: creditsUsed }), creditsUsed, language),
              formatDisplayDate(usedAt),
            ],
          })),
        )}
        emptyMessage={t('account.noUsage')}
        failureMessage={t('account.creditUsageLoadFailed')}
      />
    </FormPanel>
  );
}
