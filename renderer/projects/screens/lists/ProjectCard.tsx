import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { memo } from 'react';
import { useServices } from '../../../core/services';
import { useTranslation } from '../../../text';
import { Badge } from '../../../ui';
import type { Project } from '../../model/project';
import type { ProjectObstacle } from '../../model/projectServices';
import { ProjectDataRevisionStore } from '../../model/revisionStores';
import { ProjectCoverImage } from '../dialogs/ProjectCoverImage';
import { ProjectCardContent } from './ProjectCardContent';
import { UnreachableProjectCard } from './UnreachableProjectCard';

interface ProjectCardProps {
  project: Project;
  onOpen: (project: Project) => void;
  showLocalBadge?: boolean;
}

/** Memoised, since a page can hold many of them. */
export const ProjectCard = memo(function ProjectCard({ project, onOpen, showLocalBadge = false }: ProjectCardProps) {
  const { t } = useTranslation();
  const obstacle = useProjectObstacle(project.id);
  if (obstacle) return <UnreachableProjectCard project={project} obstacle={obstacle} />;
  return (
    <button
      type="button"
      className="quorvel-project-card"
      aria-label={t('projectCard.open', { name: project.name })}
      onClick={() => onOpen(project)}
    >
      <ProjectCardContent
        cover={<ProjectCoverImage project={project} />}
        title={project.name}
        description={project.description || t('projectCard.noDescription')}
        badge={showLocalBadge && <Badge>{t('projects.local')}</Badge>}
      />
    </button>
  );
});

/** Debounced: cards that are only scrolled past cost no look at the disk. */
const GLANCE_MS = 150;

/**
 * Why the project can't be opened; null while nothing speaks against it. It is found out for the cards in sight alone: a
 * list of thousands is there before the disk has been asked about any of them.
 */
function useProjectObstacle(projectId: string): ProjectObstacle | null {
  const { projectFolders } = useServices();
  const revision = ProjectDataRevisionStore((state) => state.revision);
  const { data } = useQuery({
    queryKey: ['project-obstacle', projectId, revision],
    queryFn: async ({ signal }) => {
      await new Promise((resolve) => setTimeout(resolve, GLANCE_MS));
      return signal.aborted || !projectFolders ? null : projectFolders.findObstacle(projectId);
    },
    enabled: projectFolders !== undefined,
    placeholderData: keepPreviousData,
    staleTime: 0,
    // People come back from where they have moved the folder.
    refetchOnWindowFocus: true,
  });
  return data ?? null;
}
