import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { workspaceTabOf, workspaceTabOfPluginType } from '../../core/routes/workspaceTabs';
import { useServices } from '../../core/services';
import type { QueueJob } from '../../projects/model/queueJob';
import { queueRevisionStore } from '../../projects/model/revisionStores';
import { mediaEntryId } from '../generation/mediaOutputs';
import { isLookedFor, listOwnJobs, openJobEntry } from '../generation/openJobs';
import type { ProjectPluginContext } from '../workspaces/projectPluginContext';
import type { ServerHistoryItem } from './mergeHistory';

const NOTHING: readonly ServerHistoryItem[] = [];

/** What the other plugins of a tab are making now, as their histories will list it. */
export function useOtherWork({ projectId, pluginType, category }: ProjectPluginContext): readonly ServerHistoryItem[] {
  const services = useServices();
  const revision = queueRevisionStore((state) => state.revision);
  const listOthers = (jobs: readonly QueueJob[]) =>
    jobs.flatMap((job): ServerHistoryItem | [] => {
      const { pluginType: maker = pluginType, status, label: pluginTitle } = job;
      const isOpen = status === 'running' || status === 'queued' || isLookedFor(job);
      const isHere = job.projectId === projectId && workspaceTabOfPluginType(maker) === workspaceTabOf(category);
      if (!isOpen || !isHere || maker === pluginType) return [];
      return { pluginType: maker, pluginTitle, entry: openJobEntry(job, mediaEntryId) };
    });
  const { data = NOTHING } = useQuery({
    queryKey: ['other-work', projectId, revision],
    queryFn: () => listOwnJobs(services, projectId),
    placeholderData: keepPreviousData,
    gcTime: 0,
    // The list stays the same while only the progress changes.
    select: listOthers,
  });
  return data;
}
