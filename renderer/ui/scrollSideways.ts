/** For a row that has nothing above or below: most mice have one wheel only. */
export function scrollSideways(row: Element | null, { deltaX, deltaY }: Pick<WheelEvent, 'deltaX' | 'deltaY'>): void {
  if (deltaX === 0) row?.scrollBy({ left: deltaY, behavior: 'instant' });
}
