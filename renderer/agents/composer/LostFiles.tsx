import { X } from 'lucide-react';
import { useTranslation } from '../../text';
import { IconButton } from '../../ui';

/** Says which files went with a draft that was kept over a restart. */
export function LostFiles({ names, onForget }: { names: readonly string[]; onForget(): void }) {
  const { t } = useTranslation();
  return (
    <div className="flex items-center gap-1 text-label text-warning">
      <p role="status" className="min-w-0 [overflow-wrap:anywhere]">
        {t('agent.attachAgain', { files: names.join(', ') })}
      </p>
      <IconButton size="sm" label={t('common.close')} icon={<X aria-hidden />} onClick={onForget} />
    </div>
  );
}
