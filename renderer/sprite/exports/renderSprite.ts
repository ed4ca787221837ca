import type { FrameCanvas } from '../document/canvas';
import type { ExportSettings, SpriteFrame, SpriteProject } from '../document/spriteProject';
import type { SheetPlacement } from './spriteMetadata';

/** The frame as it is exported: moved by its offset, enlarged without smoothing. */
export function renderExportFrame(_frame: SpriteFrame, _width: number, _height: number, _scale = 1): FrameCanvas {
  throw new Error('Not built yet.');
}

export interface SpriteSheet {
  canvas: FrameCanvas;
  placements: SheetPlacement[];
  columns: number;
  rows: number;
}

export function packSpriteSheet(_project: SpriteProject, _settings: ExportSettings): SpriteSheet {
  throw new Error('Not built yet.');
}
