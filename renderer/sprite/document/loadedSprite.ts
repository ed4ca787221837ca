import type { FrameCanvas } from './canvas';
import type { SpriteProject } from './spriteProject';

/**
 * An animation that was read from somewhere and isn't shown yet: the open one stays as it is until `showLoadedProject`
 * gets the two. Whoever reads asks `beginLoad` first, and shows the result, or the failure, only while that load is
 * current.
 */
export interface LoadedSprite {
  project: SpriteProject;
  /** By frame id. */
  bitmaps: ReadonlyMap<string, FrameCanvas>;
}
