import { rmSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';

/** Retries: child processes of a killed browser go on writing for a moment. */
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
