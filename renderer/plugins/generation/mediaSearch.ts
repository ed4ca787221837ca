import type { PluginStreamEvent } from '../../core/pluginStreamEvent';
import { readPluginBinding } from '../../projects/link/remoteWorkspaces';
import type { GenerationContext } from '../../projects/model/generationContext';
import type { MediaHistoryEntry } from '../../projects/model/mediaHistory';
import { serverCategoryOf } from '../../projects/model/pluginDefinition';
import type { QueueJob } from '../../projects/model/queueJob';
import { findOwnMessage, hasEnded, hasResult, holdsQuestion } from './channelHistory';
import { isOutcome } from './correlation';
import { GenerationResultUnconfirmed, type RequestIdentity, unlessClosed } from './generationErrors';
import type { GenerationPorts } from './generationJobs';
import { endOf } from './jobEnding';
import type { JobNews } from './jobRecovery';
import { findRequest, identityOf, isTraced, requestOf } from './jobRequest';
import { type OrderNote, resultEntry } from './mediaOutputs';
import type { SentMessage } from './sentRequest';
import { cancellationOf, questionIn, replyOnce } from './spriteCuration';

/** Asks the histories of the channels what has become of requests. */
export class MediaSearch {
  readonly longestWorkMs = 15 * 60_000;

  constructor(private readonly ports: Pick<GenerationPorts, 'api' | 'projects' | 'mediaHistory' | 'queue'>) {}

  isWanted(job: QueueJob): boolean {
    return job.status === 'result_unconfirmed' && !job.pluginType?.startsWith('three_d.') && isTraced(job);
  }

  async lookUp(job: QueueJob, context: GenerationContext): Promise<JobNews | null> {
    const request = identityOf(job);
    if (!request) return null;
    // Refuses what belongs to another account. The plugin may work in another channel by now: the request's own counts.
    await readPluginBinding(this.ports.projects, context);
    const outcome = await this.findOutcome(request).catch(unlessClosed);
    if (!outcome || !isOutcome(outcome.status)) return this.settleQuestion(job, context, request, outcome);
    if (outcome.status !== 'completed') return { ended: endOf(outcome) };
    const entry = await this.readResult(request, outcome, context);
    // The project may have the entry already, without its files: it knows better what was entered.
    const known = (await this.ports.mediaHistory.listEntries(context)).find(({ id }) => id === entry.id);
    return { made: { kind: 'entry', entry: known ? { ...known, outputs: entry.outputs } : entry } };
  }

  /** The end of a request; as news of its work, what the service has only said or asked. null while there is nothing. */
  async findOutcome(request: RequestIdentity): Promise<PluginStreamEvent | null> {
    const own = await findOwnMessage(this.ports.api, request);
    if (!own || !(isOutcome(own.status) || holdsQuestion(own))) return null;
    const { workChannelId: work_channel_id, workChannelMessageId: work_channel_message_id } = request;
    const status = hasEnded(own) ? own.status : 'streaming';
    return { status, work_channel_id, work_channel_message_id, data: own.content };
  }

  /** What a completed request has made. Its event may tell no more than that there is a result: then the history has it. */
  async readResult(
    request: RequestIdentity,
    { data }: PluginStreamEvent,
    order: OrderNote,
  ): Promise<MediaHistoryEntry> {
    const { workChannelId, workChannelMessageId } = request;
    const messageId = workChannelMessageId ?? order.predictionId ?? `${workChannelId}_${Date.now()}`;
    const find = async () => (await findOwnMessage(this.ports.api, request, { orUnnamed: true }))?.content;
    const content = hasResult(data)
      ? data
      : await find().catch((failure: unknown) => {
          console.warn('Could not read the result of a finished generation.', failure);
        });
    // The result is there, and paid for: no failure, but nothing that could be shown now. The list may be late.
    if (!hasResult(content)) throw new GenerationResultUnconfirmed(request);
    return resultEntry(content, String(messageId), order);
  }

  /** `told` is what stands in place of a result. */
  private async settleQuestion(
    job: QueueJob,
    context: GenerationContext,
    request: SentMessage,
    told: PluginStreamEvent | null,
  ): Promise<JobNews | null> {
    const { answered = [], ...known } = requestOf(job);
    const asked = told && questionIn(told)?.interactionId;
    const openReply = known.openReply ?? (asked && !answered.includes(asked) ? cancellationOf(request, asked) : null);
    if (!openReply) return told && answered.length > 0 ? this.findContinuation(job, context) : null;
    // The service would wait for it, and keep the credits, until its patience ends.
    const reply = await replyOnce(this.ports.api, openReply);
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
}
