import './workspaceKit.css';
import { useId } from 'react';
import { CONTROL_SURFACE, classNames, TextArea } from '../../ui';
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
  const hintId = useId();
  return questions.map((question) => {
    const { questionId, options, customInput } = question;
    const answer = answers[questionId];
    const customText = answer?.type === 'custom' ? answer.text : '';
    const isColor = questionId === COLOR_QUESTION;
    const isWrongColor = isColor && customText !== '' && !isCurationAnswerValid(question, answer);
    const label = customInput.label ?? labels.custom;
    return (
      <fieldset key={questionId} disabled={disabled} className="flex flex-col gap-2">
        <legend className="mb-2 font-semibold">{question.question}</legend>
        <div className="quorvel-choices">
          {options.map(({ id, label, description }) => (
            <button
              key={id}
              type="button"
              aria-pressed={answer?.type === 'option' && answer.optionId === id}
              onClick={() => setAnswers({ ...answers, [questionId]: { type: 'option', optionId: id } })}
            >
              {label}
              {description && <small>{description}</small>}
            </button>
          ))}
        </div>
        <TextArea
          rows={2}
          maxLength={MAX_ANSWER_LENGTH}
          aria-label={label}
          aria-describedby={isColor ? hintId : undefined}
          aria-invalid={isWrongColor || undefined}
          placeholder={label}
          className={classNames(CONTROL_SURFACE, 'resize-none px-3 py-2 text-label')}
          value={customText}
          onChange={({ target: { value } }) =>
            setAnswers({ ...answers, [questionId]: { type: 'custom', text: value } })
          }
        />
        {isColor && (
          <p id={hintId} className="text-caption text-muted">
            {labels.colorHint}
          </p>
        )}
        {isWrongColor && (
          <p role="alert" className="text-caption text-danger">
            {labels.colorError}
          </p>
        )}
      </fieldset>
    );
  });
}
