/** How much of a history on the server is to be read, and how new it has to be. */
export interface HistoryReading {
  /** As many messages are enough; all of them, unless given. */
  atLeast?: number;
  /** What was read before this moment, as `performance.now()` tells it, is read again. */
  since?: number;
  /** There may be something new, though the server has reported nothing. */
  isDoubted?: boolean;
  /** Whoever has gone waits for no further page. */
  signal?: AbortSignal;
}
