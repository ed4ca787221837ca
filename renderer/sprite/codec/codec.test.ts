// @vitest-environment node
import '../testing/canvasInNode';
import { PNG } from 'pngjs';
import UPNG from 'upng-js';
import { describe, expect, it } from 'vitest';
import { contextOf, createCanvas, readPixels } from '../document/canvas';
import { drawPng, frameControl, writeApng } from '../testing/writeApng';
import { parseFrameControl } from './apngFrames';
import { decodeApng } from './decodeApng';
import { playsOf } from './decodeGif';
import { encodeApng } from './encodeApng';
import { importAnimationBytes, importApngFile } from './importAnimation';
import { assemblePng, type Bytes, buildPngChunk, parsePngChunks, viewOf } from './pngChunks';

const bytesOf = async (file: Blob): Promise<Bytes> => new Uint8Array(await file.arrayBuffer());

/** Faint pixels round a little differently from program to program. */
function expectSamePixels(ours: ArrayLike<number>, theirs: ArrayLike<number>, name: string) {
  const off = Array.from(ours).filter((value, at) => {
    const alpha = theirs[at - (at % 4) + 3] ?? 0;
    return alpha > 0 && Math.abs(value - (theirs[at] ?? 0)) > 3;
  });
  expect([ours.length, off.length], name).toEqual([theirs.length, 0]);
}

describe('reading', () => {
  const whole = { x: 0, y: 0, width: 12, height: 12, dispose: 0, blend: 0 };
  const part = { x: 3, y: 2, width: 6, height: 7, dispose: 0, blend: 1 };

  it.each([0, 1, 2].flatMap((dispose) => [0, 1].map((blend) => ({ dispose, blend }))))(
    'composes frames as other programs do (%o)',
    async (kind) => {
      // The other decoder fails when the first frame disposes to the previous one.
      const frames = [
        { ...whole, dispose: kind.dispose % 2 },
        { ...part, ...kind },
        { ...part, x: 5, ...kind },
        { ...part, y: 4 },
      ];
      const file = await writeApng(12, frames);
      const ours = (await decodeApng(file)).frames.map(({ canvas }) => readPixels(canvas).data);
      const theirs = UPNG.toRGBA8(UPNG.decode(file.buffer));
      expect(theirs).toHaveLength(4);
      for (const [index, pixels] of theirs.entries()) {
        expectSamePixels(ours[index] ?? [], new Uint8Array(pixels), `frame ${index + 1}`);
      }
      // The fallback picture for viewers without APNG is none of the frames.
      const behindPicture = await decodeApng(await writeApng(12, frames, { separateImage: true }));
      expect(behindPicture.frames.map(({ canvas }) => readPixels(canvas).data)).toEqual(ours);
    },
  );

  it('puts the empty canvas back after a first frame that leaves nothing', async () => {
    const shown = async (dispose: number) => {
      const { frames } = await decodeApng(await writeApng(12, [{ ...whole, dispose }, part]));
      return frames.map(({ canvas }) => readPixels(canvas).data);
    };
    expect(await shown(2)).toEqual(await shown(1));
  });

  it.each([
    [0, 0, 10],
    [1, 0, 10],
    [3, 100, 30],
    [1, 3, 333],
    [2, 1, 2000],
  ])('shows a frame of %i/%i s for %i ms', (numerator, denominator, milliseconds) => {
    expect(parseFrameControl(frameControl({ ...whole, delay: [numerator, denominator] })).durationMs).toBe(
      milliseconds,
    );
  });

  it('gives an animation that plays once one play, and an endless one 0', () => {
    expect([0, 1, 2, Number.POSITIVE_INFINITY].map(playsOf)).toEqual([1, 1, 2, 0]);
  });

  it('makes documents of still and animated files, whatever is wrong with their checksums and ends', async () => {
    const still = drawPng(129, 64, 3);
    const sprite = await importAnimationBytes(Uint8Array.of(...still, 1, 2, 3), 'idle.png.PNG');
    expect(sprite.project).toMatchObject({
      name: 'idle.png',
      mode: 'sprite',
      canvasWidth: 129,
      canvasHeight: 64,
      source: { fileName: 'idle.png.PNG', kind: 'png-sequence', originalFrameCount: 1, originalLoopCount: 0 },
    });
    expect(sprite.project.frames.map(({ durationMs }) => durationMs)).toEqual([100]);

    const file = new File(
      [await writeApng(16, [{ ...whole, width: 16, height: 16 }, whole], { plays: 4 })],
      'walk.APNG',
    );
    const { project, bitmaps } = await importApngFile(file);
    expect(project).toMatchObject({ name: 'walk', mode: 'pixel', source: { kind: 'apng', originalLoopCount: 4 } });
    expect(project.frames.map(({ id }) => bitmaps.get(id)?.width)).toEqual([16, 16]);
  });

  it.each<[string, () => Bytes | Promise<Bytes>, string]>([
    ['a photo', () => Uint8Array.of(255, 216, 255, 224), '"x.png" is not a PNG/APNG or GIF file.'],
    ['nothing', () => new Uint8Array(), '"x.png" is not a PNG/APNG or GIF file.'],
    [
      'a GIF without the browser’s decoder',
      () => new TextEncoder().encode('GIF89a'),
      'GIF import needs the desktop shell',
    ],
    ['a PNG without a header', () => bytesOf(assemblePng([buildPngChunk('IEND')])), 'PNG is missing IHDR'],
    ['an animation without images', () => writeApng(12, []), 'APNG contains no frame data'],
    [
      'more pixels than the editor can hold',
      async () => {
        const file = drawPng(1, 1, 1);
        viewOf(file).setUint32(16, 30_000);
        viewOf(file).setUint32(20, 30_000);
        return file;
      },
      "1 frame(s) of 30000×30000 pixels don't fit into the editor",
    ],
    [
      'more frames than the timeline can show',
      () => writeApng(12, Array(2_001).fill(whole)),
      "2001 frame(s) of 12×12 pixels don't fit into the editor",
    ],
  ])('refuses %s', async (_, makeFile, message) => {
    await expect(importAnimationBytes(await makeFile(), 'x.png')).rejects.toThrow(message);
  });

  it('stops when something newer was opened', async () => {
    const file = await writeApng(12, [whole, whole, whole]);
    let asked = 0;
    await expect(importAnimationBytes(file, 'x.png', () => ++asked < 2)).rejects.toThrow();
    expect(asked).toBe(2);
  });
});

describe('writing', () => {
  const frame = (color: string, durationMs: number, size = 20) => {
    const canvas = createCanvas(size, size);
    const context = contextOf(canvas);
    context.fillStyle = color;
    context.fillRect(2, 3, 10, 11);
    return { canvas, durationMs };
  };

  it('makes files that other programs read as they were drawn', async () => {
    const frames = [frame('#ff8800', 90), frame('#0044ffff', 250), frame('#00000080', 10)];
    const file = await bytesOf(await encodeApng(frames, 3));
    const read = UPNG.decode(file.buffer);
    expect(read.tabs.acTL).toEqual({ num_frames: 3, num_plays: 3 });
    expect(read.frames.map(({ delay }) => delay)).toEqual([90, 250, 10]);
    for (const [index, pixels] of UPNG.toRGBA8(read).entries()) {
      expect([...new Uint8Array(pixels)]).toEqual([...readPixels(frames[index]?.canvas ?? createCanvas(1, 1)).data]);
    }
    // pngjs checks every CRC.
    expect([...PNG.sync.read(Buffer.from(file)).data]).toEqual([...new Uint8Array(UPNG.toRGBA8(read)[0] ?? [])]);

    const numbers = parsePngChunks(file).flatMap(({ type, data }) =>
      ['fcTL', 'fdAT'].includes(type) ? [viewOf(data).getUint32(0)] : [],
    );
    expect(numbers).toEqual(numbers.map((_, index) => index));
  });

  it('keeps the time of very long frames as well as 16 bits allow', async () => {
    const times = [65_535, 65_536, 700_004, 7_000_040, 100_000_000];
    const file = await bytesOf(await encodeApng(times.map((time) => frame('#fff', time, 1))));
    const { frames } = await decodeApng(file);
    expect(frames.map(({ durationMs }) => durationMs)).toEqual([65_535, 65_540, 700_000, 7_000_000, 65_535_000]);
  });

  it('refuses no frames, and frames of two sizes', async () => {
    await expect(encodeApng([])).rejects.toThrow('No frames to encode');
    await expect(encodeApng([frame('#fff', 10), frame('#fff', 10, 8)])).rejects.toThrow('the same size');
  });
});
