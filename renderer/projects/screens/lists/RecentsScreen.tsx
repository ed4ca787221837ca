/*
 * Shows the recent projects as cards, or a skeleton, failure or empty state in their place. Data
 * comes first: loading and failure are shown only while there is none. Retrying bumps the shared
 * revision, on which the hook's read depends, instead of calling the hook.
 */
import { History } from 'lucide-react';
import { NavigationStore } from '../../../core/routes/navigationStore';
import { useTranslation } from '../../../text';
import { EmptyState, FailureState, SkeletonList } from '../../../ui';
import { ProjectDataRevisionStore } from '../../model/revisionStores';
import { CardGrid } from './CardGrid';
import { ProjectCard } from './ProjectCard';
import { useRecentProjects } from './useRecentProjects';

/** The projects opened last on this device. */
export function RecentsScreen() {
  const { t } = useTranslation();
  return (
    <section className="quorvel-page-stack">
      <h1>{t('nav.recents')}</h1>
      <RecentProjects />
    </section>
  );
}

function RecentProjects() {
  const { t } = useTranslation();
  const { data, loading, error } = useRecentProjects();
  if (!data && loading) return <SkeletonList kind="cards" label={t('recents.loading')} />;
  if (!data && error) {
    return (
      <FailureState
        message={t('projects.loadFailed')}
        retryLabel={t('projects.retry')}
        onRetry={() => ProjectDataRevisionStore.getState().bump()}
      />
    );
  }
  // Reached with neither loading nor error left to show, so missing data and an empty list look
  // the same.
  if (!data?.length)
    return <EmptyState icon={<History />} title={t('recents.empty')} description={t('recents.emptyDesc')} />;
  return (
    <CardGrid>
      {data.map(({ project }) => (
        <ProjectCard
          key={project.id}
          project={project}
          onOpen={({ id }) => NavigationStore.getState().openProject(id)}
        />
      ))}
    </CardGrid>
  );
}
