// What the planning agent answers: questions first, then a document, then whatever is asked of it.

import { fillText } from '../fillText';
import { changeDesign } from './changeDesign';
import { type Conversation, currentVersion, type PlanDocument } from './conversation';
import { type Design, markdownPieces } from './design';
import { draftDesign } from './draftDesign';
import { type Idea, readIdea } from './idea';
import { askAbout, type GivenAnswer, type Question, type QuestionSet, readAnswers } from './questions';
import { SectionWriter } from './sectionWriter';
import { readWishes, type Wish } from './wishes';
import { wordsOf } from './words/words';

/**
 * One document as this turn leaves it, either a first version or the next version of a document
 * that is already there.
 */
export interface WrittenDocument {
  /** null: a new one. */
  id: number | null;
  name: string;
  /**
   * One above the current version of the document, so 1 for a new one.
   */
  version: number;
  design: Design | null;
  /** Its Markdown. Pieces that the last version has too are `known`. */
  pieces: { text: string; known: boolean }[];
  changeSummary: string;
}

/**
 * One message can lead to several documents, because a rename may touch all of them and each wish
 * for a document of its own adds another.
 */
export interface PlanAnswer {
  text: string;
  documents: WrittenDocument[];
  questions: QuestionSet | null;
}

interface Prompt {
  text: string;
  /** The names of the files that came with it, and what stands in those that can be read. */
  references: string[];
  /**
   * Read together with the prompt text when an idea is looked for; change() does not use it.
   */
  attached: string[];
}

/**
 * At most twelve characters may stand between the refusal and the word, so "without any questions"
 * counts, while a "no" far earlier in the sentence does not.
 */
const wantsNoQuestions =
  /\b(?:no|without|skip|don't ask)\b.{0,12}\bquestions?\b|질문\s*(?:없이|말고|하지)|sans\s+(?:me\s+)?(?:poser\s+)?(?:de\s+)?questions?/i;

const onlyText = (text: string): PlanAnswer => ({ text, documents: [], questions: null });

/**
 * Takes one of three ways. With a document and an idea at hand the message is read as wishes for a
 * change. Otherwise an idea is read from it, and the answer is either a set of questions or the
 * first draft. The idea is kept in the conversation, because answerAnswers() and later changes
 * build on it.
 */
export function answerPrompt(conversation: Conversation, prompt: Prompt): PlanAnswer {
  const words = wordsOf(conversation.language);
  if (conversation.documents.length > 0 && conversation.idea) return change(conversation, conversation.idea, prompt);

  // The earlier idea counts here only while questions are open. Its prompt then goes ahead of the
  // new message, so that both are read as one description.
  const before = conversation.open ? conversation.idea : null;
  // filter(Boolean) drops a missing earlier prompt and empty texts, which would otherwise leave
  // blank lines.
  const told = [before?.prompt, prompt.text, ...prompt.attached].filter(Boolean).join('\n');
  const idea = readIdea(told, conversation.language, conversation.projectName, prompt.references);
  // A message in which no idea is found must not wipe out the one from before.
  conversation.idea = idea ?? conversation.idea;
  if (!conversation.idea) return onlyText(words.says.tellMore);
  // Another message in place of the answers: the document is written without them.
  if (before || !idea || wantsNoQuestions.test(prompt.text)) return draft(conversation, conversation.idea);
  // Reached only with a fresh idea and no questions open, so questions are not asked a second time
  // in place of a draft.
  const questions = askAbout(idea);
  return { text: questions.text, documents: [], questions };
}

/**
 * Needs the idea that answerPrompt() has stored. Without one there is nothing the answers could
 * belong to, and the person is asked to tell more.
 */
export function answerAnswers(conversation: Conversation, questions: Question[], given: GivenAnswer[]): PlanAnswer {
  const { idea } = conversation;
  if (!idea) return onlyText(wordsOf(conversation.language).says.tellMore);
  // Has to happen before draft(), which takes the answers from the conversation. Earlier answers
  // are replaced as a whole, not merged.
  conversation.answers = readAnswers(idea, questions, given);
  return draft(conversation, idea);
}

/**
 * Sets the new design against the last version, if there is one. It saves nothing itself, it only
 * describes what the next version would be.
 */
function written(of: PlanDocument | null, name: string, design: Design, changeSummary: string): WrittenDocument {
  // Pieces are compared by their whole text and not by position: one that has only moved is still
  // known, one with a single changed letter is not. Without an earlier design the set is empty and
  // nothing is known.
  const before = new Set(of?.design ? markdownPieces(of.design) : []);
  const pieces = markdownPieces(design).map((text) => ({ text, known: before.has(text) }));
  // A document at version 3 gets 4; without a document it is 0 + 1.
  const version = (of ? currentVersion(of).version : 0) + 1;
  return { id: of?.id ?? null, name, version, design, pieces, changeSummary };
}

/**
 * Writes in the language of the idea, which change() does not: there the reply follows the
 * language of the conversation.
 */
function draft({ answers }: Conversation, idea: Idea): PlanAnswer {
  const { says, changes, texts } = wordsOf(idea.language);
  const design = draftDesign(idea, answers);
  return {
    text: fillText(says.ready, { title: idea.title, words: idea.lists[0]!.word }),
    documents: [written(null, texts.documentName, design, changes.draft)],
    questions: null,
  };
}

/**
 * Works in two passes. The first applies the wishes to the documents that exist and collects one
 * new version for each document that really changed; the second writes the extra documents.
 * Replies are gathered on the way and joined at the end.
 */
function change(conversation: Conversation, idea: Idea, { text }: Prompt): PlanAnswer {
  const { language, documents } = conversation;
  const { says, changes } = wordsOf(language);
  const writer = new SectionWriter(idea, conversation.answers);
  const wishes = readWishes(text, language);
  // The first document whose name occurs in the message, in upper or lower case, is the one that
  // is meant.
  const named = documents.find(({ name }) => text.toLowerCase().includes(name.toLowerCase()));
  // Without a name the first document is meant. It is there, because answerPrompt() comes here
  // only when the list is not empty.
  const target = named ?? documents[0]!;
  const replies: string[] = [];
  const done: string[] = [];
  const changed: WrittenDocument[] = [];

  for (const document of documents.filter(({ design }) => design !== null)) {
    // A rename of something inside the game goes through all documents, so that they don't end up
    // with different names for the same thing. Other wishes, a new title for the game among them,
    // concern the target alone.
    const concerns = (wish: Wish) => document === target || (wish.kind === 'rename' && wish.from !== null);
    const made: string[] = [];
    // Handed on from wish to wish, so a later wish in the same message sees what an earlier one
    // has done: something just added can be renamed at once.
    let design = document.design!;
    for (const wish of wishes.filter(concerns)) {
      const result = changeDesign(design, wish, writer, language);
      design = result.design;
      // Without a summary the wish changed nothing worth a version, so `made` decides below
      // whether this document gets one.
      if (result.summary) made.push(result.summary);
      // Only the target may reply. Otherwise a name that is missing from three documents would be
      // reported three times. In the same way `done` takes a summary once, although a rename may
      // succeed in several documents.
      if (result.reply && document === target) replies.push(result.reply);
      else if (result.summary && !done.includes(result.summary)) done.push(result.summary);
    }
    // Several wishes make one new version, with their summaries joined, not one version for each
    // wish.
    if (made.length > 0) changed.push(written(document, document.name, design, made.join('; ')));
  }
  // Put in front, so that the person reads what was done before any other remark.
  if (done.length > 0) replies.unshift(fillText(says.changed, { changes: done.join('; ') }));

  // Runs after the changes on purpose: an extra document begins from the main one and should carry
  // the names it has been given a moment ago.
  for (const wish of wishes) {
    // The main document is the first in the list, even when the message named another. Its changed
    // design is preferred to the stored one.
    const main = changed.find(({ id }) => id === documents[0]!.id)?.design ?? documents[0]!.design;
    if (wish.kind !== 'document' || !main) continue;
    const design = writer.extraDocument(main, wish.about);
    changed.push(written(null, design.title, design, changes.draft));
    replies.push(fillText(says.newDocument, { what: design.title }));
  }
  // An empty list joins to an empty string, hence || and not ??. A message that led to no reply
  // still gets a friendly word.
  return { text: replies.join('\n\n') || says.thanks, documents: changed, questions: null };
}
