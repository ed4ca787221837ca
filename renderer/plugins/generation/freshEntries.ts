import type { MediaHistoryEntry } from '../../projects/model/mediaHistory';

/** Puts an entry first, in place of the one that it was until now. */
export function withEntry(
  entries: readonly MediaHistoryEntry[],
  entry: MediaHistoryEntry | null,
  earlierId = entry?.id,
): readonly MediaHistoryEntry[] {
  const others = entries.filter(({ id }) => id !== earlierId && id !== entry?.id);
  return entry ? [entry, ...others] : others;
}

/** What the service never took is told once: the next try takes its place. What it may have taken stays. */
export const withoutRefused = (entries: readonly MediaHistoryEntry[]): readonly MediaHistoryEntry[] =>
  entries.filter(({ id, status }) => status !== 'failed' || !id.startsWith('optimistic_'));
