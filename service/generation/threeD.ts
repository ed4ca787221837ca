// The 3D plugin: a model from pictures, then everything that is done to it. Generating, remeshing, texturing and rigging
// leave a message of their own; animations and conversions are added to the message of the model that they began from.
import { Hono } from 'hono';
import { z } from 'zod';
import { random } from '../drawing/random';
import { readBody, refuse, type ServiceEnv, signedIn } from '../http';
import { type Language, languageOf } from '../language';
import { type Format, formats, movingFormats } from '../models/formats';
import { coloursOf } from '../models/paint';
import type { Account, ChannelMessage } from '../records';
import type { ServiceState } from '../state';
import { anyFits, findModel, findShown, fitting, type Piece, pieces } from './art';
import { ids, type Picture, readForm } from './forms';
import { type Content, GenerationEnded, type Generations, type HistoryEntry } from './generations';
import type { ModelLook } from './models';
import type { ResultFiles } from './resultFiles';

const PLUGIN = 'GENERAL_3D_GENERATOR';
const PATH = '/plugins/3d-generator';

const topology = z.enum(['triangle', 'quad']);
/** Of a new model that is to be "lowpoly". */
const FEW_FACES = 3000;
const MOST_FACES = { triangle: 2_000_000, quad: 150_000 };
const outFormat = z.literal('glb');
const sourceMessageId = z.int().positive();
const views = { image: 1, frontImage: 1, backImage: 1, leftImage: 1, rightImage: 1 };

const rigCatalogs = [
  {
    id: 1,
    provider: 'quorvel',
    versionKey: 'biped-2',
    displayName: 'People',
    status: 'active',
    purpose: 'humanoid',
    rigTypes: [
      { type: 'biped', enabled: true, purpose: 'humanoid' },
      { type: 'quadruped', enabled: false, purpose: 'creature' },
    ],
  },
  {
    id: 2,
    provider: 'quorvel',
    versionKey: 'biped-1',
    displayName: 'People, first edition',
    status: 'retired',
    rigTypes: [{ type: 'biped', enabled: true }],
  },
];

type Words = Record<Language, string>;
const presets: Record<string, Record<string, Words>> = {
  Locomotion: {
    walk: { en: 'Walk', ko: '걷기', fr: 'Marche' },
    run: { en: 'Run', ko: '달리기', fr: 'Course' },
  },
  Action: {
    jump: { en: 'Jump', ko: '점프', fr: 'Saut' },
    wave: { en: 'Wave', ko: '손 흔들기', fr: 'Salut' },
  },
  Rest: { idle: { en: 'Idle', ko: '대기', fr: 'Repos' } },
};
const PRESET = 'preset:biped:';
const clips = Object.values(presets).flatMap((category) => Object.keys(category));

const cannotRig = {
  en: 'No arms and legs were found in this model, so it can’t be rigged.',
  ko: '이 모델에서 팔과 다리를 찾지 못해 리깅할 수 없습니다.',
  fr: 'Aucun bras ni jambe n’a été trouvé dans ce modèle : il ne peut pas recevoir de squelette.',
};
const cannotMove = {
  en: 'This format can’t keep the skeleton and its movements.',
  ko: '이 형식은 골격과 움직임을 담을 수 없습니다.',
  fr: 'Ce format ne peut pas conserver le squelette et ses mouvements.',
};

type Source = ChannelMessage & { content: Content };

/** The mode of a message that tells of a model in another format. */
const COPY = 'convert';

const copyOf = ({ messages }: Account, source: Source, format: Format, animation: string | undefined) =>
  messages.find(
    (message): message is Source =>
      message.status === 'completed' &&
      typeof message.content === 'object' &&
      message.content.mode === COPY &&
      message.content.source_message_id === source.id &&
      message.content.animation_identifier === animation &&
      message.content.result_format === format,
  );

/** A part of a message that is a list by name. */
const listIn = (content: Content, name: string): Record<string, Content | string> => {
  content[name] ??= {};
  return content[name] as Record<string, Content | string>;
};

export function threeDApi(state: ServiceState, generations: Generations, files: ResultFiles): Hono<ServiceEnv> {
  const api = new Hono<ServiceEnv>();
  api.use(`${PATH}/*`, signedIn(state));
  api.use(PATH, signedIn(state));

  /** By the message's id, or by the address of its result. */
  function sourceOf({ messages }: Account, wanted: number | string): Source {
    const message = messages.find(({ id, status, content }) => {
      if (status !== 'completed' || typeof content === 'string' || content.mode === COPY) return false;
      return String(id) === String(wanted) || content.result === wanted;
    });
    return (message as Source | undefined) ?? refuse(404, 'There is no such model.');
  }

  const lookOf = ({ content }: Source): ModelLook =>
    files.modelAt(String(content.result)) ?? { model: 'sky-courier', variant: 'textured' };

  const outcome = (look: ModelLook): Content => ({
    result: files.add(`${look.model}.glb`, { kind: 'model', look, format: 'glb' }),
    result_format: 'glb',
    thumbnailUrl: files.add(`${look.model}.png`, { kind: 'portrait', look }),
  });

  /** What the history shows of the pictures, and the first of them. */
  function keepPictures(pictures: Record<string, Picture[]>): { shown: Content; first: Picture } {
    const given = Object.entries(pictures).map(([field, [picture]]) => [field.replace('Image', ''), picture!] as const);
    const [first] = given;
    if (!first) return refuse(400, 'At least one picture is needed.');
    const isSingle = first[0] === 'image' && given.length === 1;
    const images = given.map(([view, picture]) => [view === 'image' ? 'single' : view, state.addUpload(picture)]);
    return {
      shown: { type: isSingle ? 'single' : 'multiview', images: Object.fromEntries(images) },
      first: first[1],
    };
  }

  async function lookFor(picture: Picture): Promise<ModelLook> {
    const models = pieces('model').filter(({ variant }) => variant === 'textured');
    const shown = findShown(files.artIn(picture.bytes));
    const text = [...(shown?.keywords ?? []), picture.name].join(' ');
    if (anyFits(models, text)) return { model: fitting(models, text)[0]!.model, variant: 'textured' };
    const { model } = shown ? stranger(models, shown) : someone(models, picture);
    const colours = await coloursOf(picture.bytes);
    return { model, variant: 'textured', paint: { colours, share: 0.5, isShiny: true } };
  }

  api.post(PATH, async (c) => {
    const fields = z.strictObject({
      ...ids,
      viewMode: z.enum(['single', 'multiview']),
      topology: z.enum([...topology.options, 'lowpoly']),
    });
    const { fields: wish, pictures } = await readForm(c, fields, views);
    const { shown, first } = keepPictures(pictures);
    return generations.begin(c, {
      ...wish,
      pluginKey: PLUGIN,
      feature: 'generate_model',
      seconds: 6,
      isJob: true,
      content: {
        mode: 'image',
        view_mode: wish.viewMode,
        topology: wish.topology,
        source_images: shown,
        asset_state: 'static',
      },
      make: async () =>
        outcome({ ...(await lookFor(first)), mostFaces: wish.topology === 'lowpoly' ? FEW_FACES : undefined }),
    });
  });

  api.post(`${PATH}/texture`, async (c) => {
    const fields = z.strictObject({
      ...ids,
      referenceType: z.enum(['single', 'multiview']),
      input: z.string().min(1),
      pbr: z.enum(['true', 'false']),
    });
    const { fields: wish, pictures } = await readForm(c, fields, views);
    const source = staticSource(c.var.account, wish.input);
    const { shown, first } = keepPictures(pictures);
    return generations.begin(c, {
      ...wish,
      pluginKey: PLUGIN,
      feature: 'texture',
      seconds: 5,
      isJob: true,
      content: { mode: 'texture', reference_type: wish.referenceType, reference_images: shown, asset_state: 'static' },
      make: async () =>
        outcome({
          ...lookOf(source),
          paint: { colours: await coloursOf(first.bytes), share: 0.9, isShiny: wish.pbr === 'true' },
        }),
    });
  });

  function staticSource(account: Account, input: number | string): Source {
    const source = sourceOf(account, input);
    return source.content.mode === 'auto_rig' ? refuse(400, 'This model has a skeleton already.') : source;
  }

  api.post(`${PATH}/remesh`, async (c) => {
    const wish = await readBody(
      c,
      z
        .strictObject({ ...ids, input: z.union([z.string().min(1), z.int()]), topology, faceLimit: z.int().min(500) })
        .refine(({ topology, faceLimit }) => faceLimit <= MOST_FACES[topology], 'These are too many faces.'),
    );
    const source = staticSource(c.var.account, wish.input);
    return generations.begin(c, {
      ...wish,
      pluginKey: PLUGIN,
      feature: 'remesh',
      seconds: 4,
      isJob: true,
      content: { mode: 'remesh', topology: wish.topology, asset_state: 'static' },
      make: () => {
        const look = lookOf(source);
        return outcome({ ...look, mostFaces: Math.min(wish.faceLimit, look.mostFaces ?? wish.faceLimit) });
      },
    });
  });

  api.post(`${PATH}/auto-rig`, async (c) => {
    const wish = await readBody(
      c,
      z.strictObject({
        ...ids,
        sourceMessageId,
        versionKey: z.enum(rigCatalogs.map(({ versionKey }) => versionKey)),
        rigType: z.literal('biped'),
        spec: z.string(),
        outFormat,
      }),
    );
    const source = staticSource(c.var.account, wish.sourceMessageId);
    const language = languageOf(c);
    return generations.begin(c, {
      ...wish,
      pluginKey: PLUGIN,
      feature: 'auto_rig',
      seconds: 5,
      isJob: true,
      content: {
        mode: 'auto_rig',
        asset_state: 'rigged',
        source_message_id: source.id,
        version_key: wish.versionKey,
        rig_type: wish.rigType,
      },
      make: () => {
        const { model, paint } = lookOf(source);
        if (!findModel(model, 'rigged')) throw new GenerationEnded('failed', cannotRig[language]);
        return outcome({ model, variant: 'rigged', paint });
      },
    });
  });

  api.post(`${PATH}/animation-retarget`, async (c) => {
    const wish = await readBody(
      c,
      z.strictObject({
        ...ids,
        sourceMessageId,
        animations: z.tuple([z.enum(clips.map((clip) => PRESET + clip))]),
        outFormat,
      }),
    );
    const source = sourceOf(c.var.account, wish.sourceMessageId);
    if (source.content.mode !== 'auto_rig') refuse(400, 'This model has no skeleton.');
    const [identifier] = wish.animations;
    return generations.begin(c, {
      ...wish,
      pluginKey: PLUGIN,
      feature: 'animation_retarget',
      seconds: 4,
      isJob: true,
      entry: {
        messageId: source.id,
        write(status, content) {
          const animations = listIn(source.content, 'animations');
          animations[identifier] = { asset_state: 'animated', status: progressOf(status), ...content };
        },
      },
      make: () => {
        const look = { ...lookOf(source), variant: identifier.slice(PRESET.length) };
        const result = files.add(`${look.model}-${look.variant}.glb`, { kind: 'model', look, format: 'glb' });
        return { result, result_format: 'glb', preview: result, preview_format: 'glb' };
      },
    });
  });

  api.post(`${PATH}/convert`, async (c) => {
    const wish = await readBody(
      c,
      z.strictObject({ ...ids, sourceMessageId, format: z.enum(formats), animationIdentifier: z.string().optional() }),
    );
    const source = sourceOf(c.var.account, wish.sourceMessageId);
    const { animationIdentifier, format } = wish;
    const animation =
      animationIdentifier === undefined ? undefined : listIn(source.content, 'animations')[animationIdentifier];
    const content = animationIdentifier === undefined ? source.content : animation;
    if (typeof content !== 'object' || !content.result) return refuse(404, 'There is no such animation.');
    const copy = copyOf(c.var.account, source, format, animationIdentifier);
    const known = copy?.content.result ?? finishedResult(content, format);
    if (known) {
      const { id: workChannelMessageId, workChannelId } = copy ?? source;
      const reply = { workChannelId, workChannelMessageId, animationIdentifier, resultFormat: format, creditUsed: 0 };
      return c.json({ ...reply, status: 'completed', result: known, cached: true });
    }
    const keepsMoving = (movingFormats as readonly Format[]).includes(format);
    const look = files.modelAt(String(content.result)) ?? lookOf(source);
    const language = languageOf(c);
    return generations.begin(c, {
      ...wish,
      pluginKey: PLUGIN,
      feature: 'download_convert',
      seconds: 2,
      isJob: true,
      ...(state.manner.conversions === 'own message'
        ? { content: { mode: COPY, source_message_id: source.id, animation_identifier: animationIdentifier } }
        : { entry: conversionEntry(source.id, content, format) }),
      make: () => {
        if (source.content.mode === 'auto_rig' && !keepsMoving)
          throw new GenerationEnded('failed', cannotMove[language]);
        return { result: files.add(`${look.model}.${format}`, { kind: 'model', look, format }), result_format: format };
      },
    });
  });

  api.get(`${PATH}/jobs/:id`, (c) => c.json(generations.job(c.var.account, c.req.param('id'))));
  api.get(`${PATH}/rig-catalogs`, (c) => c.json(rigCatalogs));
  api.get(`${PATH}/animation-presets`, (c) => {
    const source = sourceOf(c.var.account, c.req.query('sourceMessageId') ?? '');
    const language = languageOf(c);
    return c.json({
      sourceMessageId: source.id,
      rigVersionKey: source.content.version_key ?? '',
      presetVersionKey: 'movements-1',
      rigType: source.content.rig_type ?? 'biped',
      categories: Object.entries(presets).map(([category, offered]) => ({
        category,
        presets: Object.entries(offered).map(([clip, name]) => ({
          identifier: PRESET + clip,
          displayName: name[language],
        })),
      })),
    });
  });

  return api;
}

/** A part of a message is running until it ends. */
const progressOf = (status: string) => (['completed', 'running'].includes(status) ? status : 'failed');

function conversionEntry(messageId: number, content: Content, format: Format): HistoryEntry {
  return {
    messageId,
    write(status, result) {
      listIn(content, 'converted_results')[format] = {
        status: progressOf(status),
        requested_format: format,
        ...result,
      };
    },
  };
}

function finishedResult(content: Content, format: Format): unknown {
  if (content.result_format === format) return content.result;
  const converted = listIn(content, 'converted_results')[format];
  if (typeof converted === 'string') return converted;
  return converted?.status === 'completed' ? converted.result : undefined;
}

/** Pictures of things and places become a thing and a place. */
const stranger = (models: Piece[], shown: Piece): Piece =>
  models.find(({ model }) => model === (shown.kind === 'item-icon' ? 'treasure-chest' : 'lighthouse-isle'))!;

/** For an unknown picture: a model that can be rigged, always the same one for the same file. */
function someone(models: Piece[], { name, bytes }: Picture): Piece {
  const people = models.filter(({ model }) => findModel(model, 'rigged'));
  return people[Math.floor(random(`${name} ${bytes.length}`)() * people.length)]!;
}
