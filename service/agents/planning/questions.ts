// The one or two questions that the planning agent asks before it writes, and what their answers mean.

import { boldIn, fillText, oneLine } from '../fillText';
import { type Answers, pick } from './draftDesign';
import type { Idea } from './idea';
import { wordsOf } from './words/words';

/**
 * The id says later what an answer is about: it is either TROUBLE or the key of a rule among the
 * choices, and readAnswers() tells them apart by it.
 */
export interface Question {
  question_id: string;
  question: string;
  options: { id: string; label: string }[];
  custom_input: { id: string; label: string };
  allow_multiple: boolean;
  required: boolean;
}

export interface QuestionSet {
  text: string;
  plan_objective: string;
  questions: Question[];
}

/** As the client sends it: chosen options, or a text of one's own. */
export interface GivenAnswer {
  /**
   * Matched against `question_id` of the question. An answer whose id fits no question is passed
   * over by readAnswers().
   */
  questionId: string;
  selectedOptionIds?: string[] | undefined;
  text?: string | undefined;
}

/**
 * Written by askAbout() and looked for by readAnswers(). No rule among the choices may have this
 * key, or its answer would be read as a list of troubles.
 */
const TROUBLE = 'trouble';

/**
 * Options are numbered from 1 after the id of the question, as in "trouble-1" and "trouble-2", so
 * they are unique across the set. The field for a text of one's own ends in "-other".
 */
function question(id: string, text: string, labels: readonly string[], other: string, multiple: boolean): Question {
  return {
    question_id: id,
    question: text,
    options: labels.map((label, index) => ({ id: `${id}-${index + 1}`, label })),
    custom_input: { id: `${id}-other`, label: other },
    allow_multiple: multiple,
    required: true,
  };
}

/**
 * The question about trouble is asked each time. A second one follows only when the prompt leaves
 * at least one choice open.
 */
export function askAbout(idea: Idea): QuestionSet {
  const words = wordsOf(idea.language);
  const { ask } = words.genres[idea.genre];
  // Whoever has already written how long a session is should not be asked about it, so a choice
  // whose signs occur in the prompt is left out.
  const open = Object.keys(words.choices).filter((rule) => !words.choices[rule]!.signs.test(idea.prompt));
  // With nothing open, pick() is not called and `rule` stays undefined.
  const rule = open.length > 0 ? pick(open, 1, idea.prompt)[0] : undefined;
  const questions = [question(TROUBLE, ask, words.themes[idea.theme].troubles, words.texts.other, true)];
  if (rule) {
    const { ask, points } = words.choices[rule]!;
    // The label is the bold part of a point. readAnswers() finds the point again by comparing that
    // same bold part, so both places must derive it alike. Only one option may be chosen, since a
    // rule has one wording.
    questions.push(question(rule, ask, points.map(boldIn), words.texts.other, false));
  }
  return {
    text: questions.length > 1 ? words.says.askTwo : words.says.askOne,
    plan_objective: fillText(words.says.aim, { title: idea.title }),
    questions,
  };
}

/**
 * Labels come in the order of the options, not of the choosing: "trouble-3" before "trouble-1"
 * still gives the first label first. Ids that belong to no option vanish.
 */
const chosenLabels = ({ options }: Question, { selectedOptionIds = [] }: GivenAnswer) =>
  options.filter(({ id }) => selectedOptionIds.includes(id)).map(({ label }) => label);

/** The answers as the person would have typed them, one line each. */
export function answersAsText(questions: Question[], given: GivenAnswer[]): string {
  return given
    .map((answer) => {
      // An answer without its question still gets a line, made of the bare option ids.
      const question = questions.find(({ question_id }) => question_id === answer.questionId);
      return answer.text ?? (question ? chosenLabels(question, answer) : (answer.selectedOptionIds ?? [])).join(', ');
    })
    .join('\n');
}

/**
 * Goes through the questions and not through the answers, so a question left open simply adds
 * nothing. The questions must be ones that askAbout() made for the same language, because rules
 * and labels are looked up in those words again.
 */
export function readAnswers(idea: Idea, questions: Question[], given: GivenAnswer[]): Answers {
  const words = wordsOf(idea.language);
  const answers: Answers = { troubles: [], rules: [] };
  for (const question of questions) {
    const answer = given.find(({ questionId }) => questionId === question.question_id);
    if (!answer) continue;
    const labels = chosenLabels(question, answer);
    if (question.question_id === TROUBLE) {
      // A text of one's own takes the place of all chosen options and counts as a single trouble,
      // brought to one line.
      answers.troubles = answer.text ? [oneLine(answer.text)] : labels;
      continue;
    }
    const rule = question.question_id;
    // With no option chosen there is no first label to find, and the text below is used.
    const chosen = words.choices[rule]!.points.find((point) => boldIn(point) === labels[0]);
    // The label of the option gives way to the name of the rule: where "Time" was chosen under
    // "Failure", what reads "costs the way back" after "Time" now reads the same after "Failure".
    // Without a chosen point, the person's own text is put behind the name of the rule.
    answers.rules.push(chosen?.replace(boldIn(chosen), rule) ?? words.labelled(rule, oneLine(answer.text ?? '')));
  }
  return answers;
}
