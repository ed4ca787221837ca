import { SessionEndStore } from '../../core/guards/sessionEnd';
import { useTranslation } from '../../text';
import { Button } from '../../ui';

/** Below the screen of somebody who goes on with unsaved work after the session has ended. */
export function SessionEndNotice() {
  const { t } = useTranslation();
  const leave = SessionEndStore((state) => state.leave);
  if (!leave) return null;
  return (
    <div role="status" className="flex flex-none items-center gap-4 border-t border-line-soft bg-surface px-4 py-2">
      <p className="min-w-0 flex-1 text-label">{t('sessionEnd.notice')}</p>
      <Button size="sm" onClick={leave}>
        {t('auth.signIn')}
      </Button>
    </div>
  );
}
