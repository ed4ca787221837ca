import { SessionSnapshot } from '../../projects/link/sessionSnapshot';
import type { QueueJob } from '../../projects/model/queueJob';
import { saveJobAndNotify } from '../../projects/results/queueJobs';
import type { GenerationJobs, GenerationPorts } from './generationJobs';

/** No generation takes longer. An older job is asked for once, and then left as it is until the next start. */
const LONGEST_RUN_MS = 24 * 3_600_000;

/** What a job becomes once its end is known. */
export type JobEnding = Pick<QueueJob, 'status' | 'errorMessage'> & Partial<Pick<QueueJob, 'progress' | 'result'>>;

interface Search {
  /** Whether the job waits for what this search can find. */
  isWanted(job: QueueJob, accountId: string): boolean;
  /** null while nothing is known. */
  lookUp(job: QueueJob): Promise<JobEnding | null>;
  /** Saves what a job has made that turns out to have succeeded. */
  keepResult?(job: QueueJob): Promise<void>;
}

type Ports = Pick<GenerationPorts, 'queue' | 'session' | 'onQueueChanged' | 'onProjectsChanged'>;

/**
 * Finds out what became of jobs that nobody follows any more: the application was closed or killed, or the stream was
 * silent for too long.
 */
export class JobRecovery {
  private running: Promise<void> | null = null;
  private readonly givenUp = new Set<string>();

  constructor(
    private readonly ports: Ports,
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
      if (status === null && Date.now() - Date.parse(job.audit.createdAt) > LONGEST_RUN_MS) this.givenUp.add(key);
    }
  }

  /** The status that the job has now; null while nothing is known. */
  private async settle(job: QueueJob, session: SessionSnapshot): Promise<QueueJob['status'] | null> {
    const { queue, onQueueChanged, onProjectsChanged } = this.ports;
    const ending = await this.search.lookUp(job);
    if (!ending || !session.isCurrent()) return null;
    if (ending.status === 'succeeded') {
      // Before the job has ended: an application that is closed meanwhile looks for it again.
      await this.search.keepResult?.(job).catch((failure: unknown) => {
        console.warn('Could not save a result that came while nobody followed it.', failure);
      });
    }
    // It may have been settled meanwhile, and the answer must have been this account's.
    const latest = await this.findWaiting(job.projectId, job.id, session);
    if (!latest || !session.isCurrent()) return null;
    await saveJobAndNotify(queue, { ...latest, ...ending }, onQueueChanged);
    onProjectsChanged();
    return ending.status;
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
