import type { FrameCanvas } from '../document/canvas';
import type { SpriteProject } from '../document/spriteProject';
import type { SpriteQaIssue } from '../state/spriteEditorStore';

export const qaSeverityOrder: Record<SpriteQaIssue['severity'], number> = { error: 0, warning: 1, info: 2 };

/** What would look wrong in a game. */
export function runSpriteQa(_project: SpriteProject): SpriteQaIssue[] {
  throw new Error('Not built yet.');
}

/** How much two bitmaps differ where both have pixels, from 0 to 255. */
export function frameDifference(_one: FrameCanvas, _other: FrameCanvas): number {
  throw new Error('Not built yet.');
}
