/** How often, and at which interval, a missing file is looked for. */
const LOOKS = 20;
const LOOK_AGAIN_AFTER_MS = 250;

/** Sync clients, restores and git take a file away for a moment to replace it: waits for its return, but not for ever. */
export async function whileAway(isAway: () => Promise<boolean>): Promise<void> {
  for (let looks = 0; looks < LOOKS && (await isAway()); looks += 1) {
    await new Promise((resolve) => setTimeout(resolve, LOOK_AGAIN_AFTER_MS));
  }
}
