// What the project check leaves in the profile, and the restart check finds there again.
import { readFile } from 'node:fs/promises';
import { type SelfCheck, userDataOf } from './selfCheck';

export const PROJECT_NAME = 'Smoke Project';
export const CODE_FILE = 'smoke.txt';
export const SAVED_TEXT = 'quorvel-offline-saved';
export const COMPLETED_JOB = 'smoke_completed';
export const INTERRUPTED_JOB = 'smoke_interrupted';

export const projectsFolder = (check: SelfCheck): string => userDataOf(check, 'projects');
export const queueFile = (check: SelfCheck): string => userDataOf(check, 'quorvel.queue.json');

/** Whether the orphaned job counts as failed. */
export async function isInterruptedJobFailed(check: SelfCheck): Promise<boolean> {
  // A job that is missing or still `running` gives false; a missing or broken file rejects.
  const { jobs } = JSON.parse(await readFile(queueFile(check), 'utf8')) as { jobs: { id: string; status: string }[] };
  return jobs.some(({ id, status }) => id === INTERRUPTED_JOB && status === 'failed');
}

/**
 * `read` gives an empty text while the list isn't there, so this is false rather than an error and
 * can be polled.
 */
export const listsProject = async ({ page }: SelfCheck): Promise<boolean> =>
  (await page.ask('read', '.quorvel-project-list')).includes(PROJECT_NAME);

/**
 * Looks for the ids in the page's visible text, which works because each planted job has its id as
 * prompt and label too.
 */
export async function listsBothJobs({ page }: SelfCheck): Promise<boolean> {
  const text = await page.ask('read', 'body');
  return text.includes(COMPLETED_JOB) && text.includes(INTERRUPTED_JOB);
}
