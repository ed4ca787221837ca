import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { SharedRuns } from '../model/files/sharedRuns';
import { StoredList } from '../model/files/storedList';
import { MAX_QUEUE_JOBS, QUEUE_FILE, userDataPath } from '../model/files/userDataFiles';
import { parseQueueJob, QueueJob } from '../model/queueJob';
import type { JobQueue } from '../model/repositories';
import { recoverInterruptedJob } from './queueJobs';

interface LoadedQueue {
  /** The last created job comes first. All jobs of this run stay, also when the file has no place for them. */
  jobs: QueueJob[];
  /** Saves that come together are written once. */
  writes: SharedRuns;
}

/** The jobs of all projects, kept in one file. */
export class FileJobQueue implements JobQueue {
  private loading: Promise<LoadedQueue> | null = null;

  constructor(private readonly fs: ScopedFileSystem) {}

  async list(): Promise<QueueJob[]> {
    return [...(await this.load()).jobs];
  }

  async listByProject(projectId: string): Promise<QueueJob[]> {
    return (await this.list()).filter((job) => job.projectId === projectId);
  }

  async save(given: QueueJob): Promise<QueueJob> {
    // Validated here: an invalid job would be lost with the next start.
    const job = parseQueueJob(given);
    const { jobs, writes } = await this.load();
    const place = jobs.findIndex(({ id }) => id === job.id);
    if (place === -1) jobs.unshift(job);
    else jobs[place] = job;
    await writes.request();
    return job;
  }

  /** Shared by all who ask; a file that can't be reached now is tried again by the next one. */
  private load(): Promise<LoadedQueue> {
    this.loading ??= this.read().catch((failure: unknown) => {
      this.loading = null;
      throw failure;
    });
    return this.loading;
  }

  private async read(): Promise<LoadedQueue> {
    const path = await userDataPath(this.fs, QUEUE_FILE);
    const file = new StoredList(this.fs, path, 'jobs', QueueJob, 'Unreadable queue file; starting fresh.');
    const stored = (await file.read()) ?? [];
    const jobs = stored.map(recoverInterruptedJob);
    const writes = new SharedRuns(() => file.write(jobs.slice(0, MAX_QUEUE_JOBS)));
    if (jobs.some((job, index) => job !== stored[index])) {
      // The next save writes them again.
      await writes.request().catch((error: unknown) => console.warn('Could not store the interrupted jobs.', error));
    }
    return { jobs, writes };
  }
}
