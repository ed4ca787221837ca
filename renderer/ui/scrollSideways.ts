type Wheel = Pick<WheelEvent, 'deltaX' | 'deltaY' | 'deltaMode'>;

/** For a row that has nothing above or below: most mice have one wheel only. */
export function scrollSideways(row: Element | null, { deltaX, deltaY, deltaMode }: Wheel): void {
  if (!row || deltaX !== 0) return;
  // Counted in pixels, or in screens where people have set that.
  row.scrollBy({ left: deltaMode === 0 ? deltaY : deltaY * row.clientWidth, behavior: 'instant' });
}
