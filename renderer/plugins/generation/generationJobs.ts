import type { ApiClient } from '../../core/api/apiClient';
import { ApiError } from '../../core/api/apiError';
import type { PluginStream } from '../../core/pluginStreamClient';
import { savePluginBindingWorkspace } from '../../projects/link/remoteWorkspaces';
import { type ReadSession, SessionSnapshot } from '../../projects/link/sessionSnapshot';
import { ProjectFolderMissingError } from '../../projects/model/files/projectFolder';
import type { GenerationContext } from '../../projects/model/generationContext';
import type { MediaHistory } from '../../projects/model/mediaHistory';
import type { ProjectSync } from '../../projects/model/projectServices';
import type { QueueJob } from '../../projects/model/queueJob';
import type { JobQueue, ProjectRepository } from '../../projects/model/repositories';
import { createGenerationJob, markResultUnconfirmed, saveJobAndNotify } from '../../projects/results/queueJobs';
import { GenerationResultUnconfirmed, type RequestIdentity, SpriteGenerationCancelled } from './generationErrors';
import { StreamLog } from './streamLog';

/** What the services that generate are built from. */
export interface GenerationPorts {
  api: ApiClient;
  stream: PluginStream;
  queue: JobQueue;
  projects: Pick<ProjectRepository, 'getById' | 'save'>;
  projectSync?: Pick<ProjectSync, 'ensureProjectLinked'>;
  /** Where results are saved that came while nobody followed them. */
  mediaHistory?: Pick<MediaHistory, 'archiveEntry'>;
  session: ReadSession;
  onQueueChanged(): void;
  onProjectsChanged(): void;
}

interface JobTexts {
  prompt: string;
  /** Instead of the plugin's name. */
  label?: string;
}

type Ports = Omit<GenerationPorts, 'api' | 'projectSync' | 'mediaHistory'>;

/** Follows requests to the service, each as a job of the queue from its beginning to its end. */
export class GenerationJobs {
  private readonly running = new Set<string>();

  constructor(private readonly ports: Ports) {}

  /** Whether the job is followed now; a look back must leave it alone. */
  isRunning(jobId: string): boolean {
    return this.running.has(jobId);
  }

  /**
   * The operation sends the request, calls `accepted` as soon as the service has taken it, and gives the result. Before
   * that, a job that can't be stored stops everything. Afterwards it stops nothing: the result is paid for.
   */
  async run<T>(
    context: GenerationContext,
    { prompt, label }: JobTexts,
    operation: (job: RunningJob) => Promise<{ value: T; url?: string | null }>,
  ): Promise<T> {
    const { queue, onQueueChanged, stream, projects } = this.ports;
    const session = new SessionSnapshot(this.ports.session);
    // A result of a project that can't be reached would belong to no project at all.
    if (!(await projects.getById(context.projectId))) throw new ProjectFolderMissingError();
    const created = createGenerationJob(context, prompt);
    const stored = await saveJobAndNotify(queue, { ...created, ...(label && { label }) }, onQueueChanged);
    const job = new RunningJob(this.ports, context, session, stored);
    this.running.add(stored.id);
    try {
      await stream.ensureStarted();
      const { value, url } = await operation(job);
      await job.end({ status: 'succeeded', progress: 100, result: url ? { url } : undefined });
      return value;
    } catch (failure) {
      await job.end(endingOf(failure, job.record));
      throw failure;
    } finally {
      job.log.close();
      this.running.delete(stored.id);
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
    private readonly ports: Ports,
    private readonly context: GenerationContext,
    /** Of the account that has asked for it. Nobody else may pay for it, so ask it before anything is sent. */
    readonly session: SessionSnapshot,
    public record: QueueJob,
  ) {
    this.log = new StreamLog(ports.stream);
  }

  /** Whether the service would answer questions about the request: it tells other accounts nothing. */
  isOwnerHere(): boolean {
    return this.ports.session().accountId === this.session.accountId;
  }

  /**
   * Keeps what the service has answered: the plugin's work channel, and the request's ids, by which the next start finds a
   * result that comes when the application is gone.
   */
  async accepted(
    { workChannelId, workChannelMessageId }: RequestIdentity,
    more: Pick<QueueJob, 'remoteThreeD'> = {},
  ): Promise<void> {
    const { projects, onProjectsChanged } = this.ports;
    this.log.keepOnly(workChannelId);
    this.followed = this.log.events.length;
    const { legacyWorkChannelId } = this.context;
    const ids = {
      workChannelId,
      ...(workChannelMessageId != null && { requestMessageId: workChannelMessageId }),
      ...(legacyWorkChannelId && { legacyWorkChannelId }),
    };
    // At once: an application that ends now must leave as much as it can.
    await Promise.all([
      this.update({ status: 'running', progress: 10, result: ids, ...more }),
      this.bestEffort(() => savePluginBindingWorkspace(projects, this.context, workChannelId, onProjectsChanged)),
    ]);
  }

  /** Every sign of life of the channel counts a little, up to where only the end is missing. */
  followProgress(): void {
    for (const { status } of this.log.events.slice(this.followed)) {
      const progress = Math.min(90, this.record.progress + 5);
      if (status === 'streaming' && progress > this.record.progress) void this.update({ progress });
    }
    this.followed = this.log.events.length;
  }

  /** Never fails: what the service does goes on without it. */
  async update(changes: Partial<QueueJob>): Promise<void> {
    if (this.hasEnded) return;
    this.record = { ...this.record, ...changes };
    await this.bestEffort(() => saveJobAndNotify(this.ports.queue, this.record, this.ports.onQueueChanged));
  }

  async end(changes: Partial<QueueJob>): Promise<void> {
    const ended = this.update(changes);
    this.hasEnded = true;
    await ended;
  }

  private async bestEffort(write: () => Promise<unknown>): Promise<void> {
    try {
      await write();
    } catch (error) {
      console.warn('Could not record the state of a generation; it goes on.', error);
    }
  }
}

function endingOf(failure: unknown, job: QueueJob): Partial<QueueJob> {
  if (failure instanceof GenerationResultUnconfirmed) {
    const marked = markResultUnconfirmed(job, failure);
    return { ...marked, result: { ...job.result, ...marked.result } };
  }
  if (failure instanceof SpriteGenerationCancelled) return { status: 'canceled' };
  return { status: 'failed', errorMessage: describeFailure(failure) };
}

function describeFailure(failure: unknown): string {
  const message = failure instanceof Error ? failure.message : String(failure);
  const body = failure instanceof ApiError ? failure.body : null;
  if (!body) return message;
  return `${message} — ${typeof body === 'string' ? body : JSON.stringify(body)}`;
}
