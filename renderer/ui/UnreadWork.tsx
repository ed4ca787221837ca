import { useTranslation } from '../text';
import { Button } from './Button';
import { ContentState } from './ContentState';
import { failureText } from './failureText';

interface UnreadWorkProps {
  error: unknown;
  onAnswer(answer: 'again' | 'without'): void;
}

/** Stands in the place of an editor while unsaved work of the last run can't be read. */
export function UnreadWork({ error, onAnswer }: UnreadWorkProps) {
  const { t } = useTranslation();
  return (
    <div className="m-auto">
      <ContentState
        state="error"
        message={t('unsavedCopy.unread')}
        action={
          <div className="flex flex-wrap justify-center gap-2">
            <Button size="sm" onClick={() => onAnswer('again')}>
              {t('unsavedCopy.again')}
            </Button>
            <Button size="sm" variant="subtle" onClick={() => onAnswer('without')}>
              {t('unsavedCopy.without')}
            </Button>
          </div>
        }
      >
        <p className="text-label text-muted">{failureText(error)}</p>
      </ContentState>
    </div>
  );
}
