import { useQuery, useQueryClient } from '@tanstack/react-query';
import { ArrowRight, FolderOpen, Plus } from 'lucide-react';
import type { ReactNode } from 'react';
import { NavigationStore } from '../../core/routes/navigationStore';
import { useServices } from '../../core/services';
import { SessionStore } from '../../core/sessionStore';
import { NewProjectDialogStore } from '../../projects/model/dialogStores';
import { ProjectDataRevisionStore, queueRevisionStore } from '../../projects/model/revisionStores';
import { countJobsByStatus } from '../../projects/queue/jobList';
import { ProjectCoverImage } from '../../projects/screens/dialogs/ProjectCoverImage';
import { CreateProjectTile } from '../../projects/screens/lists/CreateProjectTile';
import { readLocalProjects } from '../../projects/screens/lists/localProjectsQuery';
import { ProjectCard } from '../../projects/screens/lists/ProjectCard';
import { useLocalProjectList } from '../../projects/screens/lists/useLocalProjectList';
import { useOpenProjectFolder } from '../../projects/screens/lists/useOpenProjectFolder';
import { useRecentProjects } from '../../projects/screens/lists/useRecentProjects';
import { SetAsideNotice } from '../../projects/screens/SetAsideNotice';
import { useTranslation, useUiLanguage } from '../../text';
import {
  Button,
  ContentState,
  FailureState,
  SectionHeading,
  SkeletonCard,
  SkeletonList,
  sharedAssetPaths,
} from '../../ui';
import { timeAgo } from './timeAgo';

const openProject = (projectId: string) => NavigationStore.getState().openProject(projectId);
const createProject = () => NewProjectDialogStore.getState().open();

export function HomeScreen() {
  const { t } = useTranslation();
  const { capabilities } = useServices();
  const folder = useOpenProjectFolder();
  const openFolder = () => void folder.open();
  return (
    <div data-ui="desktop-home" className="flex flex-col gap-7">
      <HomeHero
        eyebrow={t('home.eyebrow')}
        title={t('home.heroTitle')}
        subtitle={t('home.heroSubtitle')}
        actions={
          <>
            <Button onClick={createProject}>
              <Plus aria-hidden />
              {t('home.newProject')}
            </Button>
            {capabilities.localProjects && (
              <Button variant="subtle" disabled={folder.busy} onClick={openFolder}>
                <FolderOpen aria-hidden />
                {t('home.openProjectFolder')}
              </Button>
            )}
          </>
        }
      />
      {folder.error !== null && <LoadFailure layout="inline" onRetry={openFolder} />}
      <ProjectsSection />
      <div className="grid gap-x-4 gap-y-7 min-[72rem]:grid-cols-[minmax(0,1fr)_23.75rem]">
        <ContinueSection />
        <QueueSection />
      </div>
    </div>
  );
}

interface HomeSectionProps {
  title: string;
  onViewAll(): void;
  children: ReactNode;
}

function HomeSection({ title, onViewAll, children }: HomeSectionProps) {
  const { t } = useTranslation();
  return (
    <section className="flex min-w-0 flex-col gap-3">
      <SectionHeading
        title={<span className="text-h2">{title}</span>}
        action={
          // Its text ends where the cards do.
          <Button
            variant="ghost"
            size="sm"
            className="-mr-3"
            aria-label={`${t('common.viewAll')}: ${title}`}
            onClick={onViewAll}
          >
            {t('common.viewAll')}
            <ArrowRight aria-hidden />
          </Button>
        }
      />
      {children}
    </section>
  );
}

function LoadFailure({ onRetry, layout }: { onRetry?(): void; layout?: 'inline' }) {
  const { t } = useTranslation();
  return (
    <FailureState
      layout={layout}
      message={t('projects.loadFailed')}
      retryLabel={t('projects.retry')}
      onRetry={onRetry}
    />
  );
}

function ProjectsSection() {
  const { t } = useTranslation();
  const { data, loading, error, retry } = useLocalProjectList();
  return (
    <HomeSection title={t('home.projectsSection')} onViewAll={() => NavigationStore.getState().goProjects()}>
      {error && <LoadFailure layout="inline" onRetry={() => void retry()} />}
      <SetAsideNotice list="projects" />
      <div className="quorvel-project-grid" aria-busy={loading}>
        {loading ? (
          <>
            <SkeletonCard />
            <SkeletonCard />
            <SkeletonCard />
          </>
        ) : (
          <>
            {data?.slice(0, 6).map(({ project }) => (
              <ProjectCard key={project.id} project={project} onOpen={({ id }) => openProject(id)} />
            ))}
            <CreateProjectTile label={t('projectCard.newProject')} onClick={createProject} />
          </>
        )}
      </div>
    </HomeSection>
  );
}

function ContinueSection() {
  const { t } = useTranslation();
  const language = useUiLanguage();
  const { data, loading, error } = useRecentProjects(6);

  let content: ReactNode;
  if (error) content = <LoadFailure />;
  else if (!data && loading) content = <SkeletonList kind="cards" label={t('recents.loading')} />;
  else if (!data?.length) {
    content = (
      <div className="quorvel-home-list">
        <ContentState state="empty" message={t('recents.empty')} />
      </div>
    );
  } else {
    content = (
      <div className="quorvel-home-list">
        {data.map(({ project, openedAt }) => (
          <button key={project.id} type="button" onClick={() => openProject(project.id)}>
            <span aria-hidden className="quorvel-project-card__cover h-9 w-14 rounded-lg">
              <ProjectCoverImage project={project} />
            </span>
            <span className="min-w-0 flex-1">
              <span className="block truncate text-label font-semibold">{project.name}</span>
              <span className="block truncate text-caption text-subtle">{project.description}</span>
            </span>
            <time dateTime={openedAt} className="flex-none text-caption text-subtle">
              {timeAgo(openedAt, language)}
            </time>
          </button>
        ))}
      </div>
    );
  }
  return (
    <HomeSection title={t('home.continueWorking')} onViewAll={() => NavigationStore.getState().goRecents()}>
      {content}
    </HomeSection>
  );
}

const QUEUE_ROWS = [
  { status: 'running', labelKey: 'home.statRunning', dot: 'bg-accent' },
  { status: 'queued', labelKey: 'home.statQueued', dot: 'bg-warning' },
  { status: 'succeeded', labelKey: 'home.statDone', dot: 'bg-success' },
] as const;

function QueueSection() {
  const { t } = useTranslation();
  const { data: counts, isError, isPending, refetch } = useHomeQueue();
  return (
    <HomeSection title={t('home.activeQueue')} onViewAll={() => NavigationStore.getState().openGlobal('queue')}>
      {isError && <LoadFailure onRetry={() => void refetch()} />}
      {isPending && <SkeletonList kind="rows" label={t('queue.loading')} />}
      {counts && (
        <dl className="quorvel-home-queue" aria-live="polite" aria-atomic>
          {QUEUE_ROWS.map(({ status, labelKey, dot }) => (
            <div key={status} data-live={status === 'running' && counts.running > 0}>
              <dt>
                <span aria-hidden className={`size-2 rounded-full ${dot}`} />
                {t(labelKey)}
              </dt>
              <dd>{counts[status]}</dd>
            </div>
          ))}
        </dl>
      )}
    </HomeSection>
  );
}

interface HomeHeroProps {
  eyebrow: string;
  title: string;
  subtitle: string;
  actions?: ReactNode;
}

function HomeHero({ eyebrow, title, subtitle, actions }: HomeHeroProps) {
  return (
    <section className="quorvel-home-hero">
      <img className="quorvel-home-hero__scene" src={sharedAssetPaths.homeScene} alt="" decoding="async" />
      <div className="quorvel-home-hero__words">
        <p className="text-caption font-bold tracking-widest text-accent-strong uppercase">{eyebrow}</p>
        <h1 className="my-1.5 text-balance">{title}</h1>
        <p className="max-w-[60ch] text-muted">{subtitle}</p>
      </div>
      {actions && <div className="flex flex-wrap gap-2.5">{actions}</div>}
    </section>
  );
}

/** How many jobs of all projects are in which state. */
function useHomeQueue() {
  const { projects, queue } = useServices();
  const queries = useQueryClient();
  const epoch = SessionStore((state) => state.sessionEpoch);
  const projectRevision = ProjectDataRevisionStore((state) => state.revision);
  const queueRevision = queueRevisionStore((state) => state.revision);
  return useQuery({
    queryKey: ['desktop-home', 'queue', epoch, projectRevision, queueRevision],
    queryFn: async () => {
      const all = await readLocalProjects(queries, projects, projectRevision);
      const jobs = await Promise.all(all.map(({ id }) => queue.listByProject(id)));
      return countJobsByStatus(jobs.flat());
    },
    // A job that goes on must not blank the counts.
    placeholderData: (earlier) => earlier,
  });
}
