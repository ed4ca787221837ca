import { ChoiceQuestion } from '../../ui/ChoiceQuestion';
import {
  COLOR_QUESTION,
  type CurationQuestion,
  isCurationAnswerValid,
  MAX_ANSWER_LENGTH,
  type PendingCurationAnswers,
} from './curationAnswers';

interface CurationQuestionsProps {
  questions: readonly CurationQuestion[];
  answers: PendingCurationAnswers;
  setAnswers(answers: PendingCurationAnswers): void;
  disabled?: boolean;
  labels: Record<'custom' | 'colorHint' | 'colorError', string>;
}

/** The questions that the service asks while it works: options with descriptions, or an own answer. */
export function CurationQuestions({ questions, answers, setAnswers, disabled, labels }: CurationQuestionsProps) {
  return questions.map((question) => {
    const { questionId, options, customInput } = question;
    const answer = answers[questionId];
    const freeText = answer?.type === 'custom' ? answer.text : '';
    const isColor = questionId === COLOR_QUESTION;
    const isWrongColor = isColor && freeText !== '' && !isCurationAnswerValid(question, answer);
    return (
      <ChoiceQuestion
        key={questionId}
        question={question.question}
        choices={options}
        answer={{ selectedIds: answer?.type === 'option' ? [answer.optionId] : [], freeText }}
        onChange={({ selectedIds: [optionId], freeText: text }) =>
          setAnswers({
            ...answers,
            [questionId]: optionId === undefined ? { type: 'custom', text } : { type: 'option', optionId },
          })
        }
        own={{
          label: customInput.label ?? labels.custom,
          maxLength: MAX_ANSWER_LENGTH,
          hint: isColor ? labels.colorHint : undefined,
          isInvalid: isWrongColor,
        }}
        error={isWrongColor && labels.colorError}
        keepsChoice
        disabled={disabled}
      />
    );
  });
}
