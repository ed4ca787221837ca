import { mediaHistoryRevisionStore } from '../model/revisionStores';

const TELL_EVERY_MS = 10_000;

let seriesRunning = 0;
let isDue = false;

/** Screens that show a history load it again. */
export function announceHistoryChange(): void {
  if (seriesRunning > 0) isDue = true;
  else mediaHistoryRevisionStore.getState().bump();
}

function tellWhatIsDue(): void {
  if (!isDue) return;
  isDue = false;
  mediaHistoryRevisionStore.getState().bump();
}

/**
 * Throttles the announcements of work that changes hundreds of entries one after another: loading again with each
 * change would take screens longer than the work.
 */
export async function changeInSeries<T>(work: () => Promise<T>): Promise<T> {
  seriesRunning += 1;
  const timer = setInterval(tellWhatIsDue, TELL_EVERY_MS);
  try {
    return await work();
  } finally {
    clearInterval(timer);
    seriesRunning -= 1;
    if (seriesRunning === 0) tellWhatIsDue();
  }
}
