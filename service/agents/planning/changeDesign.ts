// Changes a design document as somebody asked for it, and says in a line what has changed.
import type { Language } from '../../language';
import { bothForms, capitalised, fillText, inSentence, withParticles } from '../fillText';
import { type Block, type Design, mapTexts, type Section } from './design';
import {
  type Answers,
  flowing,
  inventNames,
  labelled,
  pointsOf,
  type Subject,
  slotsOf,
  tableRows,
  troublesInTables,
} from './draftDesign';
import type { Idea } from './idea';
import { findPhrases } from './phrases';
import type { Wish } from './wishes';
import { type Kind, type Point, type TopicKey, type Words, wordsOf } from './words/words';

const KEPT_WHEN_SHORT = 2;
const ROWS_WHEN_SHORT = 3;
const LONGEST_QUOTE = 60;
const MOST_NEW_ENTRIES = 5;

export interface Change {
  design: Design;
  /** null: nothing has changed. */
  summary: string | null;
  /** Said instead of the summary. */
  reply?: string;
}

type Table = Extract<Block, { kind: 'table' }>;

const tableOf = ({ blocks }: Section) => blocks.find((block): block is Table => block.kind === 'table');
const sameText = (one: string, other: string) => one.toLowerCase() === other.toLowerCase();
const shortened = (text: string) => (text.length > LONGEST_QUOTE ? `${text.slice(0, LONGEST_QUOTE).trimEnd()}…` : text);

function subjectOf(design: Design): Subject {
  const section = design.sections.find(({ role }) => role === 'table');
  const names = (section && tableOf(section)?.rows.map(([name]) => name!)) ?? [];
  // Somebody may have taken the table out.
  const entries = names.length > 1 ? names : [design.title, design.title];
  return { title: design.title, words: inSentence(section?.heading ?? design.title), entries };
}

function withItem(design: Design, role: Section['role'], heading: string, item: string): Design {
  const add = (section: Section): Section => {
    const list = section.blocks.find((block) => block.kind === 'list');
    const blocks: Block[] = list
      ? section.blocks.map((block) => (block === list ? { ...list, items: [...list.items, item] } : block))
      : [...section.blocks, { kind: 'list', items: [item] }];
    return { ...section, blocks };
  };
  if (design.sections.some((section) => section.role === role)) {
    return { ...design, sections: design.sections.map((section) => (section.role === role ? add(section) : section)) };
  }
  return withSection(design, add({ role, heading, blocks: [] }));
}

/** Before the open questions, which close every document. */
function withSection(design: Design, section: Section): Design {
  const end = design.sections.findIndex(({ role }) => role === 'open');
  const at = end < 0 || section.role === 'open' ? design.sections.length : end;
  return { ...design, sections: design.sections.toSpliced(at, 0, section) };
}

/** In English, "ghost" becomes "lodger" where "ghosts" becomes "lodgers". */
function renamings(from: string, to: string, { singular, plural }: Words): [string, string][] {
  const pairs: [string, string][] = [
    [from, to],
    [plural(from), plural(to)],
    [singular(from), singular(to)],
  ];
  return pairs.filter(([one], index) => pairs.findIndex(([other]) => sameText(one, other)) === index);
}

/** Whole words; in Korean with the particle that follows, which hangs on the word before it. */
function occurrences(name: string, language: Language): RegExp {
  const literal = name.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
  const end = language === 'ko' ? '(을|를|이|가|은|는|과|와|으로|로)?(?!\\p{L})' : '()(?!\\p{L})';
  return new RegExp(`(?<!\\p{L})${literal}${end}`, 'giu');
}

export class DesignChanges {
  /** The document's, and those of the conversation. */
  private readonly words: Words;
  private readonly spoken: Words;

  constructor(
    private readonly idea: Idea,
    private readonly answers: Answers,
    language: Language,
  ) {
    this.words = wordsOf(idea.language);
    this.spoken = wordsOf(language);
  }

  apply(design: Design, wish: Wish): Change {
    const { headings } = this.words;
    const { changes, says } = this.spoken;
    switch (wish.kind) {
      case 'thanks':
        return { design, summary: null, reply: says.thanks };
      case 'rename':
        return this.rename(design, wish.from, wish.to);
      case 'shorter':
        return { design: shorter(design), summary: changes.shorter };
      case 'longer':
        return { design: this.longer(design), summary: changes.longer };
      case 'riskier':
      case 'gentler': {
        const item = flowing(this.words[wish.kind], this.words);
        return { design: withItem(design, 'rules', headings.rules, item), summary: changes[wish.kind] };
      }
      case 'remove':
        return this.remove(design, wish.what);
      case 'add':
        return this.add(design, wish.what, wish.name, wish.count);
      case 'question':
        return this.answer(design, wish.text);
      case 'note': {
        const summary = fillText(changes.note, { what: shortened(wish.text) });
        return { design: withItem(design, 'rules', headings.rules, capitalised(wish.text)), summary };
      }
      case 'document':
        return { design, summary: null }; // the conversation writes it
    }
  }

  /** A document of its own for one side of the game, begun from what the main one says about it. */
  extraDocument(main: Design, about: string): Design {
    const { headings, partOf, howMany, hour } = this.words;
    const wanted = about.toLowerCase();
    const isMeant = ({ heading }: Section) => wanted.includes(heading.toLowerCase().split(' ').at(-1)!);
    const meant = main.sections.filter(isMeant);
    const tables = main.sections.filter(({ role }) => role === 'table');
    const listed = meant.some(({ role }) => role === 'table') ? meant : [...meant, ...tables.slice(0, 1)];
    const subject = subjectOf(main);
    const slots = slotsOf(this.idea, this.answers, subject);
    const base: Design = {
      title: capitalised(about || headings.hour),
      pitch: fillText(partOf, slots),
      sections: listed,
    };
    const detailed = listed
      .filter(({ role }) => role === 'table')
      .reduce((design, { heading }) => this.add(design, heading, undefined, KEPT_WHEN_SHORT).design, base);
    const order = subject.entries
      .slice(0, hour.length)
      .map((name, index) => labelled([name, hour[index]![0]], this.words));
    const topic = this.topic(main, about || headings.hour);
    const isTaken = detailed.sections.some(({ heading }) => heading === topic.heading);
    return {
      ...detailed,
      sections: [
        ...detailed.sections,
        isTaken ? { ...topic, heading: headings.rules } : topic,
        { heading: headings.order, blocks: [{ kind: 'list', numbered: true, items: order }] },
        { role: 'open', heading: headings.open, blocks: [{ kind: 'list', items: [fillText(howMany, slots)] }] },
      ],
    };
  }

  private unknown(design: Design, what: string): Change {
    return { design, summary: null, reply: fillText(this.spoken.says.unknown, { what }) };
  }

  private rename(design: Design, from: string | null, to: string): Change {
    const summary = fillText(this.spoken.changes.renamed, { from: from ?? design.title, to });
    if (from === null) return { design: { ...design, title: to }, summary };
    const pairs = renamings(from, to, this.words);
    let found = false;
    const renamed = mapTexts(design, (text) =>
      pairs.reduce(
        (changed, [one, other]) =>
          changed.replace(occurrences(one, this.idea.language), (known: string, particle: string = '') => {
            found = true;
            const name = known === capitalised(known) ? capitalised(other) : other;
            return particle ? withParticles(name + bothForms(particle)) : name;
          }),
        text,
      ),
    );
    return found ? { design: renamed, summary } : this.unknown(design, from);
  }

  private remove(design: Design, what: string): Change {
    const wanted = what.toLowerCase();
    const holds = (text: string) => text.toLowerCase().includes(wanted);
    const isHeading = ({ heading }: Section) => holds(heading) || wanted.includes(heading.toLowerCase());
    const summary = fillText(this.spoken.changes.removed, { what });
    if (design.sections.some(isHeading)) {
      return { design: { ...design, sections: design.sections.filter((section) => !isHeading(section)) }, summary };
    }
    let found = false;
    const keep = (texts: string[]) => {
      const isMeant = texts.some(holds);
      found ||= isMeant;
      return !isMeant;
    };
    const sections = design.sections.map((section) => ({
      ...section,
      blocks: section.blocks.map((block): Block => {
        if (block.kind === 'list') return { ...block, items: block.items.filter((item) => keep([item])) };
        return block.kind === 'table' ? { ...block, rows: block.rows.filter(([name]) => keep([name!])) } : block;
      }),
    }));
    return found ? { design: { ...design, sections }, summary } : this.unknown(design, what);
  }

  private add(design: Design, what: string, name: string | undefined, count: number): Change {
    const { singular, plural } = this.words;
    const { changes } = this.spoken;
    const noun = singular(what);
    const section = design.sections.find(
      ({ role, heading }) =>
        role === 'table' && sameText(singular(heading.split(' ').at(-1)!), noun.split(' ').at(-1)!),
    );
    if (section) {
      const table = tableOf(section)!;
      const kind = this.kindOfTable(table);
      const taken = table.rows.map(([known]) => known!);
      const names = name
        ? [name]
        : inventNames(this.idea, section.heading, kind, Math.min(count, MOST_NEW_ENTRIES), taken);
      const rows = [...table.rows, ...tableRows(this.idea, kind, names, troublesInTables(this.idea, this.answers))];
      const grown = {
        ...section,
        blocks: section.blocks.map((block) => (block === table ? { ...table, rows } : block)),
      };
      return {
        design: { ...design, sections: design.sections.map((known) => (known === section ? grown : known)) },
        summary: fillText(changes.entries, { words: inSentence(plural(section.heading)), what: names.join(', ') }),
      };
    }
    const topic = this.topic(design, what, name);
    return { design: withSection(design, topic), summary: fillText(changes.section, { what: topic.heading }) };
  }

  /** A section on what the agent knows to write about, or on anything else. */
  private topic(design: Design, what: string, name?: string): Section {
    const { topics, anyTopic } = this.words;
    const key = (Object.keys(topics) as TopicKey[]).find((known) => topics[known].signs.test(what));
    if (key) return this.knownTopic(design, key, name);
    return this.pointsSection(design, '{what}', anyTopic, { what: capitalised(name ?? what) });
  }

  private knownTopic(design: Design, key: TopicKey, name?: string): Section {
    const { heading, points } = this.words.topics[key];
    const taken = design.sections.map((section) => section.heading.split(': ').at(-1)!);
    const [invented = ''] = inventNames(this.idea, null, 'being', 1, taken);
    return this.pointsSection(design, heading, points, { name: name ?? invented });
  }

  private pointsSection(
    design: Design,
    heading: string,
    points: readonly Point[],
    more: Record<string, string>,
  ): Section {
    const slots = { ...slotsOf(this.idea, this.answers, subjectOf(design)), ...more };
    const items = pointsOf(points, this.words, slots, labelled);
    return { heading: fillText(heading, slots), blocks: [{ kind: 'list', items }] };
  }

  private kindOfTable({ columns }: Table): Kind {
    const { kinds } = this.words;
    return (Object.keys(kinds) as Kind[]).find((kind) => kinds[kind].columns[1] === columns[1]) ?? 'thing';
  }

  private longer(design: Design): Design {
    const grown = design.sections.reduce(
      (changed, section) =>
        section.role === 'table' ? this.add(changed, section.heading, undefined, KEPT_WHEN_SHORT).design : changed,
      design,
    );
    const proof = this.knownTopic(design, 'proof');
    return grown.sections.some(({ heading }) => heading === proof.heading) ? grown : withSection(grown, proof);
  }

  /** Reads the answer out of the document, or keeps the question in it. */
  private answer(design: Design, question: string): Change {
    const asked = findPhrases(question, this.idea.language).flatMap((phrase) => phrase.split(' '));
    const score = (text: string) => asked.filter((word) => text.toLowerCase().includes(word)).length;
    const lines = design.sections
      .filter(({ role }) => role !== 'open')
      .flatMap((section) =>
        section.blocks.flatMap((block) => {
          if (block.kind === 'table') {
            return block.rows.map((row) => {
              const cells = row.slice(1).map((cell, index) => `${block.columns[index + 1]}: ${cell}`);
              return { section, line: `**${row[0]}** (${cells.join('; ')})` };
            });
          }
          return block.kind === 'list' ? block.items.map((line) => ({ section, line })) : [];
        }),
      );
    const ranked = lines.map((found) => ({ ...found, score: score(found.line) + score(found.section.heading) / 2 }));
    const best = ranked.reduce((one, other) => (other.score > one.score ? other : one), {
      score: 0,
      line: '',
      section: null as Section | null,
    });
    if (best.section && best.score > 0) {
      const lead = fillText(this.spoken.says.quotes, { heading: best.section.heading });
      return { design, summary: null, reply: `${lead}\n\n> ${best.line}` };
    }
    return {
      design: withItem(design, 'open', this.words.headings.open, question),
      summary: this.spoken.changes.question,
      reply: this.spoken.says.noted,
    };
  }
}

function shorter(design: Design): Design {
  const cut = (block: Block): Block[] => {
    if (block.kind === 'text') return [];
    if (block.kind === 'table') return [{ ...block, rows: block.rows.slice(0, ROWS_WHEN_SHORT) }];
    return [block.numbered ? block : { ...block, items: block.items.slice(0, KEPT_WHEN_SHORT) }];
  };
  return {
    ...design,
    sections: design.sections
      .filter(({ role }) => role !== 'pillars')
      .map((section) => ({ ...section, blocks: section.blocks.flatMap(cut) })),
  };
}
