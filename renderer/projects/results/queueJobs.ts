import { createId } from '../../core/ids';
import type { GenerationContext } from '../model/generationContext';
import { parseQueueJob, type QueueJob } from '../model/queueJob';
import { type JsonMap, newAudit, touched } from '../model/recordValues';
import type { JobQueue } from '../model/repositories';

/** The steps in the life of a job. */

export function createGenerationJob(
  { projectId, pluginType, pluginName }: Pick<GenerationContext, 'projectId' | 'pluginType' | 'pluginName'>,
  prompt: string,
): QueueJob {
  return parseQueueJob({
    schemaVersion: 1,
    id: createId('job'),
    projectId,
    pluginType,
    job: { kind: 'generation', prompt },
    status: 'queued',
    progress: 0,
    label: pluginName.trim() || pluginType,
    audit: newAudit(),
  });
}

export async function saveJobAndNotify(
  queue: Pick<JobQueue, 'save'>,
  job: QueueJob,
  onChange?: () => void,
): Promise<QueueJob> {
  const saved = await queue.save({ ...job, audit: touched(job.audit) });
  onChange?.();
  return saved;
}

/** What the error says of a result that couldn't be matched to its request. */
interface UnconfirmedResult {
  message: string;
  identity: { workChannelId: number; workChannelMessageId?: number | null };
}

export function markResultUnconfirmed(job: QueueJob, { message, identity }: UnconfirmedResult): QueueJob {
  const result: JsonMap = { workChannelId: identity.workChannelId };
  if (identity.workChannelMessageId != null) result.requestMessageId = identity.workChannelMessageId;
  return { ...job, status: 'result_unconfirmed', errorMessage: message, result };
}

const INTERRUPTED = 'Interrupted — the app closed before this job finished.';

/** A job as it stands after the application has ended and started again. */
export function recoverInterruptedJob(job: QueueJob): QueueJob {
  if (job.status !== 'queued' && job.status !== 'running') return job;
  const audit = touched(job.audit);
  // The server may have taken the request, and finished it meanwhile.
  const { requestMessageId, sent } = job.result ?? {};
  const isOpen = job.remoteThreeD !== undefined || typeof requestMessageId === 'number' || sent !== undefined;
  return isOpen
    ? { ...job, status: 'result_unconfirmed', audit }
    : { ...job, status: 'failed', errorMessage: INTERRUPTED, audit };
}
