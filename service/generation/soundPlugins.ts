// The sound plugins: from a form to the order of music, an effect, a voice or a program.
import { readFileSync } from 'node:fs';
import { basename } from 'node:path';
import { z } from 'zod';
import type { PluginTypeIn, ServerPluginKey } from '../../renderer/core/plugins/pluginTypes';
import { pluginOfKey } from '../pluginCatalog';
import type { Account } from '../records';
import { soundsOf } from '../sound/spelling';
import { speakerNames } from '../sound/voice';
import { anyFits, artFile, type Choice, choosePiece, type Piece, pieces } from './art';
import { answers, ids, prompt } from './forms';
import { GenerationEnded } from './generations';
import { type MediaPlugin, mediaPlugin } from './mediaPlugin';

const path = (kind: string) => `/plugins/curation-generator/sound/${kind}`;
/** The cover, which the history shows. */
const pictures = { backgroundImageFile: 1 };

const LONGEST_SCRIPT = 5000;

const featuresOf = (pluginKey: string) =>
  pluginOfKey(pluginKey)!.creditPrice.items!.map(({ feature }) => Number(feature));

interface Wish {
  prompt: string;
  answers?: Record<string, string | number> | undefined;
}

/** A mood says more than a genre, and both more than the prompt. Who names nothing that is known gets what is usual. */
function chooseSound(account: Account, kind: Piece['kind'], { prompt, answers = {} }: Wish, usual: string): Choice {
  const candidates = pieces(kind);
  const { mood = '', ...others } = answers;
  const wishes = [mood, ...Object.values(others), prompt].map(String);
  return choosePiece(account, candidates, wishes.find((wish) => anyFits(candidates, wish)) ?? usual);
}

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
  make({ account, fields, files }) {
    const { piece, repeats } = chooseSound(account, 'music', fields, 'calm');
    const { file } = piece;
    return { result: files.add(basename(file), { kind: 'music', file, seconds: fields.duration, first: repeats }) };
  },
});

const effect = mediaPlugin({
  pluginKey: 'CURATION_SOUND_SFX_GENERATOR',
  path: path('sfx'),
  fields: z.strictObject({ ...ids, prompt, answers: answers.optional() }),
  pictures,
  seconds: 3,
  tags: ({ answers }) => answers ?? {},
  make({ account, fields, files }) {
    const { file } = chooseSound(account, 'effect', fields, 'click').piece;
    return { result: files.add(basename(file), { kind: 'effect', file }) };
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
    if (soundsOf(fields.prompt).length === 0) throw new GenerationEnded('failed', nothingToRead[language]);
    const { voice: speaker, speed } = fields;
    return {
      result: files.add(`${speaker}.wav`, { kind: 'voice', script: fields.prompt, speaker, speed: Number(speed) }),
    };
  },
});

/** A program for a game, written for the synthesis library's global `Tone`: the same again sounds higher. */
function soundCode(asked: string, { piece, repeats }: Choice): string {
  // A line break would end the comment and let the prompt run as code.
  const comment = asked
    .replace(/[\p{C}\p{Zl}\p{Zp}\s]+/gu, ' ')
    .trim()
    .slice(0, 80);
  const program = readFileSync(artFile(piece.file), 'utf8').replace('higher = 0', `higher = ${repeats % 12}`);
  return `// ${comment}\nasync function playSound() {\n${program.replace(/^(?=.)/gm, '  ')}}\n`;
}

const code = mediaPlugin({
  pluginKey: 'CURATION_SOUND_CODE_GENERATOR',
  path: path('code'),
  fields: z.strictObject({ ...ids, prompt }),
  pictures,
  seconds: 3,
  make: ({ account, fields }) => ({
    result: soundCode(fields.prompt, chooseSound(account, 'sound-code', fields, 'calm')),
  }),
});

/** Each sound that a client can ask for has its maker. */
const makers: Record<ServerPluginKey<PluginTypeIn<'sound'>>, MediaPlugin> = {
  CURATION_SOUND_BGM_GENERATOR: music,
  CURATION_SOUND_SFX_GENERATOR: effect,
  CURATION_SOUND_VOICE_GENERATOR: voice,
  CURATION_SOUND_CODE_GENERATOR: code,
};

export const soundPlugins = Object.values(makers);
