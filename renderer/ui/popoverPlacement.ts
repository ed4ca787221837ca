interface Size {
  width: number;
  height: number;
}

export interface Surroundings {
  /** The control that the popup belongs to. */
  trigger: { left: number; right: number; top: number; bottom: number; width: number };
  /** As large as its content wants it. */
  popup: Size;
  window: Size;
}

/** Distances from the edges of the window, and limits; what is absent is left to the style sheet. */
export interface PopoverPlace {
  left: number;
  top?: number;
  /** For one that grows upward. */
  bottom?: number;
  width?: number;
  minWidth?: number;
  maxHeight?: number;
}

/** Kept free between a popup and the edges of the window. */
const EDGE = 8;
const GAP = 4;

/** Where both limits can't be kept, the lower one is. */
const clamp = (value: number, lowest: number, highest: number) => Math.max(lowest, Math.min(value, highest));

interface ControlOptions {
  /** Always above. */
  reverse?: boolean;
  /** The edge of the control that the popup keeps to; the right one too where it would leave the window. */
  align?: 'left' | 'right';
  maxHeight?: number;
}

/** Under its control; above it where there is too little room, and more above. */
export function placeAtControl(
  { trigger, popup, window }: Surroundings,
  { reverse = false, align = 'left', maxHeight = Number.POSITIVE_INFINITY }: ControlOptions = {},
): PopoverPlace {
  const below = window.height - trigger.bottom - EDGE - GAP;
  const above = trigger.top - EDGE - GAP;
  const upward = reverse || (below < Math.min(popup.height, maxHeight) && above > below);
  const furthest = window.width - popup.width - EDGE;
  const isRight = align === 'right' || trigger.left > furthest;
  return {
    left: clamp(isRight ? trigger.right - popup.width : trigger.left, EDGE, furthest),
    maxHeight: clamp(upward ? above : below, 0, maxHeight),
    ...(upward
      ? { bottom: Math.max(EDGE, window.height - trigger.top + GAP) }
      : { top: Math.max(EDGE, trigger.bottom + GAP) }),
  };
}

/** With less room below its button, the list of a select box opens upward if there is more. */
const ROOM_FOR_LIST = 240;

/** Room for a few words and a check mark. */
const NARROWEST_LIST = 208;

/** As wide as its button, where that is wide enough to read the options. */
export function placeList(around: Surroundings, side: Omit<ControlOptions, 'maxHeight'> = {}): PopoverPlace {
  const width = Math.min(Math.max(around.trigger.width, NARROWEST_LIST), around.window.width - 2 * EDGE);
  const popup = { width, height: ROOM_FOR_LIST };
  return { width, ...placeAtControl({ ...around, popup }, { ...side, maxHeight: 320 }) };
}

/** At a point, or as near to it as the window allows. */
export function placeAtPoint(
  { left, top }: { left: number; top: number },
  { popup, window }: Pick<Surroundings, 'popup' | 'window'>,
  edge = EDGE,
): PopoverPlace {
  return {
    left: clamp(left, edge, window.width - popup.width - edge),
    top: clamp(top, edge, window.height - popup.height - edge),
  };
}
