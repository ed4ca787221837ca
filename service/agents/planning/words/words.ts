// What the planning agent knows how to say. Each language writes the same things in its own way, in a file of Markdown:
// groups ("#") of entries ("##") with fields ("key: value"), steps ("1.") and points ("-").
//
// A text may hold slots: `{words}` what the document's first table lists ("islands"), `{first}` and `{second}` its first
// two entries, `{trouble}` and `{treasure}` what the player struggles with and for, `{title}` the game. A slot that begins
// with a capital gives its text one too. Korean texts write a particle in both forms, as in "{trouble}을(를)".
import { readFileSync } from 'node:fs';
import { z } from 'zod';
import type { Language } from '../../../language';
import { serviceFile } from '../../../serviceFile';
import { type Grammar, grammars } from './grammar';

const text = z.string();
const list = text.transform((items) => items.split(' / '));
/** Words that speak for something. */
const signs = text.transform((pattern) => new RegExp(pattern, 'iu'));
const lines = z.array(text);
const fields = <const Key extends string>(...keys: Key[]) => z.record(z.enum(keys), text);

const Kind = z.enum(['place', 'being', 'thing']);
export type Kind = z.infer<typeof Kind>;

const Words = z.object({
  genres: z.record(
    z.enum(['voyage', 'tend', 'fight', 'jump', 'riddle', 'defend', 'dread', 'race']),
    z.object({
      signs,
      hook: text,
      /** The loop. */
      steps: lines,
      /** Its rules. */
      points: lines,
      /** The question whose answers are troubles. */
      ask: text,
      open: list,
      /** What its table lists when the prompt names nothing that can be listed; otherwise the theme's places. */
      lists: text.optional(),
      kind: Kind.default('place'),
    }),
  ),
  themes: z.record(
    z.enum(['sky', 'sea', 'night', 'forest', 'space', 'deep', 'city', 'kitchen', 'plain']),
    z.object({ signs, places: text, epithets: list, troubles: list, treasures: list }),
  ),
  /** `general` words don't name an entry. */
  kinds: z.record(Kind, z.object({ signs, general: signs, names: list, columns: list, traits: list })),
  /** By the rule that an answer makes. A prompt that shows the signs has answered the question. */
  choices: z.record(text, z.object({ signs, ask: text, points: lines })),
  /** The last one is for anything else, `{what}`. */
  topics: z.record(
    z.enum(['boss', 'together', 'controls', 'story', 'economy', 'proof', 'other']),
    z.object({ signs, heading: text, points: lines }),
  ),
  hour: z.object({ points: lines }),
  headings: fields('loop', 'pillars', 'rules', 'troubles', 'hour', 'open', 'references', 'order'),
  /** In the conversation. */
  says: fields(
    'tellMore',
    'askOne',
    'askTwo',
    'aim',
    'ready',
    'newDocument',
    'changed',
    'unknown',
    'thanks',
    'quotes',
    'noted',
  ),
  /** One line for each change, shown with the version that it made. */
  changes: fields(
    'draft',
    'renamed',
    'shorter',
    'longer',
    'section',
    'entries',
    'removed',
    'riskier',
    'gentler',
    'note',
    'question',
  ),
  texts: z.object({
    /** What may be said of any trouble, and of anything that the prompt names. */
    troubleIs: list,
    pillarIs: list,
    riskier: text,
    gentler: text,
    howMany: text,
    tableIntro: text,
    documentName: text,
    partOf: text,
    other: text,
  }),
});
export type Words = z.infer<typeof Words> & Grammar;
export type GenreKey = keyof Words['genres'];
export type ThemeKey = keyof Words['themes'];
export type TopicKey = keyof Words['topics'];

interface Entry {
  [key: string]: string | string[] | Entry;
}

function readMarkdown(markdown: string): Entry {
  const groups: Entry = {};
  let group: Entry = {};
  let entry: Entry = {};
  for (const line of markdown.split('\n')) {
    const [, mark = '', rest = ''] = /^(#+|-|\d\.|\w+:) (.+)$/.exec(line) ?? [];
    if (mark === '#') groups[rest] = group = entry = {};
    else if (mark === '##') group[rest] = entry = {};
    else if (mark.endsWith(':')) entry[mark.slice(0, -1)] = rest;
    else if (mark) {
      const name = mark === '-' ? 'points' : 'steps';
      entry[name] = [...((entry[name] as string[] | undefined) ?? []), rest];
    }
  }
  return groups;
}

function readWords(language: Language): Words {
  const markdown = readFileSync(serviceFile(`agents/planning/words/${language}.md`), 'utf8');
  return { ...Words.parse(readMarkdown(markdown)), ...grammars[language] };
}

const languages: Record<Language, Words> = { en: readWords('en'), ko: readWords('ko'), fr: readWords('fr') };

export const wordsOf = (language: Language): Words => languages[language];
