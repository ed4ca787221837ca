// The ids of the agent's events: the moment of each in milliseconds, and its place among those of that moment.

/**
 * Where the stream begins: after an event that the service has told, or somewhere before all that is wanted, which the
 * service needn't know. null is the time when it opens.
 */
export type StreamStart = string | EarlyStart | null;
export interface EarlyStart {
  before: string;
}

/** Comes before every event from that moment on. The service has never told it. */
export const eventIdAt = (moment: Date): string => `${moment.getTime()}-0`;

export const isEarly = (start: StreamStart): start is EarlyStart => typeof start === 'object' && start !== null;

const placeOf = (id: string) => id.split('-').map(Number) as [number, number];

function inOrder(one: string, other: string): number {
  const [[moment, place], [otherMoment, otherPlace]] = [placeOf(one), placeOf(other)];
  return moment - otherMoment || place - otherPlace || (one < other ? -1 : Number(one > other));
}

export const isLater = (id: string, than: string): boolean => inOrder(id, than) > 0;

/**
 * From where the stream tells everything. An early start stands for a turn of which nothing was heard, and what the stream
 * has told of others came before it: it counts only where there is no event.
 */
export function earliestStart(starts: readonly (string | EarlyStart)[]): string | EarlyStart | undefined {
  const [event] = starts.filter((start) => typeof start === 'string').toSorted(inOrder);
  return event ?? starts.filter(isEarly).toSorted((one, other) => inOrder(one.before, other.before))[0];
}
