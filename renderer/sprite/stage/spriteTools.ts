import {
  Blocks,
  Diamond,
  Eraser,
  Hand,
  LocateFixed,
  type LucideIcon,
  Move,
  Pencil,
  Pipette,
  SquareDashed,
} from 'lucide-react';
import type { sprite } from '../../text/literals/sprite';
import { FrameBitmapStore } from '../document/frameBitmapStore';
import type { Point } from '../document/spriteProject';
import { SpriteEditorStore, type SpriteTool } from '../state/spriteEditorStore';
import { settle } from '../state/unfinishedWork';
import {
  drawHitbox,
  drawMarquee,
  moveFloating,
  moveFrame,
  moveHitbox,
  moveSocket,
  paint,
  pickColor,
  placePivot,
  type Target,
  type ToolDrag,
} from './toolDrags';

interface ToolRecord {
  icon: LucideIcon;
  title: string;
  key: string;
  /** In the status bar, while the tool is chosen. */
  hint: (typeof sprite.english)[number][0];
  /** Over the stage, where it isn't a crosshair. */
  cursor?: string;
  /** It places what lies over the pixels, and stands apart in the rail. */
  isOverlay?: true;
  /** What a press on the selection begins. Any other press puts pixels down that were being moved. */
  pressSelection?(target: Target, point: Point): ToolDrag | null;
  /** What any other press begins, if it isn't done with that. Without it the tool moves the view. */
  press?(target: Target, point: Point): ToolDrag | null;
}

/** In the order of the rail. */
export const spriteTools: Readonly<Record<SpriteTool, ToolRecord>> = {
  brush: {
    icon: Pencil,
    title: 'Brush',
    key: 'B',
    hint: 'Drag to paint · [ ] size · Alt+click picks color',
    press: (target, point) => paint(target, point, 'brush'),
  },
  eraser: {
    icon: Eraser,
    title: 'Eraser',
    key: 'E',
    hint: 'Drag to erase',
    press: (target, point) => paint(target, point, 'eraser'),
  },
  eyedropper: {
    icon: Pipette,
    title: 'Eyedropper (or Alt+click)',
    key: 'I',
    hint: 'Click to pick a color',
    cursor: 'copy',
    press: pickColor,
  },
  marquee: {
    icon: SquareDashed,
    title: 'Rectangular selection',
    key: 'M',
    hint: 'Drag to select · V to move · Delete clears · Enter commits a floating selection',
    press: drawMarquee,
  },
  move: {
    icon: Move,
    title: 'Move — selection, or whole frame offset',
    key: 'V',
    hint: 'Drag selection to move pixels · drag empty canvas to offset the whole frame',
    cursor: 'move',
    pressSelection: moveFloating,
    press: moveFrame,
  },
  pan: {
    icon: Hand,
    title: 'Pan (or hold Space)',
    key: 'G',
    hint: 'Drag to pan · or hold Space with any tool',
    cursor: 'grab',
  },
  pivot: {
    icon: LocateFixed,
    title: 'Pivot — click to place',
    key: 'P',
    hint: 'Click / drag to place the pivot',
    isOverlay: true,
    press: placePivot,
  },
  socket: {
    icon: Diamond,
    title: 'Sockets — click to add, drag to move',
    key: 'S',
    hint: 'Click empty space to add a socket · drag a marker to move it',
    isOverlay: true,
    press: moveSocket,
  },
  hitbox: {
    icon: Blocks,
    title: 'Hitboxes — drag to draw, drag existing to move',
    key: 'H',
    hint: 'Drag to draw a hitbox · drag an existing box to move it',
    isOverlay: true,
    press: (target, point) => moveHitbox(target, point) ?? drawHitbox(target, point),
  },
};

/** A press on the stage with the current tool. With Alt every tool picks colors. */
export function beginToolDrag({ point, altKey }: { point: Point; altKey: boolean }): ToolDrag | null {
  const { project, currentIndex, tool } = SpriteEditorStore.getState();
  const frame = project?.frames[currentIndex];
  const bitmap = frame && FrameBitmapStore.get(frame.id);
  if (!bitmap) return null;
  const target: Target = { project, index: currentIndex, frame, bitmap };
  const { pressSelection, press } = spriteTools[altKey ? 'eyedropper' : tool];
  const moving = pressSelection?.(target, point);
  if (moving) return moving;
  settle();
  return press?.(target, point) ?? null;
}
