// Writes new parts for a document that is already there, about what it is about now.
import type { Language } from '../../language';
import { boldIn, capitalised, fillText, inSentence } from '../fillText';
import type { Block, Design, Section } from './design';
import { type Answers, inventNames, type Subject, slotsOf, tableRows, troublesInTables } from './draftDesign';
import type { Idea } from './idea';
import { type Kind, type TopicKey, type Words, wordsOf } from './words/words';

/**
 * Upper limit for the names invented in one call of grow(): a wish for nine asks for five.
 */
const MOST_NEW_ENTRIES = 5;
/**
 * Used where no number is given, as for the tables that extraDocument() takes over.
 */
const NEW_ENTRIES = 2;

type Table = Extract<Block, { kind: 'table' }>;

/**
 * The first table of the section, or undefined. The type guard spares the callers a cast.
 */
const tableOf = ({ blocks }: Section) => blocks.find((block): block is Table => block.kind === 'table');

/**
 * Reads the subject from the design as it stands now and not from the idea, so that new parts use
 * the names and entries left by earlier changes.
 */
function subjectOf({ title, sections }: Design): Subject {
  const section = sections.find(({ role }) => role === 'table');
  // The first cell of a row is its name. A missing section or table gives an empty list. With
  // fewer than two names the title steps in twice, because the texts may speak of a first and a
  // second entry.
  const names = (section && tableOf(section)?.rows.map(([name]) => name!)) ?? [];
  // Somebody may have taken the table out.
  return { title, words: inSentence(section?.heading ?? title), entries: names.length > 1 ? names : [title, title] };
}

/**
 * Bound to one idea and its answers, and usable for many wishes in a row. The methods return new
 * sections or designs and leave the ones they are given as they are, so the caller has to put the
 * result in place.
 */
export class SectionWriter {
  readonly language: Language;
  readonly words: Words;

  constructor(
    private readonly idea: Idea,
    private readonly answers: Answers,
  ) {
    // Comes from the idea, so new parts are in the language in which the document was begun.
    this.language = idea.language;
    this.words = wordsOf(idea.language);
  }

  /** On something that somebody has asked for. */
  topic(design: Design, what: string, name?: string): Section {
    const { topics } = this.words;
    // The first topic whose signs occur in the request wins, so the order of the keys matters when
    // a request fits two. The exclamation mark counts on some topic fitting whatever is asked.
    const key = (Object.keys(topics) as TopicKey[]).find((known) => topics[known].signs.test(what))!;
    return this.knownTopic(design, key, name, what);
  }

  /**
   * Fills the points of a topic with what the design holds now. A given name goes before an
   * invented one.
   */
  knownTopic(design: Design, key: TopicKey, name?: string, what = ''): Section {
    const { heading, points } = this.words.topics[key];
    // The part after the last ": " is the name: "Boss: Pale Warden" gives "Pale Warden", and a
    // heading without a colon gives itself. This keeps a second boss from getting the name of the
    // first.
    const taken = design.sections.map((section) => section.heading.split(': ').at(-1)!);
    const [invented = ''] = inventNames(this.idea, null, 'being', 1, taken);
    // The spread has to come first, so that `name` and `what` below it replace slots of the same
    // name.
    const slots = {
      ...slotsOf(this.idea, this.answers, subjectOf(design)),
      name: name ?? invented,
      what: capitalised(name ?? what),
    };
    const items = points.map((point) => fillText(point, slots));
    return { heading: fillText(heading, slots), blocks: [{ kind: 'list', items }] };
  }

  /** The same table with new entries, and their names; nothing when the section has no table. */
  grow(section: Section, count = NEW_ENTRIES, name?: string): { section: Section; names: string[] } | undefined {
    const table = tableOf(section);
    // Lets a caller keep the old section with ??, as extraDocument() does.
    if (!table) return undefined;
    const { kinds } = this.words;
    // A table doesn't store what kind of entries it has, so the heading of its second column gives
    // it away: in English "Wants" means beings and "Known for" places. The columns of the kinds
    // must therefore differ there. An unknown heading falls back to things.
    const kind =
      (Object.keys(kinds) as Kind[]).find((known) => kinds[known].columns[1] === table.columns[1]) ?? 'thing';
    const taken = table.rows.map(([known]) => known!);
    // A function, so that names are invented only when none was given.
    const invented = () => inventNames(this.idea, section.heading, kind, Math.min(count, MOST_NEW_ENTRIES), taken);
    // A given name makes exactly one entry, whatever the count says.
    const names = name ? [name] : invented();
    // Old rows stay in front and untouched; the new ones follow.
    const rows = [...table.rows, ...tableRows(this.idea, kind, names, troublesInTables(this.idea, this.answers))];
    // Compared by identity, so only the table that was read is replaced. Any further table in the
    // section stays as it is.
    const blocks = section.blocks.map((block) => (block === table ? { ...table, rows } : block));
    return { section: { ...section, blocks }, names };
  }

  /** A document of its own for one side of the game, begun from what the main one says about it. */
  extraDocument(main: Design, about: string): Design {
    const { headings, texts, hour } = this.words;
    const wanted = about.toLowerCase();
    // A section is meant when the last word of its heading occurs in the request: "The first hour"
    // is found through "hour".
    const meant = main.sections.filter(({ heading }) => wanted.includes(heading.toLowerCase().split(' ').at(-1)!));
    const tables = main.sections.filter(({ role }) => role === 'table');
    // If no table is among the sections meant, the first one of the main document is added, so
    // that the new document has entries to speak of whenever the main one does.
    const begun = meant.some(({ role }) => role === 'table') ? meant : [...meant, ...tables.slice(0, 1)];
    const subject = subjectOf(main);
    const slots = slotsOf(this.idea, this.answers, subject);
    // The request may be empty, when somebody wanted a document without saying about what. The
    // first hour is then the subject, here and in the title.
    const topic = this.topic(main, about || headings.hour);
    // The topic may have the heading of a section that is taken over. It then goes under the
    // heading for rules instead, so that the two can be told apart.
    const isTaken = begun.some(({ heading }) => heading === topic.heading);
    // Pairs the entries with the stretches of the first hour: the first goes with "0 to 5 min",
    // the second with "5 to 20 min". The slice stops at the number of stretches, so with four of
    // them a fifth entry is left out and the index stays in range.
    const order = subject.entries
      .slice(0, hour.points.length)
      .map((name, index) => this.words.labelled(name, boldIn(hour.points[index]!)));
    // The tables taken over grow by a few entries here, while the main document keeps its own.
    return {
      title: capitalised(about || headings.hour),
      pitch: fillText(texts.partOf, slots),
      sections: [
        ...begun.map((section) => this.grow(section)?.section ?? section),
        isTaken ? { ...topic, heading: headings.rules } : topic,
        { heading: headings.order, blocks: [{ kind: 'list', numbered: true, items: order }] },
        { role: 'open', heading: headings.open, blocks: [{ kind: 'list', items: [fillText(texts.howMany, slots)] }] },
      ],
    };
  }
}
