import { useTranslation } from '../../../text';
import { FailureState, failureText } from '../../../ui';

interface FailedSource {
  /** null: it has not failed. */
  error: Error | null;
  busy: boolean;
  retry: () => void;
}

interface PlanningFailuresProps {
  sources: readonly FailedSource[];
  /** Tries what else may have failed with them. */
  onRetry: () => void;
}

/** Says once what keeps parts of the screen from being up to date, and tries all of them again. */
export function PlanningFailures({ sources, onRetry }: PlanningFailuresProps) {
  const { t } = useTranslation();
  const byReason = new Map<string, FailedSource[]>();
  for (const source of sources) {
    if (!source.error) continue;
    const reason = failureText(source.error, '');
    byReason.set(reason, [...(byReason.get(reason) ?? []), source]);
  }
  return [...byReason].map(([reason, failed]) => (
    <div key={reason} className="flex-none px-4 pt-4">
      <FailureState
        layout="inline"
        message={`${t('common.metadataError')} ${reason}`}
        retryLabel={t('common.retryMetadata')}
        busy={failed.some(({ busy }) => busy)}
        onRetry={() => {
          for (const { retry } of failed) retry();
          onRetry();
        }}
      />
    </div>
  ));
}
