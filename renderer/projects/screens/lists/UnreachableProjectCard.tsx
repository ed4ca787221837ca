/*
 * Stands in the list for a project with an obstacle and offers two ways on: opening a folder that
 * the user picks, or taking the project off the list. Failures of either replace the hint in the
 * card's description. Both ways bump the project revision when they succeed, so that lists keyed
 * by it are read again.
 */
import { FolderX, ListX, TriangleAlert } from 'lucide-react';
import { useState } from 'react';
import { useServices } from '../../../core/services';
import { useTranslation } from '../../../text';
import { Button, failureText } from '../../../ui';
import type { Project } from '../../model/project';
import type { ProjectObstacle } from '../../model/projectServices';
import { ProjectDataRevisionStore } from '../../model/revisionStores';
import { RemovalButton, StandInProjectCard } from './StandInProjectCard';
import { useOpenProjectFolder } from './useOpenProjectFolder';

interface UnreachableProjectCardProps {
  project: Project;
  obstacle: ProjectObstacle;
}

/**
 * Translation keys, not texts. The record type makes the compiler demand an entry for each new
 * kind of obstacle.
 */
const TEXT_KEYS: Record<ProjectObstacle, { badge: string; hint: string }> = {
  'folder-missing': { badge: 'projects.folderMissing', hint: 'projects.folderMissingHint' },
  'disconnect-unsettled': { badge: 'projects.recovery', hint: 'projects.disconnectUnsettledHint' },
};

/** A project of the list that can't be opened now, with the ways out. */
export function UnreachableProjectCard({ project, obstacle }: UnreachableProjectCardProps) {
  const { t } = useTranslation();
  const { projectFolders } = useServices();
  // Each card has its own busy flag and error, so one card's attempt doesn't show on the others.
  const folder = useOpenProjectFolder();
  const { id, name } = project;
  const { badge, hint } = TEXT_KEYS[obstacle];
  const [removalError, setRemovalError] = useState<string | null>(null);
  // There is room for one message, and that of the removal wins.
  const error = removalError ?? folder.error;
  const open = () => {
    // Left in place, an old removal error would hide whatever the folder attempt reports.
    setRemovalError(null);
    void folder.open();
  };
  const remove = async () => {
    setRemovalError(null);
    try {
      await projectFolders?.removeFromList(id);
      // Only after the removal has finished: an earlier bump could read the list with the project
      // still in it, and a failed removal changes nothing to read.
      ProjectDataRevisionStore.getState().bump();
    } catch (failure) {
      setRemovalError(failureText(failure));
    }
  };
  return (
    <StandInProjectCard
      name={name}
      icon={<FolderX aria-hidden />}
      description={
        error === null ? (
          t(hint)
        ) : (
          <span role="alert" className="text-danger">
            {error}
          </span>
        )
      }
      descriptionIcon={<TriangleAlert aria-hidden />}
      badge={t(badge)}
      actions={
        <>
          <Button
            variant="subtle"
            size="sm"
            busy={folder.busy}
            aria-label={`${t('home.openProjectFolder')}: ${name}`}
            onClick={open}
          >
            {t('home.openProjectFolder')}
          </Button>
          <RemovalButton
            label={t('projects.removeFromList')}
            projectName={name}
            icon={<ListX aria-hidden />}
            onClick={() => void remove()}
          />
        </>
      }
    />
  );
}
