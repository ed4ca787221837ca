import { z } from 'zod';
import type { QueueJob } from '../../projects/model/queueJob';
import type { JsonMap } from '../../projects/model/recordValues';
import { assertProjectRemoteAccess } from '../../projects/model/remoteAccess';
import { unlessClosed } from './generationErrors';
import type { GenerationPorts } from './generationJobs';
import { findMessages, type SentMessage, SentRequest } from './sentRequest';
import { QuestionReply } from './serviceReplies';

/** What a job stores of its request in `result`, for `JobRecovery` after a restart. */
const JobRequest = z.object({
  workChannelId: z.number().optional().catch(undefined),
  requestMessageId: z.number().optional().catch(undefined),
  /** While nobody has heard which message the request became. */
  sent: SentRequest.optional().catch(undefined),
  /** What the service is still to be told about its last question. */
  openReply: QuestionReply.nullish().catch(undefined),
  /** The questions that were answered: the service may list them for ever. */
  answered: z.array(z.string()).optional().catch(undefined),
  /** The project on the server that it was sent for. */
  remoteProjectId: z.number().optional().catch(undefined),
  legacyWorkChannelId: z.string().optional().catch(undefined),
  /** The time that its files are called after: what was saved when the application ended is found by its name. */
  madeAt: z.string().optional().catch(undefined),
});
export type JobRequest = z.infer<typeof JobRequest>;

export const requestOf = ({ result }: Pick<QueueJob, 'result'>): JobRequest => JobRequest.parse(result ?? {});

/** Adds to what a job keeps. Once its message is known, nobody looks for it by what was sent. */
export function withNotes(result: JsonMap | undefined, notes: JsonMap): JsonMap {
  const { sent, ...known } = { ...result, ...notes };
  return sent === undefined || known.requestMessageId !== undefined ? known : { ...known, sent };
}

/** null while nobody knows which message the request became. */
export function identityOf(job: Pick<QueueJob, 'result'>): SentMessage | null {
  const { workChannelId, requestMessageId } = requestOf(job);
  if (workChannelId === undefined || requestMessageId === undefined) return null;
  return { workChannelId, workChannelMessageId: requestMessageId };
}

/** Whether it can be found out what has become of the request. */
export const isTraced = (job: Pick<QueueJob, 'result'>): boolean =>
  identityOf(job) !== null || requestOf(job).sent !== undefined;

/** What the service hasn't listed by then, it will hardly ever list. */
export const LONGEST_WAY_MS = 30 * 60_000;

export const ageOf = ({ audit }: Pick<QueueJob, 'audit'>) => Date.now() - Date.parse(audit.createdAt);

/** When a request was sent: behind which message, and at what time by this computer's clock, which may have been set back. */
interface Asked {
  after: number;
  createdAt: string;
}

const isLater = (one: Asked, other: Asked) =>
  one.after > other.after || (one.after === other.after && one.createdAt > other.createdAt);

/** Looks for the message that a request became whose answer was lost; null while nobody can say which it is. */
export async function findRequest(
  { api, projects, queue }: Pick<GenerationPorts, 'api' | 'projects' | 'queue'>,
  job: QueueJob,
): Promise<SentMessage | null> {
  const project = await projects.getById(job.projectId);
  assertProjectRemoteAccess(project);
  const { sent, remoteProjectId = project?.remoteProjectId } = requestOf(job);
  if (!sent || remoteProjectId === undefined) return null;
  const others = (await queue.listByProject(job.projectId)).filter(({ id }) => id !== job.id);
  const taken = new Set(others.flatMap((other) => requestOf(other).requestMessageId ?? []));
  const found = await findMessages(api, remoteProjectId, job.pluginType, sent, taken).catch(unlessClosed);
  if (!found) return null;
  const askedFor = ({ category, fields }: SentRequest) => JSON.stringify([category, fields]);
  const alike = others.flatMap((other): Asked | [] => {
    const { sent: request } = requestOf(other);
    // What has failed was never taken.
    const isOpen = request && other.status !== 'failed' && ageOf(other) < LONGEST_WAY_MS;
    return isOpen && other.pluginType === job.pluginType && askedFor(request) === askedFor(sent)
      ? { after: request.after, createdAt: other.audit.createdAt }
      : [];
  });
  // Another program may have asked for the same.
  if (found.length > alike.length + 1) return null;
  // Identical requests, of which some may be lost or not listed yet. The latest chooses first, since only messages after it can be
  // its own; earlier ones get what is left.
  const later = alike.filter((other) => isLater(other, { after: sent.after, createdAt: job.audit.createdAt }));
  for (const { after } of later.sort((one, other) => (isLater(one, other) ? -1 : 1))) {
    const own = found.findLastIndex(({ workChannelMessageId }) => workChannelMessageId > after);
    if (own >= 0) found.splice(own, 1);
  }
  return found.at(-1) ?? null;
}
