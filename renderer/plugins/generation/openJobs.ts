// Jobs whose outcome nobody knows yet: no answer came, or the application ended while they ran. JobRecovery looks for what
// they have made. Until it is found, people see that they have asked for it, and don't pay for it again.
import type { MediaHistoryEntry } from '../../projects/model/mediaHistory';
import type { QueueJob } from '../../projects/model/queueJob';
import type { JobQueue, ProjectRepository } from '../../projects/model/repositories';
import { queueRevisionStore } from '../../projects/model/revisionStores';
import { failureText } from '../../ui';
import { GenerationUnanswered } from './generationErrors';
import { ageOf, identityOf, isTraced, LONGEST_WAY_MS, requestOf } from './jobRequest';

const READ_AGAIN_MS = 5000;

export interface OpenJobStores {
  queue: Pick<JobQueue, 'list' | 'listByProject'>;
  projects: Pick<ProjectRepository, 'getById'>;
}
export interface PluginPlace {
  projectId: string;
  pluginType: string;
}

/**
 * What a plugin was making when the application ended, and may still bring. The oldest first. Waits for a disk that doesn't
 * give them now: people would pay again.
 */
export async function listOpenJobs(stores: OpenJobStores, place: PluginPlace): Promise<QueueJob[]> {
  for (;;) {
    try {
      return await readOpenJobs(stores, place);
    } catch (failure) {
      console.warn('Could not read which jobs are open.', failure);
      await new Promise((again) => setTimeout(again, READ_AGAIN_MS));
    }
  }
}

async function readOpenJobs(stores: OpenJobStores, { projectId, pluginType }: PluginPlace): Promise<QueueJob[]> {
  const jobs = (await listOwnJobs(stores, projectId)).filter(
    (job) => job.pluginType === pluginType && isLookedFor(job),
  );
  return jobs.sort((one, other) => ageOf(other) - ageOf(one));
}

/** What another account has asked for is looked for when that is back. */
export async function listOwnJobs({ queue, projects }: OpenJobStores, projectId: string): Promise<QueueJob[]> {
  return (await projects.getById(projectId))?.remoteConnectionAccess ? [] : queue.listByProject(projectId);
}

/** Whether it ended without an outcome, and may still bring one. */
export const isLookedFor = (job: QueueJob): boolean =>
  job.status === 'result_unconfirmed' &&
  (isTraced(job) || job.remoteThreeD !== undefined) &&
  // With a URL it is made, and the history has it.
  job.result?.url === undefined &&
  ageOf(job) < LONGEST_WAY_MS;

/** Whether it goes on only after somebody has answered its question: until then it notes how that would be canceled. */
const isAsking = (job: QueueJob): boolean => job.status === 'running' && requestOf(job).openReply?.action === 'cancel';

/** The place of its result in the history, with a warning where nobody knows whether the service has taken the request. */
export function openJobEntry(job: QueueJob, entryIdOf: (messageId: number) => string): MediaHistoryEntry {
  const messageId = job.remoteThreeD?.workChannelMessageId ?? identityOf(job)?.workChannelMessageId;
  const prompt = (job.job.kind === 'generation' && job.job.prompt) || job.label;
  const isLost = job.status === 'result_unconfirmed' && messageId === undefined && !job.remoteThreeD;
  return {
    id: messageId === undefined ? job.id : entryIdOf(messageId),
    createdAt: job.audit.createdAt,
    status: isLost ? 'error' : isAsking(job) ? 'asking' : 'pending',
    error: isLost ? failureText(new GenerationUnanswered(null)) : undefined,
    inputs: { prompt, referenceCount: 0, dropdowns: {}, curation: {} },
    outputs: [],
    creditCost: 0,
  };
}

/**
 * Calls back once, with the job as it is then: when it has ended, or when it is known which message a request without an
 * answer has become. With nothing when it was removed.
 */
export function awaitJobNews(
  queue: Pick<JobQueue, 'list'>,
  jobId: string,
  onNews: (job: QueueJob | undefined) => void,
): void {
  let isOver = false;
  let wasKnown: boolean | undefined;
  const look = async () => {
    // What can't be read now is read with the next change.
    const jobs = await queue.list().catch(() => null);
    if (isOver || !jobs) return;
    const job = jobs.find(({ id }) => id === jobId);
    const isKnown = job !== undefined && identityOf(job) !== null;
    wasKnown ??= isKnown;
    if (job?.status === 'result_unconfirmed' && isKnown === wasKnown) return;
    isOver = true;
    stop();
    onNews(job);
  };
  const stop = queueRevisionStore.subscribe(() => void look());
  void look();
}
