import type { ExportSettings, Point, Rect, SpriteHitbox, SpriteProject } from '../document/spriteProject';

/** Where a frame lies in a sprite sheet, in the sheet's pixels. */
export interface SheetPlacement extends Rect {
  /** What was cut off around it. */
  trim?: { x: number; y: number; canvasW: number; canvasH: number };
}

interface FrameMetadata {
  index: number;
  durationMs: number;
  offset: Point;
  pivot: Point & { space: 'normalized' };
  sockets: (Point & { name: string })[];
  hitboxes: Pick<SpriteHitbox, 'label' | 'type' | 'shape'>[];
  events: { name: string; payload: unknown }[];
  notes?: string;
  sheetRect?: SheetPlacement;
}

/** What a game has to know of an animation, for any engine. */
export interface SpriteMetadata {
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

export function buildSpriteMetadata(
  _project: SpriteProject,
  _placements?: readonly SheetPlacement[] | null,
): SpriteMetadata {
  throw new Error('Not built yet.');
}
