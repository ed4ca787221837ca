/** The service's lists trail its events. What an event has told of is polled for 1, 3, 10 and 30 s later. */
const LATE_LIST_PAUSES_MS = [1000, 2000, 7000, 20_000];

interface Looking {
  /** Before each poll. */
  pausesMs?: readonly number[];
  /** Subscribes to events that trigger an early poll. Gives the way to unsubscribe. */
  onNews?(look: () => void): () => void;
}

/** Polls for what wasn't there yet, until there is something; null after the last poll. A failed poll has found nothing. */
export async function lookAgain<Found>(
  look: () => Promise<Found | null | undefined>,
  { pausesMs = LATE_LIST_PAUSES_MS, onNews }: Looking = {},
): Promise<Found | null> {
  for (const pause of pausesMs) {
    const end = performance.now() + pause;
    // After an early poll the scheduled one still comes.
    do {
      await new Promise<void>((resolve) => {
        const goOn = () => {
          clearTimeout(timer);
          stopListening?.();
          resolve();
        };
        // Timers drop fractions of a millisecond: one that fires too early would poll twice.
        const timer = setTimeout(goOn, Math.ceil(end - performance.now()));
        const stopListening = onNews?.(goOn);
      });
      const found = await look().catch(() => null);
      if (found) return found;
    } while (performance.now() < end);
  }
  return null;
}
