import type { LoadedSprite } from '../document/loadedSprite';

/** Asked while a file is being read: when something newer was opened meanwhile, reading stops and fails. */
export type StillCurrent = () => boolean;

/** An animated or still PNG, or a GIF: the bytes decide, not the name. */
export async function importAnimationBytes(
  _bytes: Uint8Array,
  _fileName: string,
  _isStillCurrent: StillCurrent = () => true,
): Promise<LoadedSprite> {
  throw new Error('Not built yet.');
}

export async function importAnimationFile(_file: File, _isStillCurrent?: StillCurrent): Promise<LoadedSprite> {
  throw new Error('Not built yet.');
}

/** PNG and APNG only. */
export async function importApngFile(_file: File, _isStillCurrent?: StillCurrent): Promise<LoadedSprite> {
  throw new Error('Not built yet.');
}
