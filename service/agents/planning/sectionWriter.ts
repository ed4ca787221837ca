// Writes new parts for a document that is already there, about what it is about now.
import type { Language } from '../../language';
import { capitalised, fillText, inSentence } from '../fillText';
import type { Block, Design, Section } from './design';
import {
  type Answers,
  inventNames,
  labelled,
  pointsOf,
  type Subject,
  slotsOf,
  tableRows,
  troublesInTables,
} from './draftDesign';
import type { Idea } from './idea';
import { type Kind, type Point, type TopicKey, type Words, wordsOf } from './words/words';

const MOST_NEW_ENTRIES = 5;
const NEW_ENTRIES = 2;

type Table = Extract<Block, { kind: 'table' }>;

const tableOf = ({ blocks }: Section) => blocks.find((block): block is Table => block.kind === 'table');

function subjectOf({ title, sections }: Design): Subject {
  const section = sections.find(({ role }) => role === 'table');
  const names = (section && tableOf(section)?.rows.map(([name]) => name!)) ?? [];
  // Somebody may have taken the table out.
  return { title, words: inSentence(section?.heading ?? title), entries: names.length > 1 ? names : [title, title] };
}

export class SectionWriter {
  readonly language: Language;
  readonly words: Words;

  constructor(
    private readonly idea: Idea,
    private readonly answers: Answers,
  ) {
    this.language = idea.language;
    this.words = wordsOf(idea.language);
  }

  /** On something that the agent knows to write about, or on anything else. */
  topic(design: Design, what: string, name?: string): Section {
    const { topics, anyTopic } = this.words;
    const key = (Object.keys(topics) as TopicKey[]).find((known) => topics[known].signs.test(what));
    if (key) return this.knownTopic(design, key, name);
    return this.points(design, '{what}', anyTopic, { what: capitalised(name ?? what) });
  }

  knownTopic(design: Design, key: TopicKey, name?: string): Section {
    const { heading, points } = this.words.topics[key];
    const taken = design.sections.map((section) => section.heading.split(': ').at(-1)!);
    const [invented = ''] = inventNames(this.idea, null, 'being', 1, taken);
    return this.points(design, heading, points, { name: name ?? invented });
  }

  /** The same table with new entries, and their names; nothing when the section has no table. */
  grow(section: Section, count = NEW_ENTRIES, name?: string): { section: Section; names: string[] } | undefined {
    const table = tableOf(section);
    if (!table) return undefined;
    const { kinds } = this.words;
    const kind =
      (Object.keys(kinds) as Kind[]).find((known) => kinds[known].columns[1] === table.columns[1]) ?? 'thing';
    const taken = table.rows.map(([known]) => known!);
    const invented = () => inventNames(this.idea, section.heading, kind, Math.min(count, MOST_NEW_ENTRIES), taken);
    const names = name ? [name] : invented();
    const rows = [...table.rows, ...tableRows(this.idea, kind, names, troublesInTables(this.idea, this.answers))];
    const blocks = section.blocks.map((block) => (block === table ? { ...table, rows } : block));
    return { section: { ...section, blocks }, names };
  }

  /** A document of its own for one side of the game, begun from what the main one says about it. */
  extraDocument(main: Design, about: string): Design {
    const { headings, partOf, howMany, hour } = this.words;
    const wanted = about.toLowerCase();
    const meant = main.sections.filter(({ heading }) => wanted.includes(heading.toLowerCase().split(' ').at(-1)!));
    const tables = main.sections.filter(({ role }) => role === 'table');
    const begun = meant.some(({ role }) => role === 'table') ? meant : [...meant, ...tables.slice(0, 1)];
    const subject = subjectOf(main);
    const slots = slotsOf(this.idea, this.answers, subject);
    const topic = this.topic(main, about || headings.hour);
    const isTaken = begun.some(({ heading }) => heading === topic.heading);
    const order = subject.entries
      .slice(0, hour.length)
      .map((name, index) => labelled([name, hour[index]![0]], this.words));
    return {
      title: capitalised(about || headings.hour),
      pitch: fillText(partOf, slots),
      sections: [
        ...begun.map((section) => this.grow(section)?.section ?? section),
        isTaken ? { ...topic, heading: headings.rules } : topic,
        { heading: headings.order, blocks: [{ kind: 'list', numbered: true, items: order }] },
        { role: 'open', heading: headings.open, blocks: [{ kind: 'list', items: [fillText(howMany, slots)] }] },
      ],
    };
  }

  private points(design: Design, heading: string, points: readonly Point[], more: Record<string, string>): Section {
    const slots = { ...slotsOf(this.idea, this.answers, subjectOf(design)), ...more };
    const items = pointsOf(points, this.words, slots, labelled);
    return { heading: fillText(heading, slots), blocks: [{ kind: 'list', items }] };
  }
}
