/** How often, and at which interval, it is looked. */
const LOOKS = 20;
const LOOK_AGAIN_AFTER_MS = 250;

/**
 * Waits for what should last a moment only, such as a file that a sync client, a restore or git has taken away to replace
 * it; but not for ever.
 */
export async function waitWhile(isSo: () => Promise<boolean>): Promise<void> {
  for (let looks = 0; looks < LOOKS && (await isSo()); looks += 1) {
    await new Promise((resolve) => setTimeout(resolve, LOOK_AGAIN_AFTER_MS));
  }
}
