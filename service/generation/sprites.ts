// Sprites: the finished ones for the figures that they show, else the reference picture itself, set in motion.
import { readFile } from 'node:fs/promises';
import sharp from 'sharp';
import { type Bitmap, encodeApng, encodePng } from '../drawing/png';
import { animate, type Motion } from '../drawing/puppet';
import { artFile } from './art';
import { cutOut } from './cutOut';

interface Look {
  /** "#RRGGBB"; transparent without it. */
  background?: string | undefined;
  /** 1 is the usual speed. */
  speed: number;
}

export type SpriteRecipe = Look & { kind: 'sprite'; as: 'animation' | 'sheet' } & (
    | { sheet: string; milliseconds: number[] }
    | { figure: string; motion: Motion }
    | { picture: string; motion: Motion }
  );

const FRAME_SIZE = 128;
const COLOURS = 28;
const milliseconds: Record<Motion, number> = { idle: 140, walk: 100, run: 70, jump: 80, attack: 80 };

export async function drawSprite(recipe: SpriteRecipe, read: (upload: string) => Uint8Array): Promise<Buffer> {
  const animated = async () => {
    if ('sheet' in recipe) return { frames: await framesOf(recipe.sheet), times: recipe.milliseconds };
    const picture = 'figure' in recipe ? await readFile(artFile(recipe.figure)) : read(recipe.picture);
    return { frames: await framesFrom(picture, recipe.motion), times: [milliseconds[recipe.motion]] };
  };
  const { frames, times } = await animated();
  const { background } = recipe;
  const filled = background ? frames.map((frame) => onColour(frame, background)) : frames;
  if (recipe.as === 'sheet') return encodePng(sideBySide(filled));
  return encodeApng(
    filled,
    filled.map((_, index) => Math.round(times[index % times.length]! / recipe.speed)),
  );
}

/** The frames of a finished sheet, which stand in one row. Small ones grow without losing their edges. */
async function framesOf(sheet: string): Promise<Bitmap[]> {
  const { height, width } = await sharp(artFile(sheet)).metadata();
  const scale = Math.max(1, Math.round(FRAME_SIZE / height));
  const { data, info } = await sharp(artFile(sheet))
    .ensureAlpha()
    .resize(width * scale, height * scale, { kernel: 'nearest' })
    .raw()
    .toBuffer({ resolveWithObject: true });
  const size = info.height;
  return Array.from({ length: info.width / size }, (_, frame) => {
    const pixels = new Uint8Array(size * size * 4);
    for (let y = 0; y < size; y++) {
      const start = (y * info.width + frame * size) * 4;
      pixels.set(data.subarray(start, start + size * 4), y * size * 4);
    }
    return { width: size, height: size, pixels };
  });
}

async function framesFrom(picture: Uint8Array, motion: Motion): Promise<Bitmap[]> {
  const figure = await cutOut(picture);
  const source = figure
    ? sharp(figure.pixels, { raw: { width: figure.width, height: figure.height, channels: 4 } })
    : sharp(picture);
  // Few colours and no smooth edges make pixel art of it.
  const small = await source
    .resize(FRAME_SIZE, FRAME_SIZE, { fit: 'inside', kernel: 'cubic' })
    .modulate({ saturation: 1.15 })
    .png({ palette: true, colours: COLOURS, dither: 0 })
    .toBuffer();
  const { data, info } = await sharp(small).ensureAlpha().raw().toBuffer({ resolveWithObject: true });
  return animate({ width: info.width, height: info.height, pixels: data }, motion, FRAME_SIZE);
}

function onColour({ width, height, pixels }: Bitmap, colour: string): Bitmap {
  const background = [1, 3, 5].map((start) => Number.parseInt(colour.slice(start, start + 2), 16));
  const filled = new Uint8Array(pixels.length);
  for (let index = 0; index < pixels.length; index += 4) {
    const share = pixels[index + 3]! / 255;
    for (const [channel, behind] of background.entries()) {
      filled[index + channel] = pixels[index + channel]! * share + behind * (1 - share);
    }
    filled[index + 3] = 255;
  }
  return { width, height, pixels: filled };
}

function sideBySide(frames: Bitmap[]): Bitmap {
  const { width, height } = frames[0]!;
  const sheet = { width: width * frames.length, height, pixels: new Uint8Array(width * frames.length * height * 4) };
  for (const [index, frame] of frames.entries()) {
    for (let y = 0; y < height; y++) {
      const row = frame.pixels.subarray(y * width * 4, (y + 1) * width * 4);
      sheet.pixels.set(row, (y * sheet.width + index * width) * 4);
    }
  }
  return sheet;
}
