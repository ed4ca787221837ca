// The sound plugins: from a form to the order of music, an effect, a voice or a program.
import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import { pluginOfKey } from '../pluginCatalog';
import { effectOf } from '../sound/effects';
import { moodOf } from '../sound/music';
import { isSpoken } from '../sound/phonemes';
import { writeSoundCode } from '../sound/soundCode';
import { speakerNames } from '../sound/voice';
import { answers, ids, prompt } from './forms';
import { GenerationEnded } from './generations';
import { mediaPlugin } from './mediaPlugin';

const path = (kind: string) => `/plugins/curation-generator/sound/${kind}`;
/** The cover, which the history shows. */
const pictures = { backgroundImageFile: 1 };

const LONGEST_SCRIPT = 5000;

const featuresOf = (pluginKey: string) =>
  pluginOfKey(pluginKey)!.creditPrice.items!.map(({ feature }) => Number(feature));

const spoken = (fields: { prompt: string; answers?: Record<string, string | number> | undefined }) =>
  [fields.prompt, ...Object.values(fields.answers ?? {})].join(', ');

const music = mediaPlugin({
  pluginKey: 'CURATION_SOUND_BGM_GENERATOR',
  path: path('bgm'),
  fields: z.strictObject({
    ...ids,
    prompt,
    answers: answers.optional(),
    duration: z.coerce
      .number()
      .refine((seconds) => featuresOf('CURATION_SOUND_BGM_GENERATOR').includes(seconds), 'is not offered')
      .default(30),
  }),
  pictures,
  seconds: 6,
  feature: ({ duration }) => String(duration),
  tags: ({ duration, answers }) => ({ duration, ...answers }),
  make({ fields, files }) {
    const mood = moodOf(spoken(fields)).name;
    const tempo = Number(fields.answers?.tempo) || undefined;
    const recipe = { kind: 'music', mood, tempo, seconds: fields.duration, seed: randomUUID() } as const;
    return { result: files.add(`${mood}.wav`, recipe) };
  },
});

const effect = mediaPlugin({
  pluginKey: 'CURATION_SOUND_SFX_GENERATOR',
  path: path('sfx'),
  fields: z.strictObject({ ...ids, prompt, answers: answers.optional() }),
  pictures,
  seconds: 3,
  tags: ({ answers }) => answers ?? {},
  make({ fields, files }) {
    const name = effectOf(spoken(fields));
    return { result: files.add(`${name}.wav`, { kind: 'effect', effect: name, seed: randomUUID() }) };
  },
});

const nothingToRead = {
  en: 'There is nothing to read aloud in this script.',
  ko: '이 대본에는 읽을 내용이 없습니다.',
  fr: 'Il n’y a rien à lire dans ce texte.',
};

const voice = mediaPlugin({
  pluginKey: 'CURATION_SOUND_VOICE_GENERATOR',
  path: path('voice'),
  fields: z.strictObject({
    ...ids,
    prompt: prompt.max(LONGEST_SCRIPT),
    voice: z.enum(speakerNames),
    language: z.enum(['auto', 'ko', 'en', 'ja']),
    speed: z.enum(['0.8', '1.0', '1.2']),
  }),
  pictures,
  seconds: 4,
  feature: (fields) =>
    String(featuresOf('CURATION_SOUND_VOICE_GENERATOR').find((longest) => fields.prompt.length <= longest)),
  tags: ({ voice, language, speed }) => ({ voice, language, speed }),
  make({ fields, files, language }) {
    if (!isSpoken(fields.prompt)) throw new GenerationEnded('failed', nothingToRead[language]);
    const { voice: speaker, speed } = fields;
    return {
      result: files.add(`${speaker}.wav`, { kind: 'voice', script: fields.prompt, speaker, speed: Number(speed) }),
    };
  },
});

const code = mediaPlugin({
  pluginKey: 'CURATION_SOUND_CODE_GENERATOR',
  path: path('code'),
  fields: z.strictObject({ ...ids, prompt }),
  pictures,
  seconds: 3,
  make: ({ fields }) => ({ result: writeSoundCode(fields.prompt, randomUUID()) }),
});

export const soundPlugins = [music, effect, voice, code];
