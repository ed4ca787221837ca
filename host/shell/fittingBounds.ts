interface Size {
  width: number;
  height: number;
}

/** Many desktops add it to the height that a window was asked in. */
const TITLE_BAR = 40;

interface FittingBounds extends Size {
  /** The window opens maximised, and has the size when people restore it. */
  isMaximized: boolean;
}

/** For a window of this size where so much of the screen is free; null when it fits as it is. */
export function fittingBounds({ width, height }: Size, free: Size): FittingBounds | null {
  const room = free.height - TITLE_BAR;
  if (width <= free.width && height <= room) return null;
  return { width: Math.min(width, free.width), height: Math.min(height, room), isMaximized: width >= free.width / 2 };
}
