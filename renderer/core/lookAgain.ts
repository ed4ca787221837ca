/** The service's lists trail its events. What an event has told of is looked for 1, 3, 10 and 30 s later. */
const LATE_LIST_PAUSES_MS = [1000, 2000, 7000, 20_000];

interface Looking {
  /** Before each look. */
  pausesMs?: readonly number[];
  /** Calls back when something has happened that may concern it: then the next look comes at once. */
  onNews?(look: () => void): () => void;
}

/** Looks for what wasn't there yet, until there is something; null when that has brought nothing. */
export async function lookAgain<Found>(
  look: () => Promise<Found | null | undefined>,
  { pausesMs = LATE_LIST_PAUSES_MS, onNews }: Looking = {},
): Promise<Found | null> {
  for (const pause of pausesMs) {
    const end = performance.now() + pause;
    // News bring a look forward, and take no other away.
    do {
      await new Promise<void>((resolve) => {
        const goOn = () => {
          clearTimeout(timer);
          stopListening?.();
          resolve();
        };
        const timer = setTimeout(goOn, end - performance.now());
        const stopListening = onNews?.(goOn);
      });
      // What can't be asked now is asked with the next look.
      const found = await look().catch(() => null);
      if (found) return found;
    } while (performance.now() < end);
  }
  return null;
}
