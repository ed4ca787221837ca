import type { MediaHistoryOutput } from '../../../projects/model/mediaHistory';
import { useTranslation } from '../../../text';

/** Says of results whose files could not be saved that they are on the server alone, until they are saved. */
export function AutoSaveFailure({ outputs }: { outputs: readonly MediaHistoryOutput[] }) {
  const { t } = useTranslation();
  if (!outputs.some(({ saveError, savedLocally }) => saveError && !savedLocally)) return null;
  return (
    <p role="status" className="text-caption text-warning">
      {t('media.autoSaveFailed')}
    </p>
  );
}
