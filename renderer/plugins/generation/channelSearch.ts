import type { PluginStreamEvent } from '../../core/pluginStreamEvent';
import { readPluginBinding } from '../../projects/link/remoteWorkspaces';
import type { QueueJob } from '../../projects/model/queueJob';
import { lookUpOutcome } from './channelHistory';
import { endedWithoutResult, type RequestIdentity } from './generationErrors';
import type { GenerationPorts } from './generationJobs';
import type { JobEnding } from './jobRecovery';
import { PluginStreamEventData } from './serviceReplies';
import { cancelQuestion } from './spriteCuration';

/**
 * Looks for the ends of media jobs in the histories of their channels. Only the request's own message counts. The result
 * itself stands in the plugin's history, where it is offered like any other.
 */
export function searchInChannels({ api, projects }: Pick<GenerationPorts, 'api' | 'projects'>) {
  return {
    isWanted: (job: QueueJob) =>
      job.status === 'result_unconfirmed' && !job.pluginType?.startsWith('three_d.') && requestOf(job) !== null,
    async lookUp(job: QueueJob): Promise<JobEnding | null> {
      const { projectId, pluginType } = job;
      const request = requestOf(job);
      if (!pluginType || !request) return null;
      // Refuses what belongs to another account.
      const binding = await readPluginBinding(projects, { projectId, pluginType });
      // The plugin may work in another channel by now. None is known after an end between the two.
      if (binding && binding.remoteWorkspaceId !== request.workChannelId) return null;
      const outcome = await lookUpOutcome(api, request);
      if (outcome) return endingOf(job, outcome);
      const openQuestion = job.result?.openQuestion;
      if (typeof openQuestion !== 'string') return null;
      // Whoever was asked is gone, and the service would wait, and keep the credits, until its patience ends.
      await cancelQuestion(api, request, openQuestion);
      return { status: 'canceled', errorMessage: undefined };
    },
  };
}

/** What the job has kept of its request. */
function requestOf({ result }: QueueJob): RequestIdentity | null {
  const { workChannelId, requestMessageId } = result ?? {};
  return typeof workChannelId === 'number' && typeof requestMessageId === 'number'
    ? { workChannelId, workChannelMessageId: requestMessageId }
    : null;
}

function endingOf({ pluginType, result }: QueueJob, outcome: PluginStreamEvent): JobEnding | null {
  const { status, data, work_channel_id } = outcome;
  if (status === 'cancelled') return { status: 'canceled', errorMessage: undefined };
  if (status !== 'completed') return { status: 'failed', errorMessage: endedWithoutResult(status, work_channel_id) };
  const made = PluginStreamEventData.safeParse(data).data?.result;
  if (!made) return null;
  // The result of a sound code is its program.
  const known = pluginType === 'sound.code' ? result : { ...result, url: made };
  return { status: 'succeeded', progress: 100, errorMessage: undefined, result: known };
}
