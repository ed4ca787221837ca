// What is asked before a generation: whatever matters and the prompt leaves open.
import { Hono } from 'hono';
import { z } from 'zod';
import { readBody, type ServiceEnv, signedIn } from '../http';
import { type Language, languageOf } from '../language';
import { type Drawing, pluginCatalog } from '../pluginCatalog';
import type { ServiceState } from '../state';
import { anyFits, type Piece, pieces } from './art';
import { prompt } from './forms';
import { wordsOf } from './words';

/** English, Korean, French. */
type Words = readonly [en: string, ko: string, fr: string];
const inWords = (words: Words, language: Language) => words[language === 'en' ? 0 : language === 'ko' ? 1 : 2];

/** What somebody wants of the reference, if the prompt says it. */
const intents: [intent: string, words: RegExp][] = [
  ['style_ref', /style|look of|mood of|스타일|화풍|느낌|ambiance/i],
  ['edit', /change|replace|remove|edit|without|바꿔|바꾸|제거|수정|없애|chang|remplac|enlev|modifi/i],
  ['reproduce', /redraw|same|exactly|copy|repaint|reproduce|똑같|그대로|다시 그|même|redessin|reprodui/i],
];

function askOfPicture(
  { slug: curationType, questions }: Drawing,
  text: string,
  hasReference: boolean,
  language: Language,
) {
  const words = wordsOf(text);
  const isSaid = (option: Words) => [...wordsOf(option[0])].every((word) => words.has(word));
  const said = Object.entries(questions).flatMap(([key, list]) => {
    const option = list.find(isSaid);
    return option ? [[key, inWords(option, language)] as const] : [];
  });
  const open = Object.entries(questions)
    .filter(([, list]) => !list.some(isSaid))
    .map(([key, list]) => [key, list.map((option) => inWords(option, language))] as const);
  const detectedIntent = hasReference ? (intents.find(([, speaksOf]) => speaksOf.test(text))?.[0] ?? null) : null;
  // Who wants the reference itself has nothing more to choose.
  const isAboutReference = detectedIntent === 'reproduce' || detectedIntent === 'edit';
  return {
    curationType,
    detectedIntent,
    fields: Object.fromEntries(said),
    options: {
      ...(hasReference && !detectedIntent && { intent: ['reproduce', 'edit', 'style_ref'] }),
      ...(!isAboutReference && Object.fromEntries(open)),
    },
  };
}

interface SoundQuestion {
  /** Pieces of this kind are handed out. */
  kind: Piece['kind'];
  key: string;
  question: Words;
  options: Words[];
}

const soundQuestions: Record<string, SoundQuestion> = {
  bgm: {
    kind: 'music',
    key: 'mood',
    question: ['What mood should the music have?', '어떤 분위기의 음악인가요?', 'Quelle ambiance pour la musique ?'],
    options: [
      ['Calm', '잔잔한', 'Calme'],
      ['Upbeat', '경쾌한', 'Joyeuse'],
      ['Epic', '웅장한', 'Épique'],
      ['Tense', '긴장되는', 'Tendue'],
      ['Combat', '전투', 'Combat'],
      ['Melancholy', '우울한', 'Mélancolique'],
    ],
  },
  sfx: {
    kind: 'effect',
    key: 'kind',
    question: ['What makes the sound?', '무엇이 내는 소리인가요?', 'Qu’est-ce qui produit le son ?'],
    options: [
      ['A button click', '버튼 클릭', 'Un clic de bouton'],
      ['An impact', '타격', 'Un impact'],
      ['Magic', '마법', 'De la magie'],
      ['A machine', '기계', 'Une machine'],
      ['Water', '물소리', 'De l’eau'],
    ],
  },
};

export function questionsApi(state: ServiceState): Hono<ServiceEnv> {
  const api = new Hono<ServiceEnv>();
  const path = (slug: string) => `/plugins/curation-generator/${slug}/analyze`;

  for (const { drawing } of pluginCatalog) {
    if (!drawing) continue;
    api.post(path(drawing.slug), signedIn(state), async (c) => {
      const body = await readBody(c, z.strictObject({ user_prompt: prompt, has_reference: z.boolean() }));
      return c.json(askOfPicture(drawing, body.user_prompt, body.has_reference, languageOf(c)));
    });
  }

  for (const [curationType, { kind, key, question, options }] of Object.entries(soundQuestions)) {
    api.post(path(`sound/${curationType}`), signedIn(state), async (c) => {
      const { user_prompt: text } = await readBody(c, z.strictObject({ user_prompt: prompt }));
      const language = languageOf(c);
      const isSaid = anyFits(pieces(kind), text);
      return c.json({
        curationType,
        fields: {},
        questions: isSaid ? {} : { [key]: inWords(question, language) },
        options: isSaid ? {} : { [key]: options.map((option) => inWords(option, language)) },
      });
    });
  }
  return api;
}
