// How lists of jobs are counted, ordered and named.
import { type QueueJob, QueueJobStatus } from '../model/queueJob';

export type JobStatusCounts = Record<QueueJobStatus | 'total' | 'active', number>;

export function countJobsByStatus(jobs: readonly Pick<QueueJob, 'status'>[]): JobStatusCounts {
  const count = (status: QueueJobStatus) => jobs.filter((job) => job.status === status).length;
  const counts = Object.fromEntries(QueueJobStatus.options.map((status) => [status, count(status)])) as Record<
    QueueJobStatus,
    number
  >;
  return { ...counts, total: jobs.length, active: counts.running + counts.queued };
}

/** The newest change first. */
export function sortJobsByUpdatedAt<Job extends Pick<QueueJob, 'audit'>>(jobs: readonly Job[]): Job[] {
  return [...jobs].sort((a, b) => Date.parse(b.audit.updatedAt) - Date.parse(a.audit.updatedAt));
}

/** What a generation was asked for; other jobs are called by their label, in which a plugin may stand by its type. */
export function jobTitle(
  { job, label }: Pick<QueueJob, 'job' | 'label'>,
  plugin: { type: string; name: string } | null,
) {
  if (job.kind === 'generation' && job.prompt?.trim()) return job.prompt;
  if (!plugin) return label;
  return job.kind === 'generation' ? plugin.name : label.replaceAll(plugin.type, () => plugin.name);
}
