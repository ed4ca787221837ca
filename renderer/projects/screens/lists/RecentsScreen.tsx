import { NavigationStore } from '../../../app/core/routes/navigationStore';
import { EmptyState, SkeletonList } from '../../../app/ui';
import { useTranslation } from '../../../text';
import { CardGrid } from './CardGrid';
import { ProjectCard } from './ProjectCard';
import { useRecentProjects } from './useRecentProjects';

/** The projects opened last on this device. */
export function RecentsScreen() {
  const { t } = useTranslation();
  const { data, loading } = useRecentProjects();
  return (
    <section className="quorvel-page-stack">
      <h1>{t('nav.recents')}</h1>
      {!data && loading && <SkeletonList kind="cards" label={t('recents.loading')} />}
      {data && data.length > 0 && (
        <CardGrid>
          {data.map(({ project }) => (
            <ProjectCard
              key={project.id}
              project={project}
              onOpen={({ id }) => NavigationStore.getState().openProject(id)}
            />
          ))}
        </CardGrid>
      )}
      {!data?.length && !loading && <EmptyState title={t('recents.empty')} description={t('recents.emptyDesc')} />}
    </section>
  );
}
