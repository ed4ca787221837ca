import { newestTime } from '../../core/api/serviceClock';
import { createId } from '../../core/ids';
import type { MediaHistoryEntry, MediaHistoryInputs } from '../../projects/model/mediaHistory';
import type { QueueJob } from '../../projects/model/queueJob';
import { failureText } from '../../ui';
import { OutcomeUnknown } from './generationErrors';
import { awaitJobNews, listOpenJobs, type OpenJobStores, openJobEntry, type PluginPlace } from './openJobs';

/** The store in which screens find the entries, beside other state of the work. */
interface FreshStore {
  getState(): { entries: readonly MediaHistoryEntry[] };
  setState(next: { entries: readonly MediaHistoryEntry[] }): void;
}

/** Optimistic entries, the newest first: what is being made, was made or has failed, until the plugin's history lists it. */
export class FreshEntries {
  constructor(
    private readonly stores: OpenJobStores,
    private readonly state: FreshStore,
    private readonly entryIdOf: (messageId: number) => string,
  ) {}

  /** Puts an entry first, in place of the one that it was until now. */
  list(entry: MediaHistoryEntry | null, earlierId = entry?.id): void {
    const others = this.state.getState().entries.filter(({ id }) => id !== earlierId && id !== entry?.id);
    this.state.setState({ entries: entry ? [entry, ...others] : others });
  }

  /** Adds the files that it was made from, for whoever goes on with it before the history lists it. */
  update(saved: MediaHistoryEntry | undefined): void {
    if (saved && this.state.getState().entries.some(({ id }) => id === saved.id)) this.list(saved);
  }

  /** Those that were deleted, or that the history lists by now. */
  drop(isGone: (entry: MediaHistoryEntry) => boolean): void {
    const { entries } = this.state.getState();
    if (entries.some(isGone)) this.state.setState({ entries: entries.filter((entry) => !isGone(entry)) });
  }

  /** Entries whose outcome is unknown stay. */
  readonly dropFailed = (): void => this.drop(({ status }) => status === 'failed');

  /** Adds an optimistic entry, in place of earlier failures. */
  begin(inputs: MediaHistoryInputs, creditCost: number): MediaHistoryEntry {
    this.drop(({ error }) => error !== undefined);
    const id = createId('optimistic');
    const entry: MediaHistoryEntry = {
      id,
      createdAt: newestTime(),
      status: 'pending',
      inputs,
      outputs: [],
      creditCost,
    };
    this.list(entry);
    return entry;
  }

  /** Lists how it has failed, until there is news of what may have been made all the same. */
  fail(entry: MediaHistoryEntry, failure: unknown, earlierId = entry.id): void {
    const isUnknown = failure instanceof OutcomeUnknown;
    this.list({ ...entry, status: isUnknown ? 'error' : 'failed', error: failureText(failure) }, earlierId);
    if (isUnknown && failure.jobId) this.awaitNews(entry.id, failure.jobId);
  }

  /**
   * Restores the entries of jobs that were running when the application ended. `read` gives null for a job that is shown
   * in another way.
   */
  async resume(place: PluginPlace, read: (job: QueueJob) => QueueJob | null = (job) => job): Promise<void> {
    for (const open of await listOpenJobs(this.stores, place)) {
      const job = read(open);
      if (job) this.listOpen(job);
    }
  }

  private listOpen(job: QueueJob): void {
    const entry = openJobEntry(job, this.entryIdOf);
    this.list(entry);
    this.awaitNews(entry.id, job.id);
  }

  /** Drops the entry once its job has an outcome: the history lists that. */
  private awaitNews(entryId: string, jobId: string): void {
    awaitJobNews(this.stores.queue, jobId, (job) => {
      this.drop(({ id }) => id === entryId);
      if (job?.status === 'result_unconfirmed') this.listOpen(job);
    });
  }
}
