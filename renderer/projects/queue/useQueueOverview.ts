import { useQueryClient } from '@tanstack/react-query';
import { useMemo } from 'react';
import { type AppServices, useServices } from '../../core/services';
import { useLegacyAsyncData } from '../../core/useLegacyAsyncData';
import type { Project } from '../model/project';
import type { QueueJob } from '../model/queueJob';
import { ProjectDataRevisionStore, queueRevisionStore } from '../model/revisionStores';
import { usePluginMetadata } from '../model/usePluginMetadata';
import { readLocalProjects } from '../screens/lists/localProjectsQuery';
import { countJobsByStatus, type JobStatusCounts, sortJobsByUpdatedAt } from './jobList';

export interface QueueRow {
  job: QueueJob;
  projectName: string;
  /** null when nobody knows which plugin the job belongs to. */
  pluginType: string | null;
  /** The catalogue's name of it. */
  pluginName?: string;
}

interface QueueOverview {
  data: { items: QueueRow[]; summary: JobStatusCounts } | null;
  loading: boolean;
  error: Error | null;
}

/** The jobs of all projects, newest first. They are read again with every change of a job or a project. */
export function useQueueOverview(): QueueOverview {
  const services = useServices();
  const queries = useQueryClient();
  const { data: plugins, scope } = usePluginMetadata();
  const projectRevision = ProjectDataRevisionStore((state) => state.revision);
  const queueRevision = queueRevisionStore((state) => state.revision);
  const {
    data: rows,
    loading,
    error,
  } = useLegacyAsyncData(async () => {
    const projects = await readLocalProjects(queries, services.projects, projectRevision);
    return readRows(projects, services);
  }, [scope, projectRevision, queueRevision]);

  const data = useMemo(() => {
    if (!rows) return null;
    const names = new Map(plugins?.map(({ pluginType, displayName }) => [pluginType, displayName]));
    return {
      items: rows.map((row) => ({ ...row, pluginName: names.get(row.pluginType ?? '') })),
      summary: countJobsByStatus(rows.map(({ job }) => job)),
    };
  }, [rows, plugins]);
  return { data, loading, error };
}

async function readRows(
  projects: readonly Project[],
  { workChannels, queue }: Pick<AppServices, 'workChannels' | 'queue'>,
): Promise<QueueRow[]> {
  const jobs = sortJobsByUpdatedAt((await Promise.all(projects.map(({ id }) => queue.listByProject(id)))).flat());

  // Only legacy jobs name their plugin by a work channel, so the channels of few projects are needed.
  const withOldJobs = new Set(jobs.filter((job) => !job.pluginType && job.legacyWorkChannelId).map(projectIdOf));
  const channels = (await Promise.all([...withOldJobs].map((id) => workChannels.listByProject(id)))).flat();

  const projectNames = new Map(projects.map(({ id, name }) => [id, name]));
  const channelTypes = new Map(channels.map(({ id, pluginType }) => [id, pluginType]));
  return jobs.map((job) => ({
    job,
    projectName: projectNames.get(job.projectId) ?? 'Unknown project',
    pluginType: job.pluginType ?? channelTypes.get(job.legacyWorkChannelId ?? '') ?? null,
  }));
}

const projectIdOf = ({ projectId }: QueueJob) => projectId;
