import { z } from 'zod';
import { ProjectId, QueueJobId, WorkChannelId } from '../../core/ids';
import { Audit, JsonMap, NonEmptyText, PositiveInt, renamedField } from './recordValues';

const JobSpec = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('generation'), prompt: z.string().optional() }),
  z.object({ kind: z.literal('post_process'), capability: z.string() }),
  z.object({ kind: z.literal('bake'), target: z.string().optional() }),
  z.object({ kind: z.literal('export'), exportAdapter: z.string() }),
  z.object({ kind: z.literal('import'), source: z.string().optional() }),
  z.object({ kind: z.literal('download'), source: z.string().optional() }),
]);

export const QueueJobStatus = z.enum(['queued', 'running', 'succeeded', 'failed', 'canceled', 'result_unconfirmed']);
export type QueueJobStatus = z.infer<typeof QueueJobStatus>;

/** One piece of background work that the activity screen follows. */
export const QueueJob = z.preprocess(
  renamedField('workChannelId', 'legacyWorkChannelId'),
  z.object({
    schemaVersion: PositiveInt,
    id: QueueJobId,
    projectId: ProjectId,
    pluginType: NonEmptyText.optional(),
    legacyWorkChannelId: WorkChannelId.optional(),
    job: JobSpec,
    status: QueueJobStatus,
    /** Percent. */
    progress: z.number().min(0).max(100).default(0),
    label: NonEmptyText,
    errorMessage: z.string().optional(),
    /** The 3D job on the server that this one follows, and the account that started it. */
    remoteThreeD: z
      .object({
        asyncJobId: z.string(),
        workChannelId: z.number(),
        workChannelMessageId: z.number().nullish(),
        accountId: z.string(),
      })
      .optional(),
    /** The `url` of a finished output; before that, the server's ids of the request. */
    result: JsonMap.optional(),
    audit: Audit,
  }),
);
export type QueueJob = z.infer<typeof QueueJob>;

export function parseQueueJob(value: unknown): QueueJob {
  return QueueJob.parse(value);
}
