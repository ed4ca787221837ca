export interface ListPlacement {
  left: number;
  width: number;
  maxHeight: number;
  /** Distance from the viewport's top, or from its bottom for a list that opens upward. */
  top?: number;
  bottom?: number;
}

interface Anchor {
  left: number;
  right: number;
  top: number;
  bottom: number;
  width: number;
}

const EDGE = 8;
const GAP = 4;
const ROOM_WANTED = 240;
const MAX_HEIGHT = 320;

/** Where a select box's list floats: under its button, or above it where there is more room. */
export function placeList(
  button: Anchor,
  viewport: { width: number; height: number },
  { reverse = false, align = 'left' }: { reverse?: boolean; align?: 'left' | 'right' } = {},
): ListPlacement {
  const width = Math.min(button.width, viewport.width - 2 * EDGE);
  const below = viewport.height - button.bottom - EDGE - GAP;
  const above = button.top - EDGE - GAP;
  const upward = reverse || (below < ROOM_WANTED && above > below);
  const wanted = align === 'right' ? button.right - width : button.left;
  return {
    left: Math.max(EDGE, Math.min(wanted, viewport.width - width - EDGE)),
    width,
    maxHeight: Math.max(0, Math.min(MAX_HEIGHT, upward ? above : below)),
    ...(upward
      ? { bottom: Math.max(EDGE, viewport.height - button.top + GAP) }
      : { top: Math.max(EDGE, button.bottom + GAP) }),
  };
}
