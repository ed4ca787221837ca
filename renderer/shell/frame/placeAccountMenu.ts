import { type PopoverPlace, placeAtPoint, type Surroundings } from '../../ui';

const MARGIN = 12;
const GAP = 8;

interface Sidebar {
  collapsed: boolean;
  sidebarWidth: number;
}

/** Above its button; beside it while the sidebar is collapsed. */
export function placeAccountMenu(
  { trigger, popup, window }: Surroundings,
  { collapsed, sidebarWidth }: Sidebar,
): PopoverPlace {
  const beside = sidebarWidth - 2 * MARGIN;
  const width = Math.min(collapsed ? beside : trigger.width || beside, window.width - 2 * MARGIN);
  const wanted = collapsed
    ? { left: trigger.right + MARGIN, top: trigger.top }
    : { left: trigger.left, top: trigger.top - popup.height - GAP };
  return { width, ...placeAtPoint(wanted, { popup: { ...popup, width }, window }, MARGIN) };
}
