// Somebody's own picture, painted anew: as it is, or from all sides.
import { readFile } from 'node:fs/promises';
import sharp, { type Sharp } from 'sharp';
import { artFile } from './art';
import { clear, cutSize, png, type Size, settle, unpacked, wholeWithin, withoutBackground } from './pictures';

export interface RedrawingRecipe extends Size {
  kind: 'redrawing';
  /** The address of an upload. */
  picture: string;
}

/** Somebody from all sides who is known from one. */
export interface ViewsRecipe extends Size {
  kind: 'views';
  /** The address of an upload. */
  picture: string;
  /** The piece of art that it shows, without what stands behind it there. */
  figure?: string | undefined;
  transparent: boolean;
}

/** Whether its top row is of one colour, or clear. */
async function hasPlainBackground(picture: Uint8Array): Promise<boolean> {
  const { width } = await sharp(picture).metadata();
  const seen = sharp(picture).flatten({ background: '#808080' });
  const { channels } = await (await settle(seen.extract({ left: 0, top: 0, width, height: 1 }))).stats();
  return channels.every(({ stdev }) => stdev < 8);
}

/** Front, side and back, as far as one side tells of them. */
export async function drawViews(recipe: ViewsRecipe, reference: Uint8Array): Promise<Buffer> {
  const picture = recipe.figure ? await readFile(artFile(recipe.figure)) : reference;
  if (!(await hasPlainBackground(picture))) return redraw(recipe, picture);
  const size = cutSize(recipe);
  const room = size.width / 3;
  const subject = await withoutBackground(picture);
  const front = await settle(
    subject.resize(Math.round(room * 0.84), Math.round(size.height * 0.84), { fit: 'inside' }),
  );
  const { width, height } = await front.metadata();
  const views = [
    front.clone(),
    front.clone().resize(Math.ceil(width * 0.6), height, { fit: 'fill' }),
    front.clone().flop().modulate({ brightness: 0.8 }),
  ];
  const placed = await Promise.all(
    views.map(async (view, index) => {
      const { data, info } = await view.png(unpacked).toBuffer({ resolveWithObject: true });
      const left = Math.round((index + 0.5) * room - info.width / 2);
      return { input: data, left, top: Math.round((size.height - height) / 2) };
    }),
  );
  const background = recipe.transparent ? clear : '#e9e2d5';
  return painted(await settle(sharp({ create: { ...size, channels: 4, background } }).composite(placed)));
}

export async function redraw(order: Size, picture: Uint8Array): Promise<Buffer> {
  return painted(await wholeWithin(cutSize(order), await settle(sharp(picture).rotate())));
}

/** Small surfaces grow together, as under a broad brush. */
async function painted(picture: Sharp): Promise<Buffer> {
  const surfaces = await settle(picture.median(5));
  return png(surfaces.modulate({ saturation: 1.18, brightness: 1.02 }).sharpen({ sigma: 1.4 }));
}
