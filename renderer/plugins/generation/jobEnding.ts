// The status that a queue job ends with: after its result was saved, and after a failure.
import { errorMessage } from '../../../shared/errorMessage';
import { ApiError } from '../../core/api/apiError';
import type { PluginStreamEvent } from '../../core/pluginStreamEvent';
import type { QueueJob } from '../../projects/model/queueJob';
import { markResultUnconfirmed } from '../../projects/results/queueJobs';
import {
  GenerationEnded,
  GenerationResultUnconfirmed,
  GenerationUnanswered,
  SpriteGenerationCancelled,
} from './generationErrors';
import { requestOf } from './jobRequest';
import type { Kept, Made } from './keepResult';

/** After its result was saved, or could not be. */
export function afterKeeping(job: QueueJob, made: Made, kept: Kept): QueueJob {
  const output = made.kind === 'entry' ? made.entry.outputs[0] : made.kind === 'file' ? made.output : undefined;
  const result = output?.url ? { ...job.result, url: output.url } : job.result;
  const failure = kept.isKept || !kept.failure ? undefined : errorMessage(kept.failure);
  if (!kept.isKept && kept.willRetry) return { ...job, result, status: 'result_unconfirmed', errorMessage: failure };
  return { ...job, result, status: 'succeeded', progress: 100, errorMessage: failure };
}

/** With the server project that it was made for: the project may have another one by now. */
export function withServerProject(job: QueueJob, made: Made): Made {
  const { remoteProjectId } = requestOf(job);
  if (made.kind === 'nothing' || !made.entry || remoteProjectId === undefined) return made;
  return { ...made, entry: { ...made.entry, remoteProjectId } };
}

export function afterFailure(job: QueueJob, failure: unknown): QueueJob {
  if (failure instanceof GenerationResultUnconfirmed) {
    const marked = markResultUnconfirmed(job, failure);
    return { ...marked, result: { ...job.result, ...marked.result } };
  }
  const isCancelled = failure instanceof GenerationEnded && failure.isCancelled;
  if (isCancelled || failure instanceof SpriteGenerationCancelled) return { ...job, status: 'canceled' };
  // The request may have arrived, and be paid for.
  const isOpen = failure instanceof GenerationUnanswered;
  return { ...job, status: isOpen ? 'result_unconfirmed' : 'failed', errorMessage: describeFailure(failure) };
}

/** What the service says of a job that it has ended without a result. */
export function endOf(outcome: PluginStreamEvent, operation?: string): Pick<QueueJob, 'status' | 'errorMessage'> {
  if (outcome.status === 'cancelled') return { status: 'canceled', errorMessage: undefined };
  return { status: 'failed', errorMessage: new GenerationEnded(outcome, operation).message };
}

function describeFailure(failure: unknown): string {
  const message = errorMessage(failure);
  const body = failure instanceof ApiError ? failure.body : null;
  if (!body) return message;
  return `${message} — ${typeof body === 'string' ? body : JSON.stringify(body)}`;
}
