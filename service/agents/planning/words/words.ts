// What the planning agent knows how to say. Each language writes the same things in its own way.
//
// A text may hold slots: `{words}` what the document's first table lists ("islands"), `{first}` and `{second}` its first
// two entries, `{trouble}` and `{treasure}` what the player struggles with and for, `{title}` the game. A slot that begins
// with a capital gives its text one too. Korean texts write a particle in both forms, as in "{trouble}을(를)".
import type { Language } from '../../../language';
import { english } from './english';
import { french } from './french';
import { korean } from './korean';

export type GenreKey = 'voyage' | 'tend' | 'fight' | 'jump' | 'riddle' | 'defend' | 'dread' | 'race';
export type ThemeKey = 'sky' | 'sea' | 'night' | 'forest' | 'space' | 'deep' | 'city' | 'kitchen' | 'plain';
export type Kind = 'place' | 'being' | 'thing';
export type TopicKey = 'boss' | 'together' | 'controls' | 'story' | 'economy' | 'proof';

/** A bold beginning and what follows it. */
export type Point = readonly [lead: string, text: string];

interface Genre {
  /** Speaks for this genre in a prompt. */
  signs: RegExp;
  hook: string;
  loop: readonly Point[];
  rules: readonly Point[];
  /** The question whose answers are troubles. */
  ask: string;
  open: readonly string[];
  /** What its table lists when the prompt names nothing that can be listed; otherwise the theme's places. */
  lists?: readonly [word: string, kind: Kind];
}

interface Theme {
  signs: RegExp;
  places: string;
  epithets: readonly string[];
  troubles: readonly string[];
  treasures: readonly string[];
}

interface Choice {
  /** A prompt that speaks of it has answered the question. */
  said: RegExp;
  ask: string;
  rule: string;
  options: readonly Point[];
}

interface KindWords {
  signs: RegExp;
  /** Too general to name an entry after. */
  general: RegExp;
  names: readonly string[];
  columns: readonly string[];
  traits: readonly string[];
}

export interface Words {
  genres: Record<GenreKey, Genre>;
  themes: Record<ThemeKey, Theme>;
  kinds: Record<Kind, KindWords>;
  choices: readonly Choice[];
  /** What may be said of any trouble, and of anything that the prompt names. */
  troubleIs: readonly string[];
  pillarIs: readonly string[];
  hour: readonly Point[];
  topics: Record<TopicKey, { signs: RegExp; heading: string; points: readonly Point[] }>;
  /** A section on anything else, `{what}`. */
  anyTopic: readonly Point[];
  riskier: Point;
  gentler: Point;
  headings: Record<'loop' | 'pillars' | 'rules' | 'troubles' | 'hour' | 'open' | 'references' | 'order', string>;
  howMany: string;
  tableIntro: string;
  documentName: string;
  partOf: string;
  other: string;
  /** What the agent says in the conversation. */
  says: Record<
    | 'tellMore'
    | 'askOne'
    | 'askTwo'
    | 'aim'
    | 'ready'
    | 'newDocument'
    | 'changed'
    | 'unknown'
    | 'thanks'
    | 'quotes'
    | 'noted',
    string
  >;
  /** One line for each change, shown with the version that it made. */
  changes: Record<
    | 'draft'
    | 'renamed'
    | 'shorter'
    | 'longer'
    | 'section'
    | 'entries'
    | 'removed'
    | 'riskier'
    | 'gentler'
    | 'note'
    | 'question',
    string
  >;
  /** Between a bold beginning and a text that goes on with it, or that explains it. */
  joints: { flowing: string; label: string };
  /** The name of something: an epithet and a noun. */
  name(epithet: string, noun: string): string;
  singular(word: string): string;
  plural(word: string): string;
}

const languages: Record<Language, Words> = { en: english, ko: korean, fr: french };

export const wordsOf = (language: Language): Words => languages[language];
