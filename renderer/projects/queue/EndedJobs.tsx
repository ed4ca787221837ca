import { useEffect, useRef, useState } from 'react';
import type { QueueJobStatus } from '../model/queueJob';
import type { QueueItemRecord } from './QueueItem';

interface EndedJobsProps {
  jobs: readonly { id: string; item: QueueItemRecord }[];
}

const isOpen = (status?: QueueJobStatus) => status === 'running' || status === 'queued';

/** Announces to screen readers how a job has ended: once, and briefly. */
export function EndedJobs({ jobs }: EndedJobsProps) {
  const known = useRef(new Map<string, QueueJobStatus>());
  const [said, setSaid] = useState('');
  useEffect(() => {
    const ended = jobs.filter(({ id, item }) => isOpen(known.current.get(id)) && !isOpen(item.status));
    known.current = new Map(jobs.map(({ id, item }) => [id, item.status]));
    if (ended.length > 0) setSaid(ended.map(({ item }) => `${item.title}: ${item.statusLabel}`).join('. '));
  }, [jobs]);
  return (
    <p role="status" className="sr-only">
      {said}
    </p>
  );
}
