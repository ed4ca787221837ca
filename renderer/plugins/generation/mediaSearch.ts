import { ApiError } from '../../core/api/apiError';
import { readPluginBinding } from '../../projects/link/remoteWorkspaces';
import type { GenerationContext } from '../../projects/model/generationContext';
import { serverCategoryOf } from '../../projects/model/pluginDefinition';
import type { QueueJob } from '../../projects/model/queueJob';
import { findOwnMessage, hasEnded } from './channelHistory';
import type { GenerationPorts } from './generationJobs';
import { endOf } from './jobEnding';
import type { JobNews } from './jobRecovery';
import { findRequest, identityOf, isTraced, requestOf } from './jobRequest';
import { historyEntriesOf } from './mediaOutputs';
import { SpriteCurationRequest, type WorkChannelHistoryMessage } from './serviceReplies';
import { cancellationOf, replyOnce } from './spriteCuration';

/** A channel that was deleted, or is another account's, has nothing. */
function unlessClosed(failure: unknown): undefined {
  if (!(failure instanceof ApiError && [403, 404].includes(failure.status))) throw failure;
}

/** Looks for the ends of media jobs in the histories of their channels. Only the request's own message counts. */
export class MediaSearch {
  readonly longestWorkMs = 15 * 60_000;

  constructor(private readonly ports: Pick<GenerationPorts, 'api' | 'projects' | 'mediaHistory' | 'queue'>) {}

  isWanted(job: QueueJob): boolean {
    return job.status === 'result_unconfirmed' && !job.pluginType?.startsWith('three_d.') && isTraced(job);
  }

  async lookUp(job: QueueJob, context: GenerationContext): Promise<JobNews | null> {
    const { api, projects } = this.ports;
    const request = identityOf(job);
    if (!request) return null;
    // Refuses what belongs to another account. The plugin may work in another channel by now: the request's own counts.
    await readPluginBinding(projects, context);
    const message = await findOwnMessage(api, request).catch(unlessClosed);
    const isOver = message && hasEnded(message);
    if (isOver && message.status === 'completed') return this.read(message, context);
    if (isOver) {
      const { status, content: data } = message;
      return { ended: endOf({ status, data, work_channel_id: request.workChannelId }) };
    }
    const { answered = [], ...known } = requestOf(job);
    const asked = SpriteCurationRequest.safeParse(message?.content).data?.interactionId;
    const isNew = asked !== undefined && !answered.includes(asked);
    const openReply = known.openReply ?? (isNew ? cancellationOf(request, asked) : null);
    if (!openReply) {
      return message?.status === 'completed' && answered.length > 0 ? this.findContinuation(job, context) : null;
    }
    // The service would wait for it, and keep the credits, until its patience ends.
    const reply = await replyOnce(api, openReply);
    if (reply && openReply.action === 'cancel') return { ended: { status: 'canceled', errorMessage: undefined } };
    // From now on only the history tells. The answer may have begun a message of its own.
    const requestMessageId = reply?.workChannelMessageId ?? request.workChannelMessageId;
    return { known: { openReply: null, requestMessageId, answered: [...answered, openReply.interactionId] } };
  }

  /** The question was answered, and nobody heard in which message the work goes on. */
  private async findContinuation(job: QueueJob, context: GenerationContext): Promise<JobNews | null> {
    const { requestMessageId: after } = requestOf(job);
    if (after === undefined || job.job.kind !== 'generation') return null;
    const sent = { category: serverCategoryOf(context), after, fields: { prompt: job.job.prompt ?? '' } };
    const found = await findRequest(this.ports, { ...job, result: { ...job.result, sent } });
    if (!found) return null;
    const known = { workChannelId: found.workChannelId, requestMessageId: found.workChannelMessageId };
    return (await this.lookUp({ ...job, result: { ...job.result, ...known } }, context)) ?? { known };
  }

  private async read(message: WorkChannelHistoryMessage, context: GenerationContext): Promise<JobNews | null> {
    const [entry] = historyEntriesOf(context.pluginType, [message]);
    if (!entry) return null;
    // The project may have the entry already, without its files: it knows better what was entered.
    const known = (await this.ports.mediaHistory.listEntries(context)).find(({ id }) => id === entry.id);
    return { made: { kind: 'entry', entry: known ? { ...known, outputs: entry.outputs } : entry } };
  }
}
