import { z } from 'zod';
import { optionalField } from '../../core/api/optionalField';
import type { PluginStreamEvent } from '../../core/pluginStreamEvent';
import { presentAccountId } from '../../core/sessionStore';
import type { MediaHistoryEntry } from '../../projects/model/mediaHistory';
import type { QueueJob } from '../../projects/model/queueJob';
import { findAnswer, findOwnMessage, listMessagesDownTo, messageIdOf } from '../generation/channelHistory';
import { isOutcome } from '../generation/correlation';
import { GenerationResultUnconfirmed, type RequestIdentity } from '../generation/generationErrors';
import type { GenerationPorts } from '../generation/generationJobs';
import { endOf } from '../generation/jobEnding';
import type { JobNews } from '../generation/jobRecovery';
import { identityOf, isTraced } from '../generation/jobRequest';
import type { Made } from '../generation/keepResult';
import type { WorkChannelHistoryMessage } from '../generation/serviceReplies';
import {
  ModelNote,
  ModelPart,
  modelEntry,
  modelEntryId,
  modelOutput,
  type PartState,
  stateOfPart,
  tellsOfPart,
} from './modelFiles';
import { ThreeDHistoryContent } from './threeDRecords';

const ThreeDJobStatus = z.object({
  asyncJobId: z.string().min(1),
  jobStatus: z.string(),
  workChannelId: z.int(),
  workChannelMessageId: z.int(),
  failureCode: optionalField(z.string()),
  failureStage: optionalField(z.string()),
});

/** Jobs with any other status are still running. */
const JOB_OUTCOMES: ReadonlyMap<string, string> = new Map([
  ['completed', 'completed'],
  ['succeeded', 'completed'],
  ['failed', 'failed'],
  ['cancelled', 'cancelled'],
  ['canceled', 'cancelled'],
]);

export const THREE_D_PATH = '/plugins/3d-generator';

/** An operation as the service has taken it. */
interface Operation extends RequestIdentity {
  asyncJobId?: string | null;
  /** Absent for one that makes a new model. */
  part?: ModelPart;
}

interface KnownState extends PartState {
  /** Of the message that tells it. */
  messageId: number | null;
  content: ThreeDHistoryContent;
  /** The model that a part belongs to. */
  model?: MediaHistoryEntry;
}

function stateOf(message: WorkChannelHistoryMessage): KnownState {
  const content = ThreeDHistoryContent.parse(message.content);
  const { result, error } = content;
  return { status: message.status, url: result || null, error, messageId: messageIdOf(message) ?? null, content };
}

/** Whether the project keeps it as well. Only the service's history has animations, and their files. */
const isKept = ({ animation }: ModelPart) => animation === undefined;

/** Asks the service what has become of operations on models. */
export class ModelSearch {
  readonly longestWorkMs = 30 * 60_000;

  constructor(private readonly ports: Pick<GenerationPorts, 'api' | 'session'>) {}

  isWanted({ remoteThreeD, pluginType, ...job }: QueueJob, accountId: string): boolean {
    if (remoteThreeD) return presentAccountId(remoteThreeD.accountId) === accountId;
    return job.status === 'result_unconfirmed' && pluginType?.startsWith('three_d.') === true && isTraced(job);
  }

  async lookUp(job: QueueJob): Promise<JobNews | null> {
    const identity = job.remoteThreeD ?? identityOf(job);
    if (!identity) return null;
    const part = ModelPart.optional().catch(undefined).parse(job.result?.part);
    const operation: Operation = { ...identity, part };
    const outcome = await this.findOutcome(operation);
    if (!outcome) return null;
    if (outcome.status !== 'completed') return { ended: endOf(outcome, '3D operation') };
    if (part && !isKept(part)) return { made: { kind: 'nothing' } };
    // The reply may have named no message.
    const workChannelMessageId = outcome.work_channel_message_id ?? identity.workChannelMessageId;
    const unknown = { prompt: job.label, referenceCount: 0, creditCost: 0 };
    const note = ModelNote.catch(unknown).parse(job.result?.order);
    const { made } = await this.readResult({ ...operation, workChannelMessageId }, null, note);
    return { made, known: { requestMessageId: workChannelMessageId ?? undefined } };
  }

  /** The end of an operation; null while it runs, and when the answer is about another one. */
  findOutcome(operation: Operation): Promise<PluginStreamEvent | null> {
    return operation.asyncJobId ? this.askForJob(operation.asyncJobId, operation) : this.readOutcome(operation);
  }

  /**
   * What a completed operation has made, as the history tells it; where that is late, by the address that the event of its end
   * may have brought. Without either the result is looked for again.
   */
  async readResult(
    operation: Operation,
    told: string | null,
    note: ModelNote,
  ): Promise<{ resultUrl: string; made: Made }> {
    const { part, workChannelMessageId } = operation;
    const known = await this.readState(operation).catch((failure: unknown) => {
      console.warn('Could not read what the history tells of a model.', failure);
      return null;
    });
    const resultUrl = known?.url ?? told;
    // The list may be late.
    if (resultUrl === null) throw new GenerationResultUnconfirmed(operation);
    const id = workChannelMessageId ?? part?.of ?? Date.now();
    if (!part) return { resultUrl, made: { kind: 'entry', entry: modelEntry(id, resultUrl, known?.content, note) } };
    if (!isKept(part)) return { resultUrl, made: { kind: 'nothing' } };
    const { of: source, format, name = `model_${source}` } = part;
    const output = modelOutput(id, `${name}.${format}`, resultUrl, `_${format}`);
    return { resultUrl, made: { kind: 'file', entryId: modelEntryId(source), output, entry: known?.model } };
  }

  /** What the history tells of an operation; null while that is nothing. */
  async readState(operation: Operation): Promise<KnownState | null> {
    const { part } = operation;
    if (part) return this.readPart(operation, part);
    const message = await findOwnMessage(this.ports.api, operation);
    return message ? stateOf(message) : null;
  }

  /** The service writes it into the message of the model, or into one of its own, which its reply may not have named. */
  private async readPart(
    { workChannelId, workChannelMessageId }: Operation,
    part: ModelPart,
  ): Promise<KnownState | null> {
    const listed = await listMessagesDownTo(this.ports.api, workChannelId, part.of);
    const messages = listed.filter(({ role }) => role === 'assistant');
    const find = (id: number) => findAnswer(messages.filter((message) => messageIdOf(message) === id));

    const source = find(part.of);
    const content = ThreeDHistoryContent.parse(source?.content);
    const written = stateOfPart(content, part);
    const { after = Number.POSITIVE_INFINITY } = part;
    const looksLikeIt = (message: WorkChannelHistoryMessage) =>
      (messageIdOf(message) ?? 0) > after && tellsOfPart(stateOf(message).content, part);
    const isNamed = workChannelMessageId != null && workChannelMessageId !== part.of;
    const message = isNamed ? find(workChannelMessageId) : messages.findLast(looksLikeIt);
    const own = message ? stateOf(message) : null;
    const state = (isNamed && own?.url && own) || (written && { ...written, messageId: part.of, content }) || own;
    if (!state) return null;
    const note = { prompt: content.mode, referenceCount: 0, creditCost: 0 };
    const model = source && content.result && modelEntry(part.of, content.result, content, note);
    return { ...state, ...(model && { model: { ...model, createdAt: source.createdAt } }) };
  }

  /** The channel's history can't tell of a job: work on a model may be written into its message, which was completed before. */
  private async askForJob(asyncJobId: string, operation: Operation): Promise<PluginStreamEvent | null> {
    const { api, session } = this.ports;
    const { workChannelId, workChannelMessageId } = operation;
    const { sessionEpoch } = session();
    const found = await api.get(`${THREE_D_PATH}/jobs/${encodeURIComponent(asyncJobId)}`, ThreeDJobStatus);
    const isSame =
      found.asyncJobId === asyncJobId &&
      found.workChannelId === workChannelId &&
      (workChannelMessageId == null || found.workChannelMessageId === workChannelMessageId);
    const status = JOB_OUTCOMES.get(found.jobStatus);
    if (!isSame || !status || session().sessionEpoch !== sessionEpoch) return null;
    // Only the history says why. The reply may have named no message.
    const told = { ...operation, workChannelMessageId: found.workChannelMessageId };
    const state = status === 'failed' ? await this.readState(told).catch(() => null) : null;
    const data = { error: state?.error };
    return { status, work_channel_id: workChannelId, work_channel_message_id: found.workChannelMessageId, data };
  }

  private async readOutcome(operation: Operation): Promise<PluginStreamEvent | null> {
    const { workChannelId } = operation;
    const state = await this.readState(operation);
    // Whatever else is said under its number ends nothing.
    if (!state || !isOutcome(state.status) || (state.status === 'completed' && !state.url)) return null;
    const { status, error, messageId } = state;
    return { status, work_channel_id: workChannelId, work_channel_message_id: messageId, data: { error } };
  }
}
