// Retries what fails for a moment: a virus scanner or a sync client holds the file, or the drive stumbles.
import { rename, rm, unlink } from 'node:fs/promises';
import { errorCode } from '../../shared/errorCode';

type Codes = ReadonlySet<string | undefined>;

/** On Windows, what another program has open can be neither renamed nor removed. */
const LOCKED: Codes = new Set(process.platform === 'win32' ? ['EPERM', 'EACCES', 'EBUSY', 'ENOTEMPTY'] : []);
/** Temporary errors, which say nothing about the file itself. */
export const PASSING: Codes = new Set([
  'EIO',
  'EMFILE',
  'ENFILE',
  'EBUSY',
  'EAGAIN',
  ...(process.platform === 'win32' ? ['EPERM', 'EACCES'] : []),
]);
/** About five seconds in all. */
const LONGEST_PAUSE_MS = 2_560;

async function retry<Result>(passing: Codes, run: () => Promise<Result>): Promise<Result> {
  for (let pause = 10; ; pause *= 2) {
    try {
      return await run();
    } catch (error) {
      if (!passing.has(errorCode(error)) || pause > LONGEST_PAUSE_MS) throw error;
      await new Promise((resolve) => setTimeout(resolve, pause));
    }
  }
}

/** For reads and other operations that change nothing. */
export const retryReading = <Result>(read: () => Promise<Result>): Promise<Result> => retry(PASSING, read);

const retryChanging = (change: () => Promise<void>): Promise<void> =>
  retry(LOCKED, change).catch((error: unknown) => {
    throw LOCKED.has(errorCode(error)) ? Object.assign(error as Error, { code: 'EBUSY' }) : error;
  });

/** Renames, also over a file that stands there. */
export const replace = (source: string, target: string): Promise<void> => retryChanging(() => rename(source, target));

/** With everything in it. It may be gone already. */
export const remove = (entry: string): Promise<void> =>
  retryChanging(() => rm(entry, { recursive: true, force: true }));

/** Also a link. Unlike `remove`, it looks for nothing below one that may not be removed, and so fails with the reason. */
export const removeFile = (entry: string): Promise<void> => retryChanging(() => unlink(entry));
