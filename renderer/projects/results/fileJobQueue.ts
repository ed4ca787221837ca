import type { z } from 'zod';
import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { StoredDocument } from '../model/files/storedDocument';
import { TaskChains } from '../model/files/taskChains';
import { MAX_QUEUE_JOBS, QUEUE_FILE, QueueFile, userDataPath } from '../model/files/userDataFiles';
import { parseQueueJob, type QueueJob } from '../model/queueJob';
import type { JobQueue } from '../model/repositories';
import { recoverInterruptedJob } from './queueJobs';

interface LoadedQueue {
  file: StoredDocument<z.infer<typeof QueueFile>>;
  /** The last created job comes first. All jobs of this run stay, also when the file has no place for them. */
  jobs: QueueJob[];
}

/** The jobs of all projects, kept in one file. */
export class FileJobQueue implements JobQueue {
  private loading: Promise<LoadedQueue> | null = null;
  private readonly saves = new TaskChains();

  constructor(private readonly fs: ScopedFileSystem) {}

  async list(): Promise<QueueJob[]> {
    return [...(await this.load()).jobs];
  }

  async listByProject(projectId: string): Promise<QueueJob[]> {
    return (await this.list()).filter((job) => job.projectId === projectId);
  }

  async save(given: QueueJob): Promise<QueueJob> {
    // One job that doesn't fit would make the whole file unreadable.
    const job = parseQueueJob(given);
    return this.saves.run(QUEUE_FILE, async () => {
      const queue = await this.load();
      const place = queue.jobs.findIndex(({ id }) => id === job.id);
      if (place === -1) queue.jobs.unshift(job);
      else queue.jobs[place] = job;
      await write(queue);
      return job;
    });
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
    const file = new StoredDocument(this.fs, await userDataPath(this.fs, QUEUE_FILE), QueueFile);
    const contents = await file.read();
    if (contents.state === 'unreadable') console.warn('Unreadable queue file; starting fresh.', contents.error);
    const stored = contents.state === 'ready' ? contents.value.jobs : [];
    const queue = { file, jobs: stored.map(recoverInterruptedJob) };
    if (queue.jobs.some((job, index) => job !== stored[index])) {
      // The next save writes them again.
      await write(queue).catch((error: unknown) => console.warn('Could not store the interrupted jobs.', error));
    }
    return queue;
  }
}

function write({ file, jobs }: LoadedQueue): Promise<void> {
  return file.write({ schemaVersion: 1, jobs: jobs.slice(0, MAX_QUEUE_JOBS) });
}
