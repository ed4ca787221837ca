/*
 * Sets a period picker beside an export button and keeps no state of its own. A new period goes
 * back through `onMonthsChange`, while the state of the export and the query decide whether the
 * button can be pressed.
 */
import type { UseQueryResult } from '@tanstack/react-query';
import { Download } from 'lucide-react';
import { useTranslation } from '../../../text';
import { Button, SelectBox, type SelectOption } from '../../../ui';
import type { useCsvExport } from './useCsvExport';

interface HistoryToolbarProps {
  label: string;
  months: number;
  periods: readonly SelectOption<number>[];
  onMonthsChange: (months: number) => void;
  /**
   * Narrowed to the two flags that are read, so a paged query fits as well as a plain one.
   */
  query: Pick<UseQueryResult, 'isPending' | 'isError'>;
  csv: ReturnType<typeof useCsvExport>;
}

/** The period of a history and the button that saves all of it. */
export function HistoryToolbar({ label, months, periods, onMonthsChange, query, csv }: HistoryToolbarProps) {
  const { t } = useTranslation();
  // A failed export doesn't count as running, so the same button serves to try again.
  const exporting = csv.state === 'running';
  return (
    <div className="flex flex-wrap items-center justify-between gap-3">
      <SelectBox className="w-36" ariaLabel={label} value={months} options={periods} onChange={onMonthsChange} />
      <Button
        variant="subtle"
        disabled={exporting || query.isPending || query.isError}
        onClick={() => void csv.start()}
      >
        <Download aria-hidden />
        {exporting ? t('common.loading') : t('billing.exportCsv')}
      </Button>
    </div>
  );
}
