import type { CurationAnswer, SpriteCurationRequest } from '../generation/serviceReplies';
import { useOpenAnswers } from './useOpenAnswers';

export type CurationQuestion = SpriteCurationRequest['questions'][number];

/** An answer while it is given. */
type PendingCurationAnswer = { type: 'option'; optionId: string } | { type: 'custom'; text: string };

export type PendingCurationAnswers = Readonly<Record<string, PendingCurationAnswer>>;

export const MAX_ANSWER_LENGTH = 300;
/** This question takes a colour. */
export const COLOR_QUESTION = 'backgroundColor';

export function isCurationAnswerValid(
  { questionId, options }: CurationQuestion,
  answer: PendingCurationAnswer | undefined,
): answer is PendingCurationAnswer {
  if (!answer) return false;
  if (answer.type === 'option') return options.some(({ id }) => id === answer.optionId);
  const text = answer.text.trim();
  if (questionId === COLOR_QUESTION) return /^#[0-9a-f]{6}$/i.test(text);
  return text.length > 0 && text.length <= MAX_ANSWER_LENGTH;
}

/** Holds the answers to the questions of one request; other questions begin without any. */
export function useCurationAnswers(questions: readonly CurationQuestion[]) {
  const [answers, setAnswers] = useOpenAnswers<PendingCurationAnswers>(questions, () => ({}));

  return {
    answers,
    setAnswers,
    canSubmit:
      questions.length > 0 &&
      questions.every((question) => isCurationAnswerValid(question, answers[question.questionId])),
    /** As the service takes them, in the order of the questions. */
    items: (): CurationAnswer[] =>
      questions.map((question) => {
        const { questionId, customInput } = question;
        const answer = answers[questionId];
        if (!isCurationAnswerValid(question, answer)) throw new Error('Incomplete curation answers.');
        return answer.type === 'option'
          ? { questionId, selectedOptionId: answer.optionId }
          : { questionId, customInputId: customInput.id, text: answer.text.trim() };
      }),
  };
}
