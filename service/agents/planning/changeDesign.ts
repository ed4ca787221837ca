// Changes a design document as somebody asked for it, and says in a line what has changed.
import type { Language } from '../../language';
import { capitalised, fillText, inSentence } from '../fillText';
import type { Block, Design, Section } from './design';
import { findInDesign } from './findInDesign';
import { renameInDesign } from './renameInDesign';
import type { SectionWriter } from './sectionWriter';
import type { Wish } from './wishes';
import { wordsOf } from './words/words';

const ITEMS_WHEN_SHORT = 2;
const ROWS_WHEN_SHORT = 3;
const LONGEST_QUOTE = 60;

/**
 * Where the summary is null, the design is the very object that was passed in.
 */
export interface Change {
  design: Design;
  /** null: nothing has changed. */
  summary: string | null;
  /** Said instead of the summary. */
  reply?: string;
}

/** Before the open questions, which close every document. */
function withSection(design: Design, section: Section): Design {
  // Without open questions the index is -1, which toSpliced would count from the end, so the
  // section is appended instead. A section of open questions itself also goes last, even after the
  // references.
  const end = design.sections.findIndex(({ role }) => role === 'open');
  const at = end < 0 || section.role === 'open' ? design.sections.length : end;
  return { ...design, sections: design.sections.toSpliced(at, 0, section) };
}

/** At the end of the section's list; somebody may have taken the section out. */
function withItem(design: Design, role: 'rules' | 'open', heading: string, item: string): Design {
  // A section made here is not yet in the design, and the identity check below tells it from one
  // that was found.
  const known = design.sections.find((section) => section.role === role) ?? { role, heading, blocks: [] };
  const list = known.blocks.find((block) => block.kind === 'list') ?? { kind: 'list', items: [] };
  // The first list moves behind the section's other blocks, and the new item becomes its last.
  const blocks = [...known.blocks.filter((block) => block !== list), { ...list, items: [...list.items, item] }];
  if (!design.sections.includes(known)) return withSection(design, { ...known, blocks });
  return {
    ...design,
    sections: design.sections.map((section) => (section === known ? { ...known, blocks } : section)),
  };
}

/**
 * Drops text blocks and the pillars, and keeps the first two items of a list and the first three
 * rows of a table: a drafted table of five entries loses two. Numbered lists stay whole, since
 * their steps follow from one another.
 */
function shorter(design: Design): Design {
  const cut = (block: Block): Block[] => {
    if (block.kind === 'text') return [];
    if (block.kind === 'table') return [{ ...block, rows: block.rows.slice(0, ROWS_WHEN_SHORT) }];
    return [block.numbered ? block : { ...block, items: block.items.slice(0, ITEMS_WHEN_SHORT) }];
  };
  const kept = design.sections.filter(({ role }) => role !== 'pillars');
  return { ...design, sections: kept.map((section) => ({ ...section, blocks: section.blocks.flatMap(cut) })) };
}

function longer(design: Design, writer: SectionWriter): Design {
  // A section that the writer can't grow stays as it is.
  const sections = design.sections.map((section) => writer.grow(section)?.section ?? section);
  const proof = writer.knownTopic(design, 'proof');
  // Compared by heading, so a second request for more length doesn't add the same section again
  // while that heading stands.
  const isThere = sections.some(({ heading }) => heading === proof.heading);
  return isThere ? { ...design, sections } : withSection({ ...design, sections }, proof);
}

/** Takes out a section, or every line and entry that speaks of it; null when there is none. */
function without(design: Design, what: string): Design | null {
  const wanted = what.toLowerCase();
  const speaksOfIt = (text: string) => text.toLowerCase().includes(wanted);
  // Matches in both directions: "enemies" finds the heading "Flying enemies", and "the enemies
  // table" finds "Enemies". Several sections can go at once.
  const sections = design.sections.filter(
    ({ heading }) => !speaksOfIt(heading) && !wanted.includes(heading.toLowerCase()),
  );
  // Single lines are searched only when no heading has matched.
  if (sections.length < design.sections.length) return { ...design, sections };

  let found = false;
  const stays = (text: string) => {
    // Filtering also records whether anything matched, so the cut has to run over all sections
    // before found is read.
    found ||= speaksOfIt(text);
    return !speaksOfIt(text);
  };
  const cut = (block: Block): Block => {
    if (block.kind === 'list') return { ...block, items: block.items.filter(stays) };
    // A row is judged by its first cell, the entry's name, so a mention in another column doesn't
    // remove it. Text blocks are left alone and don't count as a match.
    return block.kind === 'table' ? { ...block, rows: block.rows.filter(([name]) => stays(name!)) } : block;
  };
  const left = design.sections.map((section) => ({ ...section, blocks: section.blocks.map(cut) }));
  return found ? { ...design, sections: left } : null;
}

/** `language` is that of the conversation, which the document need not share. */
export function changeDesign(design: Design, wish: Wish, writer: SectionWriter, language: Language): Change {
  // What goes into the document comes from the writer's words, in the document's language;
  // summaries and replies come from the conversation's.
  const { words } = writer;
  const { headings } = words;
  const { changes, says } = wordsOf(language);
  // A null design means that nothing matched: the old one is kept and the reply names what wasn't
  // found.
  const unlessUnknown = (changed: Design | null, what: string, summary: string): Change =>
    changed ? { design: changed, summary } : { design, summary: null, reply: fillText(says.unknown, { what }) };

  switch (wish.kind) {
    case 'thanks':
      return { design, summary: null, reply: says.thanks };
    case 'document':
      return { design, summary: null }; // the planner writes a new one
    case 'shorter':
      return { design: shorter(design), summary: changes.shorter };
    case 'longer':
      return { design: longer(design, writer), summary: changes.longer };
    case 'riskier':
    case 'gentler':
      return {
        design: withItem(design, 'rules', headings.rules, words.texts[wish.kind]),
        summary: changes[wish.kind],
      };
    case 'note': {
      // Only the quote in the summary loses its final full stops and is cut to 60 characters; the
      // rules get the whole text.
      const text = wish.text.replace(/\.+$/, '');
      const what = text.length > LONGEST_QUOTE ? `${text.slice(0, LONGEST_QUOTE).trimEnd()}…` : text;
      const noted = withItem(design, 'rules', headings.rules, capitalised(wish.text));
      return { design: noted, summary: fillText(changes.note, { what }) };
    }
    case 'rename': {
      const { from, to } = wish;
      const summary = fillText(changes.renamed, { from: from ?? design.title, to });
      // Without an old name the wish is for the document's title, and only that field changes.
      if (from === null) return { design: { ...design, title: to }, summary };
      return unlessUnknown(renameInDesign(design, from, to, writer.language), from, summary);
    }
    case 'remove':
      return unlessUnknown(without(design, wish.what), wish.what, fillText(changes.removed, { what: wish.what }));
    case 'add': {
      // Compares the last words in the singular, so "flying enemies" adds rows to a table headed
      // "Enemies". Without such a table, or when the writer can't grow it, a new section is
      // written below.
      const noun = (phrase: string) => words.singular(phrase.toLowerCase().split(' ').at(-1)!);
      const list = design.sections.find(({ role, heading }) => role === 'table' && noun(heading) === noun(wish.what));
      const grown = list && writer.grow(list, wish.count, wish.name);
      if (grown) {
        const slots = { words: inSentence(list.heading), what: grown.names.join(', ') };
        const sections = design.sections.map((section) => (section === list ? grown.section : section));
        return { design: { ...design, sections }, summary: fillText(changes.entries, slots) };
      }
      const topic = writer.topic(design, wish.what, wish.name);
      return { design: withSection(design, topic), summary: fillText(changes.section, { what: topic.heading }) };
    }
    case 'question': {
      // A question that the document answers is met with a quoted line and changes nothing.
      // Otherwise it joins the open questions, which is a change, so both a summary and a reply
      // are given.
      const answer = findInDesign(design, wish.text, language);
      if (answer) {
        const reply = `${fillText(says.quotes, { heading: answer.heading })}\n\n> ${answer.line}`;
        return { design, summary: null, reply };
      }
      const asked = withItem(design, 'open', headings.open, wish.text);
      return { design: asked, summary: changes.question, reply: says.noted };
    }
  }
}
