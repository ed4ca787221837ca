import type { LoadedSprite } from '../document/loadedSprite';
import type { SpriteProject } from '../document/spriteProject';

/** Whether all of it was written. Never fails. */
export async function saveDraft(_project: SpriteProject): Promise<boolean> {
  throw new Error('Not built yet.');
}

export async function restoreDraft(): Promise<LoadedSprite | null> {
  throw new Error('Not built yet.');
}

export async function clearDraft(): Promise<void> {
  throw new Error('Not built yet.');
}
