import type { FrameCanvas } from '../document/canvas';
import type { LoadedSprite } from '../document/loadedSprite';
import { createSpriteFrame, DEFAULT_EXPORT_SETTINGS, newSpriteId } from '../document/spriteProject';
import { type DecodedAnimation, decodeApng } from './decodeApng';
import { decodeGif } from './decodeGif';
import type { Bytes } from './pngChunks';

/** Asked while a file is being read: when something newer was opened meanwhile, reading stops and fails. */
export type StillCurrent = () => boolean;

const startsWith = (bytes: Uint8Array, ...start: number[]) => start.every((byte, at) => bytes[at] === byte);

/** By the first bytes. Every PNG may be animated. */
function sniffAnimationFormat(bytes: Uint8Array): 'apng' | 'gif' | null {
  if (startsWith(bytes, 137, 80, 78, 71)) return 'apng';
  return startsWith(bytes, 71, 73, 70, 56) ? 'gif' : null;
}

/** An animated or still PNG, or a GIF: the bytes decide, not the name. */
export async function importAnimationBytes(
  bytes: Bytes,
  fileName: string,
  isStillCurrent?: StillCurrent,
): Promise<LoadedSprite> {
  const format = sniffAnimationFormat(bytes);
  if (!format) throw new Error(`"${fileName}" is not a PNG/APNG or GIF file.`);
  return format === 'gif'
    ? gifBytesToProject(bytes, fileName, isStillCurrent)
    : apngBytesToProject(bytes, fileName, isStillCurrent);
}

export async function importAnimationFile(file: File, isStillCurrent?: StillCurrent): Promise<LoadedSprite> {
  return importAnimationBytes(new Uint8Array(await file.arrayBuffer()), file.name, isStillCurrent);
}

/** PNG and APNG only. */
export async function importApngFile(file: File, isStillCurrent?: StillCurrent): Promise<LoadedSprite> {
  return apngBytesToProject(new Uint8Array(await file.arrayBuffer()), file.name, isStillCurrent);
}

async function apngBytesToProject(bytes: Bytes, fileName: string, isStillCurrent?: StillCurrent) {
  const animation = await decodeApng(bytes, keepOnWhile(isStillCurrent));
  const kind = animation.isAnimated ? 'apng' : 'png-sequence';
  return toSprite(animation, fileName, fileName.replace(/\.a?png$/i, ''), kind);
}

async function gifBytesToProject(bytes: Bytes, fileName: string, isStillCurrent?: StillCurrent) {
  const animation = await decodeGif(bytes, keepOnWhile(isStillCurrent));
  return toSprite(animation, fileName, fileName.replace(/\.gif$/i, ''), 'png-sequence');
}

const keepOnWhile =
  (isStillCurrent: StillCurrent = () => true) =>
  () => {
    if (!isStillCurrent()) throw new Error('Something else was opened meanwhile.');
  };

function toSprite(
  { width, height, loopCount, frames: decoded }: DecodedAnimation,
  fileName: string,
  name: string,
  kind: 'apng' | 'png-sequence',
): LoadedSprite {
  const bitmaps = new Map<string, FrameCanvas>();
  const frames = decoded.map(({ canvas, durationMs }) => {
    const frame = createSpriteFrame(durationMs);
    bitmaps.set(frame.id, canvas);
    return frame;
  });
  return {
    project: {
      schemaVersion: 1,
      id: newSpriteId('prj'),
      name,
      canvasWidth: width,
      canvasHeight: height,
      mode: Math.max(width, height) <= 128 ? 'pixel' : 'sprite',
      frames,
      source: {
        fileName,
        kind,
        importedAt: Date.now(),
        originalFrameCount: frames.length,
        originalLoopCount: loopCount,
      },
      exportSettings: { ...DEFAULT_EXPORT_SETTINGS },
      revision: 0,
    },
    bitmaps,
  };
}
