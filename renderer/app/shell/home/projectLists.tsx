/** Stand in until the rooms of the projects have these hooks and the card. */
import { useQuery } from '@tanstack/react-query';
import type { Project } from '../../../projects/model/project';
import type { QueueJob } from '../../../projects/model/queueJob';
import { ProjectDataRevisionStore } from '../../../projects/model/revisionStores';
import { useTranslation } from '../../../text';
import { recentProjectsFor } from '../../core/routes/recentProjects';
import { useServices } from '../../core/services';
import { avatarGradient, ProjectCardContent } from '../../ui';

/**
 * Lists the projects with their number of work channels, the latest change first. `data` is null,
 * not undefined, as long as there is no result.
 */
export function useLocalProjectList() {
  const { projects, workChannels } = useServices();
  // Part of the query key: each bump of the revision makes a new key, and so a new read.
  const revision = ProjectDataRevisionStore((state) => state.revision);
  const { data, isPending, error, refetch } = useQuery({
    queryKey: ['project-list', 'local', revision],
    queryFn: async () => {
      const list = await projects.list();
      // The results keep the order of `list`, which lets the index below pair them with their
      // projects. One failed read fails the whole query.
      const channels = await Promise.all(list.map(({ id }) => workChannels.listByProject(id)));
      // `map` makes a new array, so sorting leaves the service's list as it is. The times are
      // compared as text, so '2026-02-01' comes before '2026-01-01'.
      return list
        .map((project, index) => ({ project, channelCount: channels[index]?.length ?? 0 }))
        .sort((a, b) => b.project.audit.updatedAt.localeCompare(a.project.audit.updatedAt));
    },
  });
  return { data: data ?? null, loading: isPending, error, retry: refetch };
}

/**
 * The limit belongs to the key, so lists of different lengths are cached apart.
 */
export function useRecentProjects(limit: number) {
  const { projects } = useServices();
  const revision = ProjectDataRevisionStore((state) => state.revision);
  const { data, isPending, error } = useQuery({
    queryKey: ['home-recents', revision, limit],
    queryFn: async () => recentProjectsFor(await projects.list(), limit),
  });
  return { data: data ?? null, loading: isPending, error };
}

/**
 * Jobs in another status are left out: two queued and one failed give 0 running, 2 queued and 0
 * succeeded.
 */
export function countJobsByStatus(jobs: readonly QueueJob[]) {
  const count = (status: QueueJob['status']) => jobs.filter((job) => job.status === status).length;
  return { running: count('running'), queued: count('queued'), succeeded: count('succeeded') };
}

/**
 * The cover is a background made from the project's name; no picture is loaded.
 */
export function ProjectCoverImage({ project }: { project: Project }) {
  return <div className="quorvel-landscape size-full" style={{ background: avatarGradient(project.name) }} />;
}

/**
 * The whole card is one button, and its label replaces the content for screen readers. An empty
 * description gives way to a translated text.
 */
export function ProjectCard({ project, onOpen }: { project: Project; onOpen(project: Project): void }) {
  const { t } = useTranslation();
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
      />
    </button>
  );
}
