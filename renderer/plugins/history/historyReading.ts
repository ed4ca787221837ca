/** How much of a history on the server is to be read, and how new it has to be. */
export interface HistoryReading {
  /** As many messages are enough; all of them, unless given. */
  atLeast?: number;
  /** What was read before this moment, as `performance.now()` tells it, is read again. */
  since?: number;
  /** Reads again, though no event has reported a change. */
  isDoubted?: boolean;
  /** Aborts the reading before its next page. */
  signal?: AbortSignal;
}
