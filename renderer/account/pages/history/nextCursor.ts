/** The cursor of the next page, or null at the end: also where the service repeats one, since no new page follows. */
export const nextCursor = (cursor: number | null, known: readonly (number | null)[]): number | null =>
  known.includes(cursor) ? null : cursor;
