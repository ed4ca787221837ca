import { rmSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';

/** The helpers of a browser that was killed write on for a moment, so all of the folder may have to go again. */
export async function removeFolder(folder) {
  for (let attempts = 1; ; attempts++) {
    try {
      rmSync(folder, { recursive: true, force: true });
      return;
    } catch (error) {
      if (attempts === 50) throw error;
      await pause(100);
    }
  }
}
