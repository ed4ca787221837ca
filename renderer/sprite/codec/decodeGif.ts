import { paintCanvas } from '../document/canvas';
import { assertFramesFit } from '../document/frameLimits';
import type { DecodedAnimation, DecodedFrame } from './decodeApng';
import type { Bytes } from './pngChunks';
import { readAhead } from './readAhead';

/** `keepOn` is called before each frame, and cancels the decoding by throwing. */
export async function decodeGif(bytes: Bytes, keepOn: () => void = () => {}): Promise<DecodedAnimation> {
  if (typeof ImageDecoder === 'undefined') {
    throw new Error('GIF import needs the desktop shell (the animated-image decoder is unavailable here).');
  }
  const decoder = new ImageDecoder({ data: bytes, type: 'image/gif' });
  try {
    await decoder.tracks.ready;
    const track = decoder.tracks.selectedTrack;
    if (!track?.frameCount) throw new Error('The GIF contains no decodable frames.');
    const indexes = Array.from({ length: track.frameCount }, (_, index) => index);
    const images = readAhead(indexes, {
      load: async (frameIndex) => (await decoder.decode({ frameIndex })).image,
      release: (image) => image.close(),
      ahead: 1,
    });
    const frames: DecodedFrame[] = [];
    for await (const [, image] of images) {
      keepOn();
      if (frames.length === 0) assertFramesFit(image.displayWidth, image.displayHeight, indexes.length);
      const { displayWidth, displayHeight } = image;
      const canvas = paintCanvas(displayWidth, displayHeight, (context) => context.drawImage(image, 0, 0));
      frames.push({ canvas, durationMs: toMilliseconds(image.duration) });
    }
    const { width, height } = frames.at(-1)?.canvas ?? { width: 0, height: 0 };
    return { width, height, loopCount: playsOf(track.repetitionCount), isAnimated: false, frames };
  } finally {
    decoder.close();
  }
}

/** As in browsers, a frame without a delay lasts 100 ms. */
const toMilliseconds = (microseconds: number | null): number =>
  microseconds ? Math.max(10, Math.round(microseconds / 1000)) : 100;

/** 0 plays for ever; a file that names no repetitions plays once. */
export const playsOf = (repetitions: number): number =>
  Number.isFinite(repetitions) ? Math.max(1, Math.round(repetitions)) : 0;
