// Generations of pictures, sounds and models: a request becomes a job here, `awaitOutcome` follows it, `keepResult` saves what
// it has made, and `JobRecovery` finds the results of jobs that the application didn't see end.
import type { ApiClient } from '../../core/api/apiClient';
import { ApiError } from '../../core/api/apiError';
import { lookAgain } from '../../core/lookAgain';
import type { PluginStream } from '../../core/pluginStreamClient';
import type { PluginStreamEvent } from '../../core/pluginStreamEvent';
import { presentAccountId } from '../../core/sessionStore';
import {
  forgetPluginBinding,
  readPluginBinding,
  savePluginBindingWorkspace,
} from '../../projects/link/remoteWorkspaces';
import { sendForProject } from '../../projects/link/sendForProject';
import { type ReadSession, SessionSnapshot } from '../../projects/link/sessionSnapshot';
import { ProjectFolderMissingError } from '../../projects/model/files/projectFolder';
import type { GenerationContext } from '../../projects/model/generationContext';
import type { MediaHistory } from '../../projects/model/mediaHistory';
import { serverCategoryOf } from '../../projects/model/pluginDefinition';
import type { ProjectSync } from '../../projects/model/projectServices';
import type { QueueJob } from '../../projects/model/queueJob';
import type { JsonMap } from '../../projects/model/recordValues';
import type { JobQueue, ProjectRepository } from '../../projects/model/repositories';
import { createGenerationJob, saveJobAndNotify } from '../../projects/results/queueJobs';
import { isChannelDeleted } from './channelHistory';
import { isOutcome } from './correlation';
import { GenerationResultUnconfirmed, OutcomeUnknown, type RequestIdentity } from './generationErrors';
import { afterFailure, afterKeeping, withServerProject } from './jobEnding';
import { findRequest, requestOf, withNotes } from './jobRequest';
import { type Kept, keepResult, type Made, noteArrival } from './keepResult';
import { newestMessageId, type SentRequest, sendOnce } from './sentRequest';
import type { PluginRequestAccepted } from './serviceReplies';
import { StreamLog } from './streamLog';

/** What the services that generate are built from. */
export interface GenerationPorts {
  api: ApiClient;
  stream: PluginStream;
  queue: JobQueue;
  projects: Pick<ProjectRepository, 'getById' | 'save'>;
  projectSync?: Pick<ProjectSync, 'ensureProjectLinked' | 'linkAnew'>;
  /** Where results are saved. */
  mediaHistory: Pick<MediaHistory, 'listEntries' | 'archiveEntry' | 'appendOutput' | 'makeOwn'>;
  session: ReadSession;
  onQueueChanged(): void;
  onProjectsChanged(): void;
}

interface JobTexts {
  prompt: string;
  /** Instead of the plugin's name. */
  label?: string;
}

/** A request that is ready to leave. */
interface PreparedRequest {
  post(): Promise<PluginRequestAccepted>;
  trace: Trace | null;
}

/** Finds the request in the service's history when the answer to it is lost. */
interface Trace {
  /** Kept in the job before the request leaves. */
  note: JsonMap;
  find(): Promise<PluginRequestAccepted | null>;
}

/**
 * Takes every generation from the press of the button to its place in the project: a record on the disk, the request, what
 * the service tells of it, and the result in the folder and in the history. Only then has the job succeeded.
 */
export class GenerationJobs {
  /** The project of each job. */
  private readonly running = new Map<string, string>();

  constructor(private readonly ports: GenerationPorts) {}

  /** Whether a `RunningJob` awaits its outcome: then `JobRecovery` must leave it alone. */
  isRunning(jobId: string): boolean {
    return this.running.has(jobId);
  }

  isBusy(projectId: string): boolean {
    return [...this.running.values()].includes(projectId);
  }

  /**
   * The operation sends the request, follows it to its end, and gives what was made. Before the request, a job that can't be
   * stored stops everything. Afterwards it stops nothing: the result is paid for. It is saved while people go on; `kept`
   * tells how that has ended.
   */
  async run<Result extends { made: Made }>(
    context: GenerationContext,
    { prompt, label }: JobTexts,
    operation: (job: RunningJob) => Promise<Result>,
  ): Promise<Result & { kept: Promise<Kept> }> {
    const { queue, onQueueChanged, stream, projects } = this.ports;
    const session = new SessionSnapshot(this.ports.session);
    // A result of a project that can't be reached would belong to no project at all.
    if (!(await projects.getById(context.projectId))) throw new ProjectFolderMissingError();
    const { legacyWorkChannelId } = context;
    const created = {
      ...createGenerationJob(context, prompt),
      ...(label && { label }),
      ...(legacyWorkChannelId && { result: { legacyWorkChannelId } }),
    };
    const stored = await saveJobAndNotify(queue, created, onQueueChanged);
    const job = new RunningJob(this.ports, context, session, stored);
    this.running.set(stored.id, stored.projectId);
    try {
      await stream.ensureStarted();
      const result = await operation(job);
      const kept = job.keep(result.made).finally(() => this.running.delete(stored.id));
      noteArrival(result.made, kept);
      return { ...result, kept };
    } catch (failure) {
      if (failure instanceof OutcomeUnknown) failure.jobId = stored.id;
      await job.end(afterFailure(job.record, failure));
      this.running.delete(stored.id);
      throw failure;
    } finally {
      job.log.close();
    }
  }
}

export class RunningJob {
  /** Begins before the request is sent. */
  readonly log: StreamLog;
  private hasEnded = false;
  /** How many events the progress knows of, without those before the service took the request. */
  private followed = 0;

  constructor(
    private readonly ports: GenerationPorts,
    private readonly context: GenerationContext,
    /** Of the account that has asked for it: nobody else may pay for it. */
    private readonly session: SessionSnapshot,
    public record: QueueJob,
  ) {
    this.log = new StreamLog(ports.stream);
  }

  /** Whether the account that began it is signed in. The service tells others nothing of it. */
  isOwnerHere(): boolean {
    return this.ports.session().accountId === presentAccountId(this.session.accountId);
  }

  /**
   * Sends the request once for the project's side on the server. What it was answered with is kept: the plugin's work
   * channel, and the request's ids, by which the next start finds a result that comes when the application is gone.
   */
  async send(prepare: (remoteProjectId: number | null) => Promise<PreparedRequest>): Promise<PluginRequestAccepted> {
    const sendOnceMore = async (refusal: unknown) => {
      if (!(await this.leaveDeletedChannel(refusal))) throw refusal;
      return this.sendTo(prepare);
    };
    const accepted = await this.sendTo(prepare).catch(sendOnceMore);
    await this.accepted(accepted);
    return accepted;
  }

  private sendTo(
    prepare: (remoteProjectId: number | null) => Promise<PreparedRequest>,
  ): Promise<PluginRequestAccepted> {
    return sendForProject(this.ports.projectSync, this.context.projectId, async (remoteProjectId) => {
      const { post, trace } = await prepare(remoteProjectId);
      if (trace) await this.remember({ ...trace.note, ...(remoteProjectId !== null && { remoteProjectId }) });
      this.session.assertActive();
      if (!trace) return sendOnce(post, undefined);
      return sendOnce(post, {
        find: async () => (this.isOwnerHere() ? trace.find() : null),
        // Work that isn't listed while it runs is so from its end on.
        onNews: (look) => this.log.stream.subscribe(({ status }) => isOutcome(status) && look()),
      });
    });
  }

  /** Whether the plugin's channel was deleted elsewhere: it would refuse every request. The next one opens another. */
  private async leaveDeletedChannel(refusal: unknown): Promise<boolean> {
    if (!(refusal instanceof ApiError && refusal.status === 404)) return false;
    const { api, projects, mediaHistory, onProjectsChanged } = this.ports;
    const { projectId, pluginType } = this.context;
    const workChannelId = (await readPluginBinding(projects, this.context))?.remoteWorkspaceId;
    if (workChannelId === undefined) return false;
    if (!(await isChannelDeleted(api, workChannelId))) return false;
    // The service lists none of its results any more.
    await mediaHistory.makeOwn(projectId, pluginType);
    await forgetPluginBinding(projects, this.context, workChannelId, onProjectsChanged);
    return true;
  }

  /** Finds the message that the request becomes by these fields of its content. */
  async traceMessage(remoteProjectId: number | null, fields: SentRequest['fields']): Promise<Trace | null> {
    const after = remoteProjectId === null ? null : await this.findNewestMessageId(remoteProjectId);
    if (after === null) return null;
    const category = serverCategoryOf(this.context);
    return { note: { sent: { category, after, fields } }, find: () => findRequest(this.ports, this.record) };
  }

  /** The newest message before the request is sent; null where the service has no history. */
  async findNewestMessageId(remoteProjectId: number): Promise<number | null> {
    const category = serverCategoryOf(this.context);
    return newestMessageId(this.ports.api, remoteProjectId, category).catch((failure: unknown) => {
      if (!(failure instanceof ApiError) || failure.status === 404) return null;
      // The service is out of reach, or down behind its gateway: the request might arrive without its answer, and nobody would
      // find what was paid for.
      if ([0, 502, 503].includes(failure.status) && failure.code !== 'TIMEOUT') throw failure;
      return this.newestKnownMessageId();
    });
  }

  private async newestKnownMessageId(): Promise<number> {
    const jobs = await this.ports.queue.listByProject(this.context.projectId);
    return Math.max(0, ...jobs.map((job) => requestOf(job).requestMessageId ?? 0));
  }

  /** With the message that the request became. Where the reply named none, it is looked for by what was sent. */
  async identify<Request extends RequestIdentity>(request: Request): Promise<Request> {
    if (request.workChannelMessageId != null) return request;
    return { ...request, ...(await findRequest(this.ports, this.record)) };
  }

  /**
   * The request's end. Where the reply named no message, no event can be told to be the request's, until the history says
   * which it is.
   */
  async follow<Request extends RequestIdentity>(
    accepted: Request,
    toEnd: (request: Request) => Promise<PluginStreamEvent>,
  ): Promise<PluginStreamEvent> {
    const outcome = await toEnd(accepted).catch(async (failure: unknown) => {
      if (!(failure instanceof GenerationResultUnconfirmed && failure.identity.workChannelMessageId == null))
        throw failure;
      const known = await this.identify(accepted).catch(() => accepted);
      if (known.workChannelMessageId == null) throw failure;
      return toEnd(known);
    });
    const { work_channel_message_id: requestMessageId } = outcome;
    // Else a later request whose answer is lost could take this message for its own.
    if (requestMessageId != null && requestMessageId !== requestOf(this.record).requestMessageId) {
      await this.remember({ requestMessageId });
    }
    return outcome;
  }

  /** What a completed request has made. Where its event didn't bring that, the list that has it may be late. */
  async readResult<Result>(read: () => Promise<Result>): Promise<Result> {
    return read().catch(async (failure: unknown) => {
      if (!(failure instanceof GenerationResultUnconfirmed)) throw failure;
      const found = await lookAgain(async () => (this.isOwnerHere() ? read() : null));
      if (!found) throw failure;
      return found;
    });
  }

  /** Raises the progress by 5 percent for each event of the channel, to 90 at the most. */
  followProgress(): void {
    for (const { status } of this.log.events.slice(this.followed)) {
      const progress = Math.min(90, this.record.progress + 5);
      if (status === 'streaming' && progress > this.record.progress) void this.update({ progress });
    }
    this.followed = this.log.events.length;
  }

  /** Saves the result. With that the job has succeeded, unless its owner has gone: then it is saved when they are back. */
  async keep(made: Made): Promise<Kept> {
    if (made.kind === 'entry') await this.remember({ madeAt: made.entry.createdAt });
    const kept = this.isOwnerHere()
      ? await keepResult(this.ports.mediaHistory, this.context, withServerProject(this.record, made))
      : ({ isKept: false, failure: null, willRetry: true } as const);
    await this.end(afterKeeping(this.record, made, kept));
    return kept;
  }

  /** Stores what `JobRecovery` needs after a restart. */
  async remember(more: JsonMap): Promise<void> {
    await this.update({ result: withNotes(this.record.result, more) });
  }

  async end(ended: QueueJob): Promise<void> {
    const stored = this.update(ended);
    this.hasEnded = true;
    await stored;
  }

  private async accepted({ workChannelId, workChannelMessageId, asyncJobId }: PluginRequestAccepted): Promise<void> {
    const { projects, onProjectsChanged } = this.ports;
    const { accountId } = this.session;
    this.log.keepOnly(workChannelId);
    const isJob = this.context.category === 'three_d' && asyncJobId && accountId !== null && this.session.isCurrent();
    const result = withNotes(this.record.result, {
      workChannelId,
      ...(workChannelMessageId != null && { requestMessageId: workChannelMessageId }),
    });
    const remoteThreeD = isJob ? { asyncJobId, workChannelId, workChannelMessageId, accountId } : undefined;
    const { remoteProjectId } = requestOf(this.record);
    const bind = () =>
      savePluginBindingWorkspace(projects, this.context, workChannelId, onProjectsChanged, remoteProjectId);
    // At once: an application that ends now must leave as much as it can.
    await Promise.all([this.update({ status: 'running', progress: 10, result, remoteThreeD }), this.bestEffort(bind)]);
  }

  /** Best effort: never fails, since the service goes on without it. */
  private async update(changes: Partial<QueueJob>): Promise<void> {
    if (this.hasEnded) return;
    this.record = { ...this.record, ...changes };
    await this.bestEffort(() => saveJobAndNotify(this.ports.queue, this.record, this.ports.onQueueChanged));
  }

  private async bestEffort(write: () => Promise<unknown>): Promise<void> {
    try {
      await write();
    } catch (error) {
      console.warn('Could not record the state of a generation; it goes on.', error);
    }
  }
}
