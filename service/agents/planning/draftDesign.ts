// Writes the first design document for an idea, from what was asked and answered.
import { random } from '../../drawing/random';
import { capitalised, fillText, inSentence } from '../fillText';
import type { Block, Design, Section } from './design';
import type { Idea } from './idea';
import { type Kind, type Words, wordsOf } from './words/words';

const ENTRIES = 5;
const TROUBLES = 3;
/** Longer answers are sentences of their own, not names of something. */
const LONGEST_TROUBLE = 40;

/** What the questions have brought out. */
export interface Answers {
  troubles: string[];
  /** Points for the list of rules. */
  rules: string[];
}

/** Takes `count` in an order that hangs on the name, beginning again when there are too few. */
export function pick<T>(from: readonly T[], count: number, name: string): T[] {
  const next = random(name);
  const order = from.map((value) => ({ value, rank: next() })).sort((one, other) => one.rank - other.rank);
  return Array.from({ length: count }, (_, index) => order[index % order.length]!.value);
}

function troublesOf(idea: Idea, answers: Answers): string[] {
  const { troubles } = wordsOf(idea.language).themes[idea.theme];
  return answers.troubles.length > 0 ? answers.troubles : pick(troubles, TROUBLES, idea.prompt);
}

/** A table says more when its entries don't all have the same one. */
export function troublesInTables(idea: Idea, answers: Answers): string[] {
  const { troubles } = wordsOf(idea.language).themes[idea.theme];
  return [...new Set([...troublesOf(idea, answers), ...pick(troubles, troubles.length, idea.prompt)])].slice(
    0,
    TROUBLES,
  );
}

/** Names for the entries of a list, none of them among those that are taken. */
export function inventNames(
  idea: Idea,
  word: string | null,
  kind: Kind,
  count: number,
  taken: string[] = [],
): string[] {
  const words = wordsOf(idea.language);
  const { general, names } = words.kinds[kind];
  const own = words.themes[idea.theme].epithets;
  const noun = word === null ? null : words.singular(word.split(' ').at(-1)!);
  const after = (title: string) => (epithet: string) => words.name(epithet, title);
  const concrete =
    noun === null || general.test(noun) ? [] : [...own, ...words.themes.plain.epithets].map(after(capitalised(noun)));
  // Each noun once before any comes again, so that no two neighbours sound alike.
  const varied = own.flatMap((_, turn) => names.map((name, index) => after(name)(own[(index + turn) % own.length]!)));
  const free = [...new Set([...concrete, ...varied])].filter((name) => !taken.includes(name));
  return pick(free.slice(0, Math.max(count, names.length)), count, `${idea.prompt} ${word} ${taken.length}`);
}

export function tableRows(idea: Idea, kind: Kind, names: string[], troubles: string[]): string[][] {
  const words = wordsOf(idea.language);
  const traits = pick(words.kinds[kind].traits, names.length, names.join());
  const pays = pick(words.themes[idea.theme].treasures, names.length, names.join());
  return names.map((name, index) => [
    name,
    traits[index]!,
    troubles[index % troubles.length]!,
    capitalised(pays[index]!),
  ]);
}

/** What a document is about now, whatever has been renamed in it. */
export interface Subject {
  title: string;
  /** What its first table lists, and the entries. */
  words: string;
  entries: string[];
}

/** What the texts of a document may speak of. */
export function slotsOf(idea: Idea, answers: Answers, { title, words, entries }: Subject): Record<string, string> {
  const { troubles, treasures } = wordsOf(idea.language).themes[idea.theme];
  const short = answers.troubles.find((trouble) => trouble.length <= LONGEST_TROUBLE);
  return {
    title,
    words,
    first: entries[0]!,
    second: entries[1]!,
    trouble: inSentence(short ?? pick(troubles, 1, idea.prompt)[0]!),
    treasure: pick(treasures, 1, idea.prompt)[0]!,
  };
}

function contentSection(idea: Idea, index: number, troubles: string[], words: Words): Section {
  const { word, kind } = idea.lists[index]!;
  const rows = tableRows(idea, kind, inventNames(idea, word, kind, ENTRIES), troubles);
  const intro = fillText(words.texts.tableIntro, { words: word });
  return {
    role: 'table',
    heading: capitalised(word),
    blocks: [
      { kind: 'text', text: intro },
      { kind: 'table', columns: [...words.kinds[kind].columns], rows },
    ],
  };
}

export function draftDesign(idea: Idea, answers: Answers): Design {
  const words = wordsOf(idea.language);
  const genre = words.genres[idea.genre];
  const { headings, texts } = words;
  const troubles = troublesOf(idea, answers);
  const tables = idea.lists.map((_, index) => contentSection(idea, index, troublesInTables(idea, answers), words));
  const [first] = tables;
  const entries = (first!.blocks[1] as Extract<Block, { kind: 'table' }>).rows.map(([name]) => name!);
  const slots = slotsOf(idea, answers, { title: idea.title, words: idea.lists[0]!.word, entries });

  const filled = (lines: string[]) => lines.map((line) => fillText(line, slots));
  const list = (items: string[], numbered = false): Block[] => [{ kind: 'list', items, ...(numbered && { numbered }) }];
  const pillars = idea.motifs.map((motif, index) => words.labelled(capitalised(motif), texts.pillarIs[index]!));
  const howBad = pick(texts.troubleIs, troubles.length, idea.prompt);

  const sections: Section[] = [
    { role: 'loop', heading: headings.loop, blocks: list(filled(genre.steps), true) },
    ...(pillars.length > 0 ? [{ role: 'pillars' as const, heading: headings.pillars, blocks: list(pillars) }] : []),
    {
      role: 'rules',
      heading: headings.rules,
      blocks: list([...filled(genre.points), ...answers.rules]),
    },
    {
      role: 'troubles',
      heading: headings.troubles,
      blocks: list(troubles.map((trouble, index) => words.labelled(capitalised(trouble), howBad[index]!))),
    },
    ...tables,
    { role: 'hour', heading: headings.hour, blocks: list(filled(words.hour.points)) },
    {
      role: 'open',
      heading: headings.open,
      blocks: list([...genre.open, fillText(texts.howMany, slots)]),
    },
  ];
  if (idea.references.length > 0) sections.push({ heading: headings.references, blocks: list(idea.references) });
  return { title: idea.title, pitch: `${idea.premise} ${genre.hook}`, sections };
}
