// Makes a picture of the size that was asked for from a finished piece. A piece that somebody has had before comes from
// another side, at another time of day.
import { readFile } from 'node:fs/promises';
import sharp, { type Sharp } from 'sharp';
import { artFile } from './art';
import { cutOut } from './cutOut';

export interface Size {
  width: number;
  height: number;
}

/** The mean of red, green and blue, and how far they spread around it. */
export interface Palette {
  mean: number[];
  spread: number[];
}

export interface PictureRecipe extends Size {
  kind: 'picture';
  /** A piece of art. */
  file: string;
  /** All of the piece has to be seen. */
  whole?: boolean;
  /** Scenery behind a figure; without it the background stays transparent. */
  backdrop?: string | undefined;
  /** Scenery fades away towards its edges then. */
  transparent?: boolean;
  repeats: number;
  photo?: boolean;
  /** The colours of a reference picture. */
  palette?: Palette | undefined;
}

export interface IconsRecipe extends Size {
  kind: 'icons';
  files: string[];
  transparent: boolean;
  repeats: number;
  palette?: Palette | undefined;
}

/** Brightness, saturation, and what each colour is multiplied with. */
const lights = [
  { brightness: 1, saturation: 1, colours: [1, 1, 1] },
  { brightness: 1.02, saturation: 1.08, colours: [1.1, 0.98, 0.86] },
  { brightness: 0.82, saturation: 0.92, colours: [0.84, 0.94, 1.16] },
  { brightness: 1.08, saturation: 0.85, colours: [1.02, 1.03, 0.98] },
  { brightness: 0.95, saturation: 1.12, colours: [1.08, 0.9, 1.08] },
];
/** How much of the reference's colours a picture takes over. */
const PALETTE_SHARE = 0.65;

/** For pictures that only go on to the next step. */
export const unpacked = { compressionLevel: 0 };
export const clear = { r: 0, g: 0, b: 0, alpha: 0 };

async function linear(picture: Sharp, factors: number[], offsets = [0, 0, 0]): Promise<Sharp> {
  const { channels } = await picture.clone().metadata();
  return channels === 4 ? picture.linear([...factors, 1], [...offsets, 0]) : picture.linear(factors, offsets);
}

/** Renders the steps so far: within one pipeline the library has an order of its own. */
export async function settle(picture: Sharp): Promise<Sharp> {
  const { data, info } = await picture.raw().toBuffer({ resolveWithObject: true });
  return sharp(data, { raw: info });
}

const shrink = ({ width, height }: Size, scale: number): Size => ({
  width: Math.round(width / Math.max(1, scale)),
  height: Math.round(height / Math.max(1, scale)),
});

/** The long side of what is cut out of a piece or painted anew: sharp enough, and quickly made. */
const LONG_SIDE = 1024;
export const cutSize = (wanted: Size) => shrink(wanted, Math.max(wanted.width, wanted.height) / LONG_SIDE);

/** The wanted proportions, as large as the art allows that fills `share` of them. */
async function sizeAround(wanted: Size, art: Sharp, share: number): Promise<Size> {
  const { info } = await art.clone().raw().toBuffer({ resolveWithObject: true });
  return shrink(wanted, Math.min((wanted.width * share) / info.width, (wanted.height * share) / info.height));
}

/** Whether a cut of these proportions would leave less than half of the piece. */
async function isOfAnotherForm({ width, height }: Size, art: Sharp): Promise<boolean> {
  const own = await art.clone().metadata();
  const ratio = (width * own.height) / (height * own.width);
  return Math.min(ratio, 1 / ratio) < 0.5;
}

const FIGURE_SHARE = 0.86;
const closerAt = (repeats: number) => 1 + (repeats % 3) * 0.1;

/** A cut of the wanted proportions; the more often it was seen, the closer. */
async function scene(file: string, { width, height }: Size, repeats: number): Promise<Sharp> {
  const closer = closerAt(repeats);
  const wide = { width: Math.round(width * closer), height: Math.round(height * closer) };
  const art = sharp(artFile(file)).removeAlpha();
  const own = await art.metadata();
  // Tall pieces show their subject a little above the middle; what draws attention may be the sky over it.
  const fit = own.height > own.width ? 'outside' : 'cover';
  const cut = await settle(art.resize({ ...wide, fit, position: 'attention' }));
  const room = await cut.metadata();
  const share = repeats % 2 === 0 ? 0.5 : 0.25;
  return cut.extract({
    left: Math.round((room.width - width) * share),
    top: Math.round((room.height - height) * 0.24),
    width,
    height,
  });
}

async function figure(file: string, size: Size): Promise<Sharp> {
  const inner = { width: Math.round(size.width * FIGURE_SHARE), height: Math.round(size.height * FIGURE_SHARE) };
  const drawn = sharp(await sharp(artFile(file)).trim().png(unpacked).toBuffer()).resize({
    ...inner,
    fit: 'contain',
    background: clear,
  });
  const [left, top] = [Math.floor((size.width - inner.width) / 2), Math.floor((size.height - inner.height) / 2)];
  return settle(
    drawn.extend({
      left,
      top,
      right: size.width - inner.width - left,
      bottom: size.height - inner.height - top,
      background: clear,
    }),
  );
}

export async function paletteOf(picture: Uint8Array): Promise<Palette> {
  const { channels } = await sharp(picture).flatten({ background: '#808080' }).toColourspace('srgb').stats();
  const three = [0, 1, 2].map((index) => channels[index] ?? channels[0]!);
  return { mean: three.map(({ mean }) => mean), spread: three.map(({ stdev }) => stdev) };
}

export async function drawPicture(recipe: PictureRecipe): Promise<Buffer> {
  const { file, backdrop, repeats } = recipe;
  const isScene = !file.endsWith('.png');
  const isCutOut = recipe.whole && recipe.transparent;
  const art = isCutOut ? await withoutBackground(await readFile(artFile(file))) : sharp(artFile(file));
  const isWhole = recipe.whole || (isScene && (await isOfAnotherForm(recipe, art)));
  let size: Size;
  if (isWhole) size = await sizeAround(recipe, art, 1);
  else if (isScene) size = cutSize(recipe);
  else size = await sizeAround(recipe, art.clone().trim(), FIGURE_SHARE);
  let picture: Sharp;
  if (isWhole) picture = await wholeWithin(size, art, recipe.whole);
  else if (isScene) picture = await scene(file, size, repeats);
  else if (!backdrop) picture = await figure(file, size);
  else {
    // Blurred while it is small: that is quicker.
    const small = shrink(size, 4);
    const behind = (await scene(backdrop, small, repeats)).blur(Math.max(small.width, small.height) / 70);
    picture = (await settle(behind))
      .resize({ ...size, fit: 'fill' })
      .composite([{ input: await (await figure(file, size)).png(unpacked).toBuffer() }]);
  }
  picture = await settle(repeats % 2 === 1 && !recipe.whole ? picture.flop() : picture);
  picture = await coloured(picture, recipe);
  if (recipe.photo) picture = await photographed(picture, size);
  if (recipe.transparent && isScene && !isCutOut) picture = await vignette(picture, size);
  return png(picture);
}

/** Scenery on nothing: it ends in a soft edge. */
async function vignette(picture: Sharp, { width, height }: Size): Promise<Sharp> {
  const mask = Buffer.from(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><radialGradient id="g"><stop offset=".72" stop-color="#fff"/><stop offset="1" stop-color="#fff" stop-opacity="0"/></radialGradient><rect width="100%" height="100%" fill="url(#g)"/></svg>`,
  );
  const opaque = await settle(picture.ensureAlpha());
  return opaque.composite([{ input: mask, blend: 'dest-in' }]);
}

/** The number that makes the icons large and leaves few places empty. */
function columnsFor(count: number, { width, height }: Size): number {
  const worth = (columns: number) => {
    const rows = Math.ceil(count / columns);
    return Math.min(width / columns, height / rows) * (count / (columns * rows));
  };
  const numbers = Array.from({ length: count }, (_, index) => index + 1);
  return numbers.reduce((best, columns) => (worth(columns) >= worth(best) ? columns : best));
}

/** Icons in rows and columns, each as large as the room allows, up to twice its own size. */
export async function drawIcons({ files, transparent, ...order }: IconsRecipe): Promise<Buffer> {
  const columns = columnsFor(files.length, order);
  const rows = Math.ceil(files.length / columns);
  const share = files.length > 1 ? 0.82 : 0.9;
  const room = Math.min(order.width / columns, order.height / rows);
  const cell = { width: room, height: room };
  const own = (await sizeAround(cell, sharp(artFile(files[0]!)), share)).width;
  return drawBoard(files, transparent, { ...order, ...shrink(order, room / (2 * own)) }, { columns, rows, share });
}

async function drawBoard(
  files: string[],
  transparent: boolean,
  recipe: Omit<IconsRecipe, 'files' | 'transparent'>,
  { columns, rows, share }: { columns: number; rows: number; share: number },
): Promise<Buffer> {
  const { width, height } = recipe;
  const cell = Math.floor(Math.min(width / columns, height / rows));
  const icon = Math.round(cell * share);
  const edge = (length: number, count: number) => Math.round((length - count * cell) / 2 + (cell - icon) / 2);
  const placed = await Promise.all(
    files.map(async (file, index) => {
      const row = Math.floor(index / columns);
      const inThisRow = Math.min(columns, files.length - row * columns);
      return {
        input: await sharp(artFile(file))
          .resize(icon, icon, { fit: 'contain', background: clear })
          .png(unpacked)
          .toBuffer(),
        left: edge(width, inThisRow) + (index % columns) * cell,
        top: edge(height, rows) + row * cell,
      };
    }),
  );
  const empty = sharp({ create: { width, height, channels: 4, background: clear } });
  const icons = await coloured(await settle(empty.composite(placed)), recipe);
  if (transparent) return png(icons);
  return png(sharp(boardBehind(recipe)).composite([{ input: await icons.png(unpacked).toBuffer() }]));
}

export async function withoutBackground(picture: Uint8Array): Promise<Sharp> {
  const subject = await cutOut(picture, LONG_SIDE);
  if (!subject) return sharp(picture);
  const { width, height, pixels } = subject;
  return sharp(pixels, { raw: { width, height, channels: 4 } });
}

export const png = (picture: Sharp) => picture.png({ compressionLevel: 6 }).toBuffer();

/** All of it: where it ends too early, it fades into a blur of the paper that it is on, or of itself. */
export async function wholeWithin({ width, height }: Size, art: Sharp, isOnPaper = false): Promise<Sharp> {
  const { isOpaque } = await art.clone().stats();
  if (!isOpaque) return settle(art.resize(width, height, { fit: 'contain', background: clear }));
  const drawn = await settle(art.resize(width, height, { fit: 'inside' }));
  const { width: inner, height: tall } = await drawn.clone().metadata();
  const [left, top] = [Math.floor((width - inner) / 2), Math.floor((height - tall) / 2)];
  if (left + top === 0) return drawn;
  const sides = { left, right: width - inner - left, top, bottom: height - tall - top };
  const around = await settle(drawn.clone().extend({ ...sides, extendWith: isOnPaper ? 'copy' : 'mirror' }));
  const blurred = await settle(around.resize(Math.ceil(width / 16), Math.ceil(height / 16), { fit: 'fill' }).blur(4));
  const end = left > 0 ? 'x2="1"' : 'x2="0" y2="1"';
  const fading = Buffer.from(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${inner}" height="${tall}"><linearGradient id="g" ${end}><stop stop-opacity="0"/><stop offset=".15"/><stop offset=".85"/><stop offset="1" stop-opacity="0"/></linearGradient><rect width="100%" height="100%" fill="url(#g)"/></svg>`,
  );
  const faded = drawn.ensureAlpha().composite([{ input: fading, blend: 'dest-in' }]);
  const input = await faded.png(unpacked).toBuffer();
  return settle(blurred.resize(width, height, { fit: 'fill' }).composite([{ input, left, top }]));
}

/** A light for each time that somebody has had the piece, and the colours of the reference. */
async function coloured(
  drawn: Sharp,
  { repeats, palette }: Pick<PictureRecipe, 'repeats' | 'palette'>,
): Promise<Sharp> {
  const light = lights[repeats % lights.length]!;
  const lit = await linear(drawn, light.colours);
  const picture = await settle(lit.modulate({ brightness: light.brightness, saturation: light.saturation }));
  if (!palette) return picture;
  const own = await paletteOf(await picture.clone().png(unpacked).toBuffer());
  const factors = own.spread.map(
    (spread, index) => 1 + PALETTE_SHARE * (Math.min(1.6, palette.spread[index]! / Math.max(1, spread)) - 1),
  );
  const offsets = own.mean.map((mean, index) => {
    const target = mean + PALETTE_SHARE * (palette.mean[index]! - mean);
    return target - mean * factors[index]!;
  });
  return settle(await linear(picture, factors, offsets));
}

function boardBehind({ width, height, repeats }: Size & { repeats: number }): Buffer {
  const hue = 255 + repeats * 47;
  return Buffer.from(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><radialGradient id="g" r=".75"><stop stop-color="hsl(${hue}, 30%, 38%)"/><stop offset="1" stop-color="hsl(${hue}, 36%, 15%)"/></radialGradient><rect width="100%" height="100%" fill="url(#g)"/></svg>`,
  );
}

/** Softer colours, grain, and corners that grow dark. */
async function photographed(drawn: Sharp, { width, height }: Size): Promise<Sharp> {
  const picture = drawn.modulate({ saturation: 0.82 });
  // Grain would fill what is clear.
  if (!(await drawn.clone().stats()).isOpaque) return picture;
  const grain = await sharp({
    create: { width, height, channels: 3, background: '#808080', noise: { type: 'gaussian', mean: 128, sigma: 9 } },
  })
    .png()
    .toBuffer();
  const corners = Buffer.from(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><radialGradient id="g" r=".78"><stop offset=".55" stop-color="#fff"/><stop offset="1" stop-color="#888"/></radialGradient><rect width="100%" height="100%" fill="url(#g)"/></svg>`,
  );
  return picture.composite([
    { input: grain, blend: 'soft-light' },
    { input: corners, blend: 'multiply' },
  ]);
}
