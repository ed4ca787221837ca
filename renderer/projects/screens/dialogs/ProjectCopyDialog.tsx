import { useTranslation } from '../../../text';
import { ConfirmDialog } from '../../../ui';
import { ProjectCopyDialogStore } from '../../model/dialogStores';

/** Asks before the copy of a project takes the original's place in the list. */
export function ProjectCopyDialog() {
  const { t } = useTranslation();
  const question = ProjectCopyDialogStore((state) => state.question);
  if (!question) return null;
  const { copy, answer } = question;
  return (
    <ConfirmDialog
      open
      title={t('projects.copyTitle')}
      message={
        <>
          <p>{t('projects.copyQuestion')}</p>
          <dl className="mt-4 flex flex-col gap-3">
            {(['listedFolder', 'copyFolder'] as const).map((folder) => (
              <div key={folder}>
                <dt className="text-label">{t(`projects.${folder}`)}</dt>
                <dd className="break-words text-ink">{copy[folder]}</dd>
              </div>
            ))}
          </dl>
        </>
      }
      confirmLabel={t('projects.openCopy')}
      onConfirm={() => answer(true)}
      onCancel={() => answer(false)}
    />
  );
}
