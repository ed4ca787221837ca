/*
 * Fills the workspace when there is no project to show, and leads to a folder picker or back to
 * the project list. Picking a folder successfully navigates to the project found there, so nothing
 * here has to handle success.
 */
import { FolderX } from 'lucide-react';
import { NavigationStore } from '../../../core/routes/navigationStore';
import { useTranslation } from '../../../text';
import { Button, EmptyState } from '../../../ui';
import { useOpenProjectFolder } from '../lists/useOpenProjectFolder';

/** In place of a project that isn't where it was, or that never was: says why, and leads on. */
export function MissingProject() {
  const { t } = useTranslation();
  const folder = useOpenProjectFolder();
  // A failed attempt puts its message where the description stands, marked as an alert so that
  // screen readers announce it. The next attempt clears it first.
  return (
    <EmptyState
      layout="stage"
      icon={<FolderX />}
      title={t('projectDetail.notFound')}
      description={
        folder.error === null ? (
          folder.isAvailable && t('projects.folderMissingHint')
        ) : (
          <span role="alert" className="text-danger">
            {folder.error}
          </span>
        )
      }
      action={
        <>
          {folder.isAvailable && (
            <Button variant="subtle" busy={folder.busy} onClick={() => void folder.open()}>
              {t('home.openProjectFolder')}
            </Button>
          )}
          <Button onClick={NavigationStore.getState().goProjects}>{t('projects.title')}</Button>
        </>
      }
    />
  );
}
