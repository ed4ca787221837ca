import { useTranslation } from '../text';
import { ContentState } from '../ui';

/** Shows only when the wait is long enough to be noticed. */
export function LoadingPage() {
  const { t } = useTranslation();
  return (
    <div className="quorvel-loading-page">
      <ContentState state="loading" message={t('common.loading')} />
    </div>
  );
}
