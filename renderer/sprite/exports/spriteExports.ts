// Each is done when every file has reached `downloadBlob`, and fails with the first error. The files show the open project
// as it was at the start.
import type { SpriteProject } from '../document/spriteProject';

export async function exportApng(_project: SpriteProject): Promise<void> {
  throw new Error('Not built yet.');
}

export async function exportPngSequence(_project: SpriteProject): Promise<void> {
  throw new Error('Not built yet.');
}

export async function exportSpriteSheet(_project: SpriteProject): Promise<void> {
  throw new Error('Not built yet.');
}

export async function exportMetadataOnly(_project: SpriteProject): Promise<void> {
  throw new Error('Not built yet.');
}

export async function exportSpritePackage(_project: SpriteProject): Promise<void> {
  throw new Error('Not built yet.');
}
