// What is asked before a generation: whatever matters and the prompt leaves open.
import { Hono } from 'hono';
import { z } from 'zod';
import { readBody, type ServiceEnv, signedIn } from '../http';
import { type Language, languageOf } from '../language';
import type { ServiceState } from '../state';
import { anyFits, type Piece, pieces } from './art';
import { prompt } from './forms';
import { wordsOf } from './words';

/** English, Korean, French. */
type Words = readonly [en: string, ko: string, fr: string];
const inWords = (words: Words, language: Language) => words[language === 'en' ? 0 : language === 'ko' ? 1 : 2];

const elements: Words[] = [
  ['Fire', '불꽃', 'Feu'],
  ['Ice', '얼음', 'Glace'],
  ['Lightning', '번개', 'Éclair'],
  ['Poison', '맹독', 'Poison'],
  ['Light', '빛의 힘', 'Lumière'],
  ['Wind', '바람', 'Vent'],
];

interface PictureQuestions {
  curationType: string;
  options: Record<string, Words[]>;
}

const pictureQuestions: Record<string, PictureQuestions> = {
  'character-turnaround': {
    curationType: 'character-turnaround',
    options: {
      gender: [
        ['Girl', '소녀', 'Fille'],
        ['Man', '남자', 'Homme'],
        ['Robot', '로봇', 'Robot'],
      ],
      outfit: [
        ['Pilot', '조종사', 'Pilote'],
        ['Diver', '잠수부', 'Plongeur'],
        ['Knight', '기사', 'Chevalier'],
      ],
    },
  },
  ui: {
    curationType: 'ui',
    options: {
      component: [
        ['Menu with buttons', '버튼이 있는 메뉴', 'Menu avec boutons'],
        ['Inventory', '인벤토리', 'Inventaire'],
        ['Health and mana bars', '체력과 마나 게이지', 'Barres de vie et de mana'],
      ],
      material: [
        ['Wood', '나무', 'Bois'],
        ['Stone', '바위', 'Pierre'],
        ['Paper', '종이', 'Papier'],
      ],
    },
  },
  'ingame-icon': {
    curationType: 'ingame-icon',
    options: {
      object: [
        ['Sword', '장검', 'Épée'],
        ['Potion', '물약', 'Potion'],
        ['Gem', '보석', 'Gemme'],
        ['Key', '열쇠', 'Clé'],
        ['Shield', '방패', 'Bouclier'],
        ['Book', '마법서', 'Livre'],
      ],
    },
  },
  'skill-icon': {
    curationType: 'skill-icon',
    options: {
      element: elements,
      skillType: [
        ['Attack', '공격', 'Attaque'],
        ['Shield', '방패', 'Bouclier'],
        ['Heal', '회복', 'Soin'],
      ],
    },
  },
  'game-icon': {
    curationType: 'game-icon',
    options: {
      motif: [
        ['Airship', '비행선', 'Dirigeable'],
        ['Golem', '골렘', 'Golem'],
        ['Diver', '잠수부', 'Plongeur'],
        ['Island', '섬', 'Île'],
      ],
      iconType: [
        ['Launcher icon', '런처 아이콘', 'Icône de lancement'],
        ['Logo / title', '로고·타이틀', 'Logo / titre'],
      ],
    },
  },
};

/** What somebody wants of the reference, if the prompt says it. */
const intents: [intent: string, words: RegExp][] = [
  ['style_ref', /style|look of|mood of|스타일|화풍|느낌|ambiance/i],
  ['edit', /change|replace|remove|edit|without|바꿔|바꾸|제거|수정|없애|chang|remplac|enlev|modifi/i],
  ['reproduce', /redraw|same|exactly|copy|repaint|reproduce|똑같|그대로|다시 그|même|redessin|reprodui/i],
];

function askOfPicture(
  { curationType, options }: PictureQuestions,
  text: string,
  hasReference: boolean,
  language: Language,
) {
  const words = wordsOf(text);
  const isSaid = (option: Words) => [...wordsOf(option[0])].every((word) => words.has(word));
  const said = Object.entries(options).flatMap(([key, list]) => {
    const option = list.find(isSaid);
    return option ? [[key, inWords(option, language)] as const] : [];
  });
  const open = Object.entries(options)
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

  for (const [slug, questions] of Object.entries(pictureQuestions)) {
    api.post(path(slug), signedIn(state), async (c) => {
      const body = await readBody(c, z.strictObject({ user_prompt: prompt, has_reference: z.boolean() }));
      return c.json(askOfPicture(questions, body.user_prompt, body.has_reference, languageOf(c)));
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
