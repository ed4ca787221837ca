interface Edges {
  left: number;
  right: number;
  top: number;
  width: number;
}

interface Surroundings {
  trigger: Edges;
  collapsed: boolean;
  sidebarWidth: number;
  window: { width: number; height: number };
}

/** Kept free between the menu and the edges of the window. */
const MARGIN = 12;
const GAP = 8;

/** Where both limits can't be kept, the lower one is. */
const clamp = (value: number, lowest: number, highest: number) => Math.max(lowest, Math.min(value, highest));

export function accountMenuWidth({ trigger, collapsed, sidebarWidth, window }: Surroundings): number {
  const beside = sidebarWidth - 2 * MARGIN;
  return Math.min(collapsed ? beside : trigger.width || beside, window.width - 2 * MARGIN);
}

/** Above its button; beside it while the sidebar is collapsed. */
export function placeAccountMenu(around: Surroundings, menuHeight: number): { left: number; top: number } {
  const { trigger, collapsed, window } = around;
  const left = collapsed ? trigger.right + MARGIN : trigger.left;
  const top = collapsed ? trigger.top : trigger.top - menuHeight - GAP;
  return {
    left: clamp(left, MARGIN, window.width - accountMenuWidth(around) - MARGIN),
    top: clamp(top, MARGIN, window.height - menuHeight - MARGIN),
  };
}
