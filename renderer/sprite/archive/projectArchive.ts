import type { LoadedSprite } from '../document/loadedSprite';
import type { SpriteProject } from '../document/spriteProject';

/** The open project with its pixels, as one file that `loadProjectFile` reads back. */
export async function saveProjectFile(_project: SpriteProject): Promise<void> {
  throw new Error('Not built yet.');
}

export async function loadProjectFile(_file: Blob): Promise<LoadedSprite> {
  throw new Error('Not built yet.');
}
