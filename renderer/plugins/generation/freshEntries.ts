import type { MediaHistoryEntry } from '../../projects/model/mediaHistory';
import type { QueueJob } from '../../projects/model/queueJob';
import type { OutcomeUnknown } from './generationErrors';
import { awaitJobNews, listOpenJobs, type OpenJobStores, openJobEntry, type PluginPlace } from './openJobs';

/** Where they stand for the screens, beside whatever else the work tells. */
interface FreshStore {
  getState(): { entries: readonly MediaHistoryEntry[] };
  setState(next: { entries: readonly MediaHistoryEntry[] }): void;
}

/** What becomes of work whose outcome nobody knows, as far as people have been told of it. */
interface Watcher {
  /** From before the last start. */
  onUnknown(failure: OutcomeUnknown, entryId: string): void;
  /** The job as it is now; nothing when it was removed. */
  onKnown(failure: OutcomeUnknown, job: QueueJob | undefined): void;
}

/** What the history of a plugin doesn't list yet: what is being made, was made or has failed. The newest first. */
export class FreshEntries {
  constructor(
    private readonly stores: OpenJobStores,
    private readonly state: FreshStore,
    private readonly entryIdOf: (messageId: number) => string,
    private readonly watcher: Watcher,
  ) {}

  /** Puts an entry first, in place of the one that it was until now. */
  list(entry: MediaHistoryEntry | null, earlierId = entry?.id): void {
    const others = this.state.getState().entries.filter(({ id }) => id !== earlierId && id !== entry?.id);
    this.state.setState({ entries: entry ? [entry, ...others] : others });
  }

  /** Those that were deleted, or that the history lists by now. */
  drop(isGone: (entry: MediaHistoryEntry) => boolean): void {
    const { entries } = this.state.getState();
    if (entries.some(isGone)) this.state.setState({ entries: entries.filter((entry) => !isGone(entry)) });
  }

  /** What the service never took is told once: the next try takes its place. What it may have taken stays. */
  dropRefused(): void {
    this.drop(({ id, status }) => status === 'failed' && id.startsWith('optimistic_'));
  }

  /**
   * What was being made when the application ended: people see that they have it coming. `read` gives null for what is
   * shown in another way.
   */
  async takeUp(place: PluginPlace, read: (job: QueueJob) => QueueJob | null = (job) => job): Promise<void> {
    for (const open of await listOpenJobs(this.stores, place)) {
      const job = read(open);
      if (job) this.listOpen(job);
    }
  }

  /** The history tells how it has ended, in place of what is known here, as soon as that is found. */
  awaitNews(entryId: string, jobId: string, failure: OutcomeUnknown | null): void {
    awaitJobNews(this.stores.queue, jobId, (job) => {
      this.drop(({ id }) => id === entryId);
      if (failure) this.watcher.onKnown(failure, job);
      if (job?.status === 'result_unconfirmed') this.listOpen(job);
    });
  }

  private listOpen(job: QueueJob): void {
    const { entry, failure } = openJobEntry(job, this.entryIdOf);
    this.list(entry);
    if (failure) this.watcher.onUnknown(failure, entry.id);
    this.awaitNews(entry.id, job.id, failure);
  }
}
