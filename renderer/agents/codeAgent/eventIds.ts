// The ids of the agent's events: the moment of each in milliseconds, and its place among those of that moment.

/** For a turn of which nothing has been heard yet: all of it comes after the moment in which it was begun. */
export const eventIdAt = (moment: string): string => `${Date.parse(moment)}-0`;

export function earliestEventId(ids: readonly string[]): string | undefined {
  const placeOf = (id: string) => id.split('-').map(Number) as [number, number];
  return ids.toSorted((one, other) => {
    const [[moment, place], [otherMoment, otherPlace]] = [placeOf(one), placeOf(other)];
    return moment - otherMoment || place - otherPlace;
  })[0];
}
