interface Size {
  width: number;
  height: number;
}

/** Many desktops add it to the height that a window was asked in. */
const TITLE_BAR = 40;

/** For a window of this size where so much of the screen is free; null when it fits as it is. */
export function fittingBounds({ width, height }: Size, free: Size): Size | { windowState: 'maximized' } | null {
  const room = free.height - TITLE_BAR;
  if (width <= free.width && height <= room) return null;
  return width < free.width / 2 ? { width, height: room } : { windowState: 'maximized' };
}
