// What the tools do on the stage. A drag keeps to the frame that it began on, and ends in at most one step.

import { pickColorKey } from '../cleanup/cleanupPreview';
import { toWhole } from '../commands/canvasTransforms';
import { liftSelection } from '../commands/floatingSelection';
import type { FrameCanvas } from '../document/canvas';
import {
  clamp01,
  newSpriteId,
  type Point,
  type Rect,
  type SpriteFrame,
  type SpriteProject,
} from '../document/spriteProject';
import { PixelEdit } from '../state/pixelEdit';
import { patchFrameDirect, SpriteEditorStore } from '../state/spriteEditorStore';
import { UndoHistory } from '../state/undoHistory';
import { pickPixelColor, strokeBrush } from './brush';
import { isInRect, isInShape, shapeAt, shapePosition, spannedRect, toBitmap } from './stageGeometry';

/** In canvas pixels, fractions and all. */
export interface ToolDrag {
  move(point: Point): void;
  end(): void;
  /** A rectangle that is being drawn on the canvas. */
  rubberBand?: Rect | null;
}

/** The frame that was pressed. */
export interface Target {
  project: SpriteProject;
  index: number;
  /**
   * As it was at the press. Drags measure from it and give its old values to undo, so it must stay
   * unchanged while they write to the store.
   */
  frame: SpriteFrame;
  bitmap: FrameCanvas;
}

const editor = () => SpriteEditorStore.getState();
const SMALLEST_SIDE = 2;
/**
 * A missing rectangle counts as too small, which covers a drag that ended without a move.
 */
const isTooSmall = (rect: Rect | null | undefined) => !rect || rect.w < SMALLEST_SIDE || rect.h < SMALLEST_SIDE;

/**
 * Returns null because the press does all the work and leaves nothing to drag. While a color key
 * is being picked, the click goes to that and the brush keeps its color.
 */
export function pickColor({ frame, bitmap }: Target, point: Point): null {
  const { cleanup, setBrush, setStatus } = editor();
  const place = toBitmap(point, frame);
  if (cleanup.colorKey.picking) {
    pickColorKey(bitmap, place.x, place.y);
    return null;
  }
  const color = pickPixelColor(bitmap, place);
  // A click beside the bitmap or on a transparent pixel leaves the brush as it is.
  if (color !== null) {
    setBrush({ color });
    setStatus(`Picked ${color}`);
  }
  return null;
}

export function paint({ project, frame }: Target, start: Point, tool: 'brush' | 'eraser'): ToolDrag {
  const erase = tool === 'eraser';
  // Shared by every stroke of this drag and committed once at its end, so that the whole drag is a
  // single undo step.
  const edit = new PixelEdit();
  let last = toBitmap(start, frame);
  const stroke = (point: Point) => {
    const to = toBitmap(point, frame);
    strokeBrush(edit, {
      frameId: frame.id,
      from: last,
      to,
      brush: editor().brush,
      erase,
      pixelMode: project.mode === 'pixel',
    });
    // The next stroke begins where this one ended, so a fast pointer leaves no gaps between its
    // moves.
    last = to;
  };
  // Makes a click without a move paint too.
  stroke(start);
  return {
    move: stroke,
    end: () => edit.commit(erase ? 'Erase' : 'Brush stroke'),
  };
}

export function drawMarquee({ frame, bitmap }: Target, start: Point): ToolDrag {
  const from = toBitmap(start, frame);
  editor().setSelection({ rect: null });
  return {
    move: (point) => editor().setSelection({ rect: spannedRect(from, toBitmap(point, frame), bitmap) }),
    end: () => {
      // This is how a plain click deselects: no move has set a rectangle, or only a tiny one.
      if (isTooSmall(editor().selection.rect)) editor().setSelection({ rect: null });
    },
  };
}

export function moveFloating({ project, frame }: Target, start: Point): ToolDrag | null {
  const { floating, rect } = editor().selection;
  const from = toBitmap(start, frame);
  const area = floating && { ...floating, w: floating.canvas.width, h: floating.canvas.height };
  const hit = (area && isInRect(from, area)) || (rect && isInRect(from, rect));
  // A press beside the selection returns null before anything is lifted, and beginToolDrag then
  // goes on to the tool's ordinary press.
  if (!hit || !liftSelection()) return null;
  // Read again after lifting, because the selection taken at the top is the state from before it.
  const held = editor().selection.floating;
  if (!held) return null;
  const round = project.mode === 'pixel' ? toWhole : (value: number) => value;
  return {
    move: (point) => {
      const { x, y } = toBitmap(point, frame);
      // Adds the whole distance since the press to the first position, so that rounding doesn't
      // pile up from move to move.
      editor().setSelection({ floating: { ...held, x: round(held.x + x - from.x), y: round(held.y + y - from.y) } });
    },
    // It floats until it is committed.
    end: () => {},
  };
}

/** One step between two states of the frame, which were written directly. */
function pushFrameStep(
  label: string,
  { frame, index }: Pick<Target, 'frame' | 'index'>,
  before: Partial<SpriteFrame>,
  after: Partial<SpriteFrame>,
): void {
  // The moves of a drag bypass the history, so this one entry has to carry the frame from before
  // the press to the state at its end. Both ways write to the index that was pressed.
  UndoHistory.push({
    label,
    frameIds: [frame.id],
    undo: () => patchFrameDirect(index, before),
    redo: () => patchFrameDirect(index, after),
  });
}

const frameAt = (index: number) => editor().project?.frames[index];
const isSame = (a: Point, b: Point) => a.x === b.x && a.y === b.y;

export function moveFrame({ frame, index }: Target, start: Point): ToolDrag {
  return {
    move: (point) => {
      const offset = {
        x: toWhole(frame.offset.x + point.x - start.x),
        y: toWhole(frame.offset.y + point.y - start.y),
      };
      patchFrameDirect(index, { offset });
    },
    end: () => {
      // Read back from the store, which holds what the last move wrote. Without a move it equals
      // the offset at the press, and no step is pushed.
      const offset = frameAt(index)?.offset;
      if (!offset || isSame(offset, frame.offset)) return;
      pushFrameStep('Move frame', { frame, index }, { offset: frame.offset }, { offset });
      editor().setStatus(`Frame offset ${offset.x}, ${offset.y}px (non-destructive — bake from Align panel)`);
    },
  };
}

export function placePivot({ project, frame, index }: Target, start: Point): ToolDrag {
  const place = (point: Point) => {
    // A share of the canvas from 0 to 1, rounded to thousandths: 21 of 64 is 0.328125 and becomes
    // 0.328. Points beyond the canvas end up on its edge.
    const share = (value: number, whole: number) => Math.floor(clamp01(value / whole) * 1000 + 0.5) / 1000;
    const { canvasWidth, canvasHeight } = project;
    patchFrameDirect(index, {
      pivot: { x: share(point.x, canvasWidth), y: share(point.y, canvasHeight), preset: 'custom' },
    });
  };
  place(start);
  return {
    move: place,
    end: () => {
      const pivot = frameAt(index)?.pivot;
      if (pivot) pushFrameStep('Set pivot', { frame, index }, { pivot: frame.pivot }, { pivot });
    },
  };
}

export function moveSocket({ frame, index }: Target, start: Point): ToolDrag | null {
  const { view, updateFrame, setStatus } = editor();
  // In canvas pixels. The first part shrinks as the view grows, so it stays 6 pixels on the stage:
  // the reach is 9 at zoom 1, and 4 at zoom 6.
  const reach = 6 / view.zoom + 3;
  const whole = ({ x, y }: Point) => ({ x: toWhole(x), y: toWhole(y) });
  const socket = frame.sockets.find(({ position }) => Math.hypot(position.x - start.x, position.y - start.y) < reach);
  if (!socket) {
    const name = `socket_${frame.sockets.length + 1}`;
    const added = { id: newSpriteId('sock'), name, position: whole(start) };
    updateFrame(index, { sockets: [...frame.sockets, added] }, 'Add socket');
    setStatus(`Added ${name} — rename it in the Metadata panel`);
    // The new socket can't be dragged by the press that added it. Moving it takes a second press.
    return null;
  }
  // Builds the list from the sockets at the press, replacing only the one that is held. Undo and
  // redo use it too, with the old and the new position.
  const withPosition = (position: Point) => ({
    sockets: frame.sockets.map((each) => (each.id === socket.id ? { ...each, position } : each)),
  });
  let position = socket.position;
  return {
    move: (point) => {
      position = whole(point);
      patchFrameDirect(index, withPosition(position));
    },
    end: () => {
      if (isSame(position, socket.position)) return;
      pushFrameStep('Move socket', { frame, index }, withPosition(socket.position), withPosition(position));
    },
  };
}

export function moveHitbox({ frame, index }: Target, start: Point): ToolDrag | null {
  // Where boxes overlap, the one latest in the list is taken. If none is hit, null lets the hitbox
  // tool draw a new one instead.
  const hitbox = frame.hitboxes.findLast(({ shape }) => isInShape(start, shape));
  if (!hitbox) return null;
  const from = shapePosition(hitbox.shape);
  const withPosition = (position: Point) => ({
    hitboxes: frame.hitboxes.map((each) =>
      each.id === hitbox.id ? { ...each, shape: shapeAt(each.shape, position) } : each,
    ),
  });
  let position = from;
  return {
    move: (point) => {
      // Keeps the distance between pointer and corner: a box at 30, 30 held at 35, 40 and dragged
      // to 36, 41 goes to 31, 31 and doesn't jump to the pointer.
      position = { x: toWhole(from.x + point.x - start.x), y: toWhole(from.y + point.y - start.y) };
      patchFrameDirect(index, withPosition(position));
    },
    end: () => {
      if (!isSame(position, from))
        pushFrameStep('Move hitbox', { frame, index }, withPosition(from), withPosition(position));
    },
  };
}

export function drawHitbox({ project, frame, index }: Target, start: Point): ToolDrag {
  const canvas = { width: project.canvasWidth, height: project.canvasHeight };
  editor().setSelection({ rect: null });
  // Has a name so that move can change the rubber band on the very object that is returned, where
  // the caller can read it during the drag.
  const drag: ToolDrag = {
    rubberBand: null,
    move: (point) => {
      drag.rubberBand = spannedRect(start, point, canvas);
    },
    end: () => {
      const { rubberBand } = drag;
      if (!rubberBand || isTooSmall(rubberBand)) return;
      const added = {
        id: newSpriteId('hb'),
        label: `box_${frame.hitboxes.length + 1}`,
        type: 'hitbox' as const,
        shape: { kind: 'rect' as const, ...rubberBand },
        enabled: true,
      };
      // The frame is written only here, so a drag that is too small leaves neither a box nor an
      // undo step.
      editor().updateFrame(index, { hitboxes: [...frame.hitboxes, added] }, 'Add hitbox');
    },
  };
  return drag;
}
