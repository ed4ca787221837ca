import type { PluginStreamEvent } from '../../core/pluginStreamEvent';
import { readPluginBinding } from '../../projects/link/remoteWorkspaces';
import { PluginCategory } from '../../projects/model/pluginDefinition';
import type { QueueJob } from '../../projects/model/queueJob';
import { findOwnMessage, lookUpOutcome } from './channelHistory';
import { endedWithoutResult, type RequestIdentity } from './generationErrors';
import type { GenerationPorts } from './generationJobs';
import type { JobEnding } from './jobRecovery';
import { historyEntriesOf } from './mediaOutputs';
import { PluginStreamEventData } from './serviceReplies';
import { cancelQuestion } from './spriteCuration';

/** Looks for the ends of media jobs in the histories of their channels. Only the request's own message counts. */
export function searchInChannels({
  api,
  projects,
  mediaHistory,
}: Pick<GenerationPorts, 'api' | 'projects' | 'mediaHistory'>) {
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
    /** Nobody was there when the result came: it is saved now, as it would have been then. */
    async keepResult(job: QueueJob): Promise<void> {
      const { projectId, pluginType = '', label, result } = job;
      const request = requestOf(job);
      const message = request && (await findOwnMessage(api, request));
      const [entry] = message ? historyEntriesOf(pluginType, [message]) : [];
      if (!entry) return;
      const category = PluginCategory.parse(pluginType.split('.', 1)[0]);
      const context = { projectId, pluginType, category, pluginName: label };
      const legacy = result?.legacyWorkChannelId;
      await mediaHistory?.archiveEntry(
        typeof legacy === 'string' ? { ...context, legacyWorkChannelId: legacy } : context,
        entry,
      );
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
