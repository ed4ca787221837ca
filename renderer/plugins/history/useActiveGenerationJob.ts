import { useServices } from '../../core/services';
import { useLegacyAsyncData } from '../../core/useLegacyAsyncData';
import type { QueueJob } from '../../projects/model/queueJob';
import { queueRevisionStore } from '../../projects/model/revisionStores';

/** The job that works for a project's plugin now. */
export function useActiveGenerationJob(projectId: string, pluginType: string): QueueJob | null {
  const { queue } = useServices();
  const revision = queueRevisionStore((state) => state.revision);
  const { data } = useLegacyAsyncData(async () => {
    const jobs = await queue.listByProject(projectId);
    return jobs.find((job) => job.pluginType === pluginType && (job.status === 'running' || job.status === 'queued'));
  }, [queue, projectId, pluginType, revision]);
  // Stale data of another plugin is ignored until this one's job is looked up.
  return data?.projectId === projectId && data.pluginType === pluginType ? data : null;
}
