const MOST_POLLS = 20;
const POLL_INTERVAL_MS = 250;

/**
 * Polls until a passing state is over, such as a file that a sync client, a restore or git has taken away to replace it. Gives
 * up after five seconds.
 */
export async function waitWhile(isSo: () => Promise<boolean>): Promise<void> {
  for (let polls = 0; polls < MOST_POLLS && (await isSo()); polls += 1) {
    await new Promise((resolve) => setTimeout(resolve, POLL_INTERVAL_MS));
  }
}
