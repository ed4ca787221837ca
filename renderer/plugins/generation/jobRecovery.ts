import { Backoff } from '../../../shared/backoff';
import { errorCode } from '../../../shared/errorCode';
import { SessionSnapshot } from '../../projects/link/sessionSnapshot';
import type { GenerationContext } from '../../projects/model/generationContext';
import { PluginCategory } from '../../projects/model/pluginDefinition';
import type { QueueJob } from '../../projects/model/queueJob';
import { saveJobAndNotify } from '../../projects/results/queueJobs';
import type { GenerationJobs, GenerationPorts } from './generationJobs';
import { afterKeeping, withServerProject } from './jobEnding';
import { ageOf, findRequest, type JobRequest, requestOf, withNotes } from './jobRequest';
import { keepResult, type Made } from './keepResult';

/** No generation takes longer. */
const LONGEST_RUN_MS = 24 * 3_600_000;
/** Backoff for results that the disk has refused. */
const PAUSES = { firstMs: 60_000, longestMs: 30 * 60_000 };

/** What a search has found out: how the job has ended, or what it has made, and what is known of its request by now. */
export type JobNews =
  { ended: Pick<QueueJob, 'status' | 'errorMessage'> } | { made?: Made; known?: Partial<JobRequest> };

interface Search {
  /** Nothing that it finds takes longer. What isn't to be seen by then stays unconfirmed. */
  readonly longestWorkMs: number;
  /** Whether the job waits for what this search can find. */
  isWanted(job: QueueJob, accountId: string): boolean;
  /** null while nothing is known. */
  lookUp(job: QueueJob, context: GenerationContext): Promise<JobNews | null>;
}

/**
 * Recovers jobs without an outcome: the application was closed or killed, or the reply or the result was lost. What they
 * have made is saved now, as it would have been then.
 */
export class JobRecovery {
  private running: Promise<void> | null = null;
  private epoch = 0;
  /** Jobs that are skipped until their backoff is over. Cleared when the account changes. */
  private readonly resting = new Map<string, { until: number; backoff?: Backoff }>();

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

  /**
   * All jobs. Concurrent callers share one run. Those of a project that has just been opened skip their backoff: people may
   * have made room on the disk.
   */
  async recoverAll(openedProjectId?: string): Promise<void> {
    const opened = openedProjectId === undefined ? [] : await this.ports.queue.listByProject(openedProjectId);
    for (const { id } of opened) this.resting.delete(id);
    this.running ??= this.lookForAll().finally(() => {
      this.running = null;
    });
    return this.running;
  }

  private async lookForAll(): Promise<void> {
    const session = new SessionSnapshot(this.ports.session);
    if (session.sessionEpoch !== this.epoch) this.resting.clear();
    this.epoch = session.sessionEpoch;
    for (const job of await this.ports.queue.list()) {
      if (!session.isCurrent()) return;
      const isResting = Date.now() < (this.resting.get(job.id)?.until ?? 0);
      if (isResting || !this.isWaiting(job, session)) continue;
      try {
        const status = await this.settle(job, session);
        // The service was asked, and doesn't know the job.
        if (status === null && session.isCurrent() && ageOf(job) > this.patienceWith(job)) {
          this.resting.set(job.id, { until: Number.POSITIVE_INFINITY });
        }
      } catch (failure) {
        // What can't be asked now is asked at the next look.
        console.info('Could not look for the result of a job.', failure);
      }
    }
  }

  private patienceWith(job: QueueJob): number {
    return isUnnamed(job) ? this.search.longestWorkMs : LONGEST_RUN_MS;
  }

  private rest({ id }: QueueJob): void {
    const backoff = this.resting.get(id)?.backoff ?? new Backoff(PAUSES);
    this.resting.set(id, { until: Date.now() + backoff.next(), backoff });
  }

  /** The status that the job has now; null while nothing is known. */
  private async settle(waiting: QueueJob, session: SessionSnapshot): Promise<QueueJob['status'] | null> {
    const job = isUnnamed(waiting) ? await this.findSent(waiting, session) : waiting;
    if (!job || !session.isCurrent()) return null;
    const context = contextOf(job);
    const news = await this.search.lookUp(job, context);
    if (!news || !session.isCurrent()) return null;
    if ('ended' in news) return this.change(job, session, (latest) => ({ ...latest, ...news.ended }));
    const withKnown = (latest: QueueJob) => ({ ...latest, result: withNotes(latest.result, news.known ?? {}) });
    if (!news.made) return this.change(job, session, withKnown);
    const made = withServerProject(job, withTimeOf(job, news.made));
    // Before the job has ended: an application that is closed meanwhile looks for it again.
    const kept = await keepResult(this.ports.mediaHistory, context, made);
    // A connection may be back at any moment; a disk takes its time.
    if (!kept.isKept && kept.willRetry && errorCode(kept.failure) !== undefined) this.rest(job);
    return this.change(job, session, (latest) => afterKeeping(withKnown(latest), made, kept));
  }

  /** The job with the ids of the message that its request became; null while nobody knows it. */
  private async findSent(job: QueueJob, session: SessionSnapshot): Promise<QueueJob | null> {
    const found = await findRequest(this.ports, job);
    if (!found) return null;
    const { workChannelId, workChannelMessageId: requestMessageId } = found;
    const identified = { ...job, result: withNotes(job.result, { workChannelId, requestMessageId }) };
    return (await this.change(job, session, () => identified)) && identified;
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

/** Whether the service has given neither its message nor a job to ask for. */
const isUnnamed = (job: QueueJob) => requestOf(job).sent !== undefined && !job.remoteThreeD;

/** The same time at every try, since files are named after it: another one would save a duplicate. */
function withTimeOf(job: QueueJob, made: Made): Made {
  if (made.kind !== 'entry') return made;
  return { ...made, entry: { ...made.entry, createdAt: requestOf(job).madeAt ?? job.audit.createdAt } };
}

/** What the job tells of the plugin that it works for. */
function contextOf(job: QueueJob): GenerationContext {
  const { projectId, pluginType = '', label: pluginName } = job;
  const { legacyWorkChannelId } = requestOf(job);
  const category = PluginCategory.parse(pluginType.split('.', 1)[0]);
  return { projectId, pluginType, category, pluginName, ...(legacyWorkChannelId && { legacyWorkChannelId }) };
}
