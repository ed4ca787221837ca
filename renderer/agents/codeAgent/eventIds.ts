// The ids of the agent's events: the moment of each in milliseconds, and its place among those of that moment.

/** Comes before every event from that moment on. The service has never told it, and needn't take it. */
export const eventIdAt = (moment: Date): string => `${moment.getTime()}-0`;

function inOrder(one: string, other: string): number {
  const [[moment, place], [otherMoment, otherPlace]] = [placeOf(one), placeOf(other)];
  return moment - otherMoment || place - otherPlace || (one < other ? -1 : Number(one > other));
}

const placeOf = (id: string) => id.split('-').map(Number) as [number, number];

/**
 * From where the stream tells everything. A moment stands for a turn of which nothing was heard, and what the stream has
 * told of others is older: it counts only where there is no event.
 */
export function earliestStart(starts: readonly (string | Date)[]): string | Date | undefined {
  const events = starts.filter((start) => typeof start === 'string');
  const moments = starts.filter((start) => start instanceof Date);
  return events.toSorted(inOrder)[0] ?? moments.toSorted((one, other) => one.getTime() - other.getTime())[0];
}
