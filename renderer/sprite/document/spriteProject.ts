// One sprite animation: a plain record of frames with their timing and what a game needs to know of them. It is copied on
// every change and stored as JSON; the pixels lie in the `FrameBitmapStore` under each frame's id.
import { z } from 'zod';

const Point = z.object({ x: z.number(), y: z.number() });
export type Point = z.infer<typeof Point>;

export interface Rect {
  x: number;
  y: number;
  w: number;
  h: number;
}

const SpriteSocket = z.object({ id: z.string(), name: z.string(), position: Point });

const RectShape = z.object({ kind: z.literal('rect'), x: z.number(), y: z.number(), w: z.number(), h: z.number() });
/** No tool makes one, but files may hold it. */
const CircleShape = z.object({ kind: z.string(), cx: z.number(), cy: z.number(), r: z.number() });
const SpriteHitbox = z.object({
  id: z.string(),
  label: z.string(),
  type: z.enum(['hitbox', 'hurtbox', 'collision']),
  shape: z.union([RectShape, CircleShape]),
  /** Only then it is drawn and exported. */
  enabled: z.boolean(),
});
export type SpriteHitbox = z.infer<typeof SpriteHitbox>;

const SpriteFrameEvent = z.object({ id: z.string(), name: z.string(), payload: z.json().optional() });
export type SpriteFrameEvent = z.infer<typeof SpriteFrameEvent>;

export const SpriteFrame = z.object({
  id: z.string().min(1),
  durationMs: z.number(),
  /** Moves the bitmap on the canvas where it is shown and exported; the pixels stay. */
  offset: Point,
  /** Fractions of the canvas. */
  pivot: Point.extend({ preset: z.enum(['bottom-center', 'center', 'custom']) }),
  sockets: z.array(SpriteSocket),
  hitboxes: z.array(SpriteHitbox),
  events: z.array(SpriteFrameEvent),
  notes: z.string(),
});
export type SpriteFrame = z.infer<typeof SpriteFrame>;

const SpriteProjectSource = z.object({
  fileName: z.string().nullable(),
  kind: z.enum(['blank', 'apng', 'png-sequence', 'generated']),
  importedAt: z.number(),
  originalFrameCount: z.number(),
  /** 0 plays for ever. */
  originalLoopCount: z.number(),
});

export const ExportSettings = z.object({
  sheetLayout: z.enum(['grid', 'horizontal', 'vertical']),
  /** 0 makes the grid nearly square. */
  columns: z.number(),
  padding: z.number(),
  trimTransparent: z.boolean(),
  scale: z.union([z.literal(1), z.literal(2), z.literal(4)]),
  metadataPreset: z.string(),
});
export type ExportSettings = z.infer<typeof ExportSettings>;

export const DEFAULT_EXPORT_SETTINGS: Readonly<ExportSettings> = {
  sheetLayout: 'grid',
  columns: 0,
  padding: 2,
  trimTransparent: false,
  scale: 1,
  metadataPreset: 'generic',
};

export const SpriteProject = z.object({
  schemaVersion: z.number(),
  id: z.string(),
  name: z.string(),
  canvasWidth: z.number(),
  canvasHeight: z.number(),
  mode: z.enum(['pixel', 'sprite']),
  /** In the order in which they play. */
  frames: z.array(SpriteFrame),
  source: SpriteProjectSource,
  exportSettings: ExportSettings,
  /** Raised with every change of the document. */
  revision: z.number(),
});
export type SpriteProject = z.infer<typeof SpriteProject>;

export const UNTITLED = 'Untitled sprite';

/** What exported files are named after. Without a name only the extension would be left: a hidden file. */
export const fileStem = ({ name }: Pick<SpriteProject, 'name'>): string => (name.trim() === '' ? UNTITLED : name);

let idsMade = 0;

export function newSpriteId(prefix = 'id'): string {
  const id = `${prefix}_${Date.now().toString(36)}_${idsMade.toString(36)}`;
  idsMade += 1;
  return id;
}

export function createSpriteFrame(durationMs = 100): SpriteFrame {
  return {
    id: newSpriteId('frm'),
    durationMs,
    offset: { x: 0, y: 0 },
    pivot: { x: 0.5, y: 1, preset: 'bottom-center' },
    sockets: [],
    hitboxes: [],
    events: [],
    notes: '',
  };
}

export const bumpRevision = (project: SpriteProject): SpriteProject => ({ ...project, revision: project.revision + 1 });

export const clampIndex = (index: number, count: number): number => Math.max(0, Math.min(index, count - 1));

export const clamp01 = (value: number): number => Math.max(0, Math.min(1, value));
