import { memo } from 'react';
import { useTranslation } from '../../../text';
import { Badge } from '../../../ui';
import type { Project } from '../../model/project';
import { ProjectCoverImage } from '../dialogs/ProjectCoverImage';
import { ProjectCardContent } from './ProjectCardContent';
import { UnreachableProjectCard } from './UnreachableProjectCard';
import { useProjectObstacle } from './useProjectObstacle';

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
