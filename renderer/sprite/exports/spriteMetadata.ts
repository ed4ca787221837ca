// What a game has to know of an animation, as JSON for any engine.
import type {
  ExportSettings,
  Point,
  Rect,
  SpriteFrame,
  SpriteFrameEvent,
  SpriteHitbox,
  SpriteProject,
} from '../document/spriteProject';

/** Where a frame lies in a sprite sheet, in the sheet's pixels. */
export interface SheetPlacement extends Rect {
  /** The frame as it was before its transparent edges were cut off, and where the rest lay in it. */
  trim?: { x: number; y: number; canvasW: number; canvasH: number };
}

interface FrameMetadata {
  index: number;
  durationMs: number;
  offset: Point;
  pivot: Point & { space: 'normalized' };
  sockets: (Point & { name: string })[];
  hitboxes: Pick<SpriteHitbox, 'label' | 'type' | 'shape'>[];
  events: { name: string; payload: SpriteFrameEvent['payload'] }[];
  notes?: string;
  sheetRect?: SheetPlacement;
}

interface SpriteMetadata {
  format: 'quorvel-sprite-meta';
  version: 1;
  generator: string;
  exportedAt: string;
  sprite: {
    name: string;
    canvas: { width: number; height: number };
    mode: SpriteProject['mode'];
    frameCount: number;
    totalDurationMs: number;
  };
  exportSettings: ExportSettings;
  frames: FrameMetadata[];
}

/** Everything but `sheetRect` is in pixels of the animation's own canvas, whatever the scale of the export. */
export function buildSpriteMetadata(
  project: SpriteProject,
  placements?: readonly SheetPlacement[] | null,
): SpriteMetadata {
  const { name, canvasWidth: width, canvasHeight: height, mode, frames, exportSettings } = project;
  return {
    format: 'quorvel-sprite-meta',
    version: 1,
    generator: 'QUORVEL Sprite Editor 0.1',
    exportedAt: new Date().toISOString(),
    sprite: {
      name,
      canvas: { width, height },
      mode,
      frameCount: frames.length,
      totalDurationMs: frames.reduce((sum, { durationMs }) => sum + durationMs, 0),
    },
    exportSettings,
    frames: frames.map((frame, index) => describeFrame(frame, index, placements?.[index])),
  };
}

function describeFrame(frame: SpriteFrame, index: number, sheetRect?: SheetPlacement): FrameMetadata {
  const { durationMs, offset, pivot, sockets, hitboxes, events, notes } = frame;
  return {
    index,
    durationMs,
    offset,
    pivot: { x: pivot.x, y: pivot.y, space: 'normalized' },
    sockets: sockets.map(({ name, position }) => ({ name, x: position.x, y: position.y })),
    hitboxes: hitboxes.flatMap(({ enabled, label, type, shape }) => (enabled ? [{ label, type, shape }] : [])),
    events: events.map(({ name, payload }) => ({ name, payload: payload ?? {} })),
    ...(notes && { notes }),
    ...(sheetRect && { sheetRect }),
  };
}
