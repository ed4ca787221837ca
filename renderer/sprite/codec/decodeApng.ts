import { type FrameCanvas, type FrameContext, paintCanvas } from '../document/canvas';
import { assertFramesFit } from '../document/frameLimits';
import {
  type ApngFrame,
  BLEND_SOURCE,
  DISPOSE_BACKGROUND,
  DISPOSE_PREVIOUS,
  type PngFile,
  parsePngFile,
} from './apngFrames';
import { assemblePng, type Bytes, buildPngChunk, viewOf } from './pngChunks';
import { readAhead } from './readAhead';

export interface DecodedFrame {
  /** The whole picture, as it is seen during the frame. */
  canvas: FrameCanvas;
  durationMs: number;
}

export interface DecodedAnimation {
  width: number;
  height: number;
  /** 0 plays for ever. */
  loopCount: number;
  isAnimated: boolean;
  frames: DecodedFrame[];
}

/** A frame's image alone, through a PNG file of its own. */
function decodeApngFrame({ header, ancillary }: PngFile, { control, parts }: ApngFrame): Promise<ImageBitmap> {
  const own = header.slice();
  viewOf(own).setUint32(0, control.width);
  viewOf(own).setUint32(4, control.height);
  return createImageBitmap(
    assemblePng([
      buildPngChunk('IHDR', own),
      ...ancillary.map(({ type, data }) => buildPngChunk(type, data)),
      ...parts.map((part) => buildPngChunk('IDAT', part)),
      buildPngChunk('IEND'),
    ]),
  );
}

/** `keepOn` is called before each frame, and cancels the decoding by throwing. */
export async function decodeApng(bytes: Bytes, keepOn: () => void = () => {}): Promise<DecodedAnimation> {
  const file = parsePngFile(bytes);
  const { width, height, animation } = file;
  assertFramesFit(width, height, animation?.frames.length ?? 1);
  if (!animation) {
    const image = await createImageBitmap(new Blob([bytes], { type: 'image/png' }));
    const canvas = paintCanvas(width, height, (context) => context.drawImage(image, 0, 0));
    image.close();
    return { width, height, loopCount: 0, isAnimated: false, frames: [{ canvas, durationMs: 100 }] };
  }

  const frames: DecodedFrame[] = [];
  /** Paints what lies under the next frame. */
  let paintGround = (_context: FrameContext) => {};
  const images = readAhead(animation.frames, {
    load: (frame) => decodeApngFrame(file, frame),
    release: (image) => image.close(),
    ahead: 4,
  });
  for await (const [{ control }, image] of images) {
    keepOn();
    const { x, y, disposeOp, blendOp, durationMs } = control;
    const clear = (context: FrameContext) => context.clearRect(x, y, control.width, control.height);
    const canvas = paintCanvas(width, height, (context) => {
      paintGround(context);
      if (blendOp === BLEND_SOURCE) clear(context);
      context.drawImage(image, x, y);
    });
    frames.push({ canvas, durationMs });
    if (disposeOp !== DISPOSE_PREVIOUS) {
      paintGround = (context) => {
        context.drawImage(canvas, 0, 0);
        if (disposeOp === DISPOSE_BACKGROUND) clear(context);
      };
    }
  }
  return { width, height, loopCount: animation.loopCount, isAnimated: true, frames };
}
