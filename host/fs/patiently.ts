// On Windows, what another program has open can be neither renamed nor removed. Virus scanners and sync clients let go of
// it after a moment: whoever takes a name away does it here.
import { rename, rm } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { errorCode } from '../errorCode';

const LOCKED: ReadonlySet<string | undefined> = new Set(['EPERM', 'EACCES', 'EBUSY', 'ENOTEMPTY']);
/** About five seconds in all. */
const LONGEST_PAUSE_MS = 2_560;

async function patiently(change: () => Promise<void>): Promise<void> {
  for (let pause = 10; ; pause *= 2) {
    try {
      return await change();
    } catch (error) {
      if (process.platform !== 'win32' || !LOCKED.has(errorCode(error))) throw error;
      if (pause > LONGEST_PAUSE_MS) throw Object.assign(error as Error, { code: 'EBUSY' });
      await wait(pause);
    }
  }
}

/** Renames, also over a file that stands there. */
export const replace = (source: string, target: string): Promise<void> => patiently(() => rename(source, target));

/** With everything in it. It may be gone already. */
export const remove = (entry: string): Promise<void> => patiently(() => rm(entry, { recursive: true, force: true }));
