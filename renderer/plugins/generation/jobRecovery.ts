import { SessionSnapshot } from '../../projects/link/sessionSnapshot';
import type { GenerationContext } from '../../projects/model/generationContext';
import { PluginCategory } from '../../projects/model/pluginDefinition';
import type { QueueJob } from '../../projects/model/queueJob';
import { INTERRUPTED, saveJobAndNotify } from '../../projects/results/queueJobs';
import type { GenerationJobs, GenerationPorts } from './generationJobs';
import { afterKeeping } from './jobEnding';
import { findRequest, requestOf } from './jobRequest';
import { keepResult, type Made } from './keepResult';

/** No generation takes longer. An older job is asked for once, and then left as it is until the next start. */
const LONGEST_RUN_MS = 24 * 3_600_000;
/** What the service hasn't taken by then, it has never got. */
const LONGEST_WAY_MS = 15 * 60_000;

/** What a search has found out: how the job has ended, what it has made, or that the service has never got it. */
export type JobNews = { ended: Pick<QueueJob, 'status' | 'errorMessage'> } | { made: Made } | { isUntaken: true };

interface Search {
  /** Whether the job waits for what this search can find. */
  isWanted(job: QueueJob, accountId: string): boolean;
  /** null while nothing is known. */
  lookUp(job: QueueJob, context: GenerationContext): Promise<JobNews | null>;
}

/**
 * Finds out what became of jobs that nobody follows any more: the application was closed or killed, the answer or the
 * result could not get through. What they have made is saved now, as it would have been then.
 */
export class JobRecovery {
  private running: Promise<void> | null = null;
  private readonly givenUp = new Set<string>();

  constructor(
    private readonly ports: GenerationPorts,
    private readonly jobs: Pick<GenerationJobs, 'isRunning'>,
    private readonly search: Search,
  ) {}

  /** One job. Whether it has succeeded, and nobody knew. */
  async recheck({ projectId, id }: { projectId: string; id: string }): Promise<boolean> {
    const session = new SessionSnapshot(this.ports.session);
    const job = await this.findWaiting(projectId, id, session);
    return job !== undefined && (await this.settle(job, session)) === 'succeeded';
  }

  /** All jobs. Whoever asks while it runs shares the run. */
  recoverAll(): Promise<void> {
    this.running ??= this.lookForAll().finally(() => {
      this.running = null;
    });
    return this.running;
  }

  private async lookForAll(): Promise<void> {
    const session = new SessionSnapshot(this.ports.session);
    for (const job of await this.ports.queue.list()) {
      if (!session.isCurrent()) return;
      const key = `${session.sessionEpoch}:${job.id}`;
      if (this.givenUp.has(key) || !this.isWaiting(job, session)) continue;
      // What can't be asked now may be asked at the next look.
      const status = await this.settle(job, session).catch(() => null);
      const isOpen = status === null || status === 'result_unconfirmed';
      if (isOpen && ageOf(job) > LONGEST_RUN_MS) this.givenUp.add(key);
    }
  }

  /** The status that the job has now; null while nothing is known. */
  private async settle(waiting: QueueJob, session: SessionSnapshot): Promise<QueueJob['status'] | null> {
    const job = requestOf(waiting).sent ? await this.findSent(waiting, session) : waiting;
    if (!job || !session.isCurrent()) return null;
    const context = contextOf(job);
    const news = await this.search.lookUp(job, context);
    if (!news || !session.isCurrent()) return null;
    if ('isUntaken' in news) return this.giveUp(job, session);
    if ('ended' in news) return this.change(job, session, (latest) => ({ ...latest, ...news.ended }));
    // Before the job has ended: an application that is closed meanwhile looks for it again.
    const kept = await keepResult(this.ports.mediaHistory, context, news.made);
    return this.change(job, session, (latest) => afterKeeping(latest, news.made, kept));
  }

  /** The job with the ids of the message that its request became; null while nobody knows it. */
  private async findSent(job: QueueJob, session: SessionSnapshot): Promise<QueueJob | null> {
    const found = await findRequest(this.ports, job);
    if (found) {
      const { workChannelId, workChannelMessageId: requestMessageId = null } = found;
      const { sent: _, ...known } = job.result ?? {};
      const identified = { ...job, result: { ...known, workChannelId, requestMessageId } };
      return (await this.change(job, session, () => identified)) && identified;
    }
    if (found === null) await this.giveUp(job, session);
    return null;
  }

  /** What was never taken was never paid for. It may still be on its way. */
  private async giveUp(job: QueueJob, session: SessionSnapshot): Promise<QueueJob['status'] | null> {
    if (ageOf(job) < LONGEST_WAY_MS) return null;
    const { errorMessage = INTERRUPTED } = job;
    return this.change(job, session, (latest) => ({ ...latest, status: 'failed', errorMessage }));
  }

  /** Only what still waits is changed, and only for the account whose answer it was. */
  private async change(
    { projectId, id }: QueueJob,
    session: SessionSnapshot,
    next: (latest: QueueJob) => QueueJob,
  ): Promise<QueueJob['status'] | null> {
    const { queue, onQueueChanged, onProjectsChanged } = this.ports;
    const latest = await this.findWaiting(projectId, id, session);
    if (!latest || !session.isCurrent()) return null;
    const { status } = await saveJobAndNotify(queue, next(latest), onQueueChanged);
    onProjectsChanged();
    return status;
  }

  private async findWaiting(projectId: string, id: string, session: SessionSnapshot): Promise<QueueJob | undefined> {
    const jobs = await this.ports.queue.listByProject(projectId);
    return jobs.find((job) => job.id === id && this.isWaiting(job, session));
  }

  private isWaiting(job: QueueJob, { accountId }: SessionSnapshot): boolean {
    const isOpen = ['queued', 'running', 'result_unconfirmed'].includes(job.status);
    return isOpen && accountId !== null && !this.jobs.isRunning(job.id) && this.search.isWanted(job, accountId);
  }
}

const ageOf = ({ audit }: QueueJob) => Date.now() - Date.parse(audit.createdAt);

/** What the job tells of the plugin that it works for. */
function contextOf(job: QueueJob): GenerationContext {
  const { projectId, pluginType = '', label: pluginName } = job;
  const { legacyWorkChannelId } = requestOf(job);
  const category = PluginCategory.parse(pluginType.split('.', 1)[0]);
  return { projectId, pluginType, category, pluginName, ...(legacyWorkChannelId && { legacyWorkChannelId }) };
}
