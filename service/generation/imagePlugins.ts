// The image and icon plugins: from a form to the order of a picture.
import { z } from 'zod';
import { type Drawing, pluginCatalog } from '../pluginCatalog';
import type { Account } from '../records';
import { anyFits, findShown, pieces } from './art';
import { answers, aspectRatio, ids, type Picture, prompt } from './forms';
import { chooseArtwork, chooseIcons, chooseTurnaround, type ImageWish } from './images';
import { mediaPlugin } from './mediaPlugin';
import { paletteOf } from './pictures';
import type { Recipe } from './resultFiles';

const background = z.literal('true').optional();
const references = { referenceImageFiles: 6 };

const nameOf = (file: string) => file.slice(file.lastIndexOf('/') + 1, file.lastIndexOf('.'));

async function wishOf(
  text: string,
  form: { aspectRatio: ImageWish['size']; background?: 'true' | undefined },
  [reference]: Picture[] = [],
): Promise<ImageWish> {
  return {
    prompt: text,
    size: form.aspectRatio,
    transparent: form.background === 'true',
    palette: reference && (await paletteOf(reference.bytes)),
  };
}

const artwork = mediaPlugin({
  pluginKey: 'ART_GENERATOR',
  path: '/plugins/art-generator',
  fields: z.strictObject({
    ...ids,
    prompt,
    aspectRatio,
    imageType: z.enum(['illustration', 'photo']),
    background,
  }),
  pictures: references,
  seconds: 4,
  tags: ({ aspectRatio: { width, height }, imageType, background }) => ({
    aspect_ratio: `${width}x${height}`,
    image_type: imageType,
    ...(background && { background }),
  }),
  async make({ account, fields, pictures, files }) {
    const wish = await wishOf(fields.prompt, fields, pictures.referenceImageFiles);
    const recipe = chooseArtwork(account, { ...wish, photo: fields.imageType === 'photo' });
    return { result: files.add(`${nameOf(recipe.file)}.png`, recipe) };
  },
});

/** Answers that say how something looks, not what it is. */
const flavours = ['genre', 'style', 'uiCategory', 'iconType'];

type Choose = (account: Account, wish: ImageWish) => Extract<Recipe, { kind: 'picture' | 'icons' }>;

function curated(pluginKey: string, { slug, art }: Drawing) {
  const choose: Choose = art === 'turnaround' ? chooseTurnaround : (account, wish) => chooseIcons(account, art, wish);
  return mediaPlugin({
    pluginKey,
    path: `/plugins/curation-generator/${slug}`,
    fields: z.strictObject({ ...ids, prompt, aspectRatio, background, answers }),
    pictures: references,
    seconds: 3,
    tags: ({ aspectRatio: { width, height }, background, answers }) => ({
      aspect_ratio: `${width}x${height}`,
      ...(background && { background }),
      ...answers,
    }),
    async make({ account, fields, pictures, uploads, files }) {
      const { answers, aspectRatio } = fields;
      const [reference] = uploads;
      const isAboutReference = answers.intent === 'reproduce' || answers.intent === 'edit';
      const content = Object.entries(answers).filter(([question]) => !flavours.includes(question));
      const [given] = pictures.referenceImageFiles ?? [];
      const shown = given && isAboutReference ? findShown(files.artIn(given.bytes)) : undefined;
      if (reference && isAboutReference) {
        const order = { picture: reference, ...aspectRatio };
        if (art !== 'turnaround') return { result: files.add(`${slug}.png`, { kind: 'redrawing', ...order }) };
        const isKnown = shown && anyFits(pieces(art), shown.keywords.join(' '));
        const figure = shown?.transparent ? shown.file : undefined;
        const transparent = fields.background === 'true';
        if (!isKnown) return { result: files.add(`${slug}.png`, { kind: 'views', ...order, figure, transparent }) };
      }
      const text = [fields.prompt, ...content.map(([, answer]) => answer), ...(shown?.keywords ?? [])].join(', ');
      const recipe = choose(account, await wishOf(text, fields, pictures.referenceImageFiles));
      const file = recipe.kind === 'picture' ? recipe.file : recipe.files[0]!;
      return { result: files.add(`${nameOf(file)}.png`, recipe) };
    },
  });
}

export const imagePlugins = [
  artwork,
  ...pluginCatalog.flatMap(({ pluginKey, drawing }) => (drawing ? curated(pluginKey, drawing) : [])),
];
