import './choiceQuestion.css';
import { type ReactNode, useId } from 'react';
import { FIELD_ERROR, FIELD_HINT } from './looks';
import { TextArea } from './TextArea';

interface Choice {
  id: string;
  label: string;
  description?: string;
}

/** Either choices or a text of one's own. */
export interface ChoiceAnswer {
  selectedIds: readonly string[];
  freeText: string;
}

interface OwnAnswerField {
  label: string;
  placeholder?: string;
  maxLength?: number;
  hint?: string;
  isInvalid?: boolean;
}

interface ChoiceQuestionProps {
  question: ReactNode;
  choices: readonly Choice[];
  answer: ChoiceAnswer;
  onChange: (answer: ChoiceAnswer) => void;
  allowMultiple?: boolean;
  required?: boolean;
  /** Pressed once more, a choice stays. */
  keepsChoice?: boolean;
  /** Absent where only the choices count. */
  own?: OwnAnswerField;
  error?: ReactNode;
  /** Shows an answer that was given. */
  readOnly?: boolean;
  disabled?: boolean;
}

/** A question, whoever asks it: an agent, or the service before it makes something. */
export function ChoiceQuestion({
  question,
  choices,
  answer: { selectedIds, freeText },
  onChange,
  allowMultiple = false,
  required = false,
  keepsChoice = false,
  own,
  error,
  readOnly = false,
  disabled = false,
}: ChoiceQuestionProps) {
  const id = useId();
  const choose = (choice: string) => {
    if (keepsChoice && selectedIds.includes(choice)) return;
    const others = selectedIds.filter((selected) => selected !== choice);
    const added = others.length === selectedIds.length ? [choice] : [];
    onChange({ selectedIds: allowMultiple ? [...others, ...added] : added, freeText: '' });
  };
  return (
    <fieldset className="quorvel-question" data-multiple={allowMultiple || undefined} disabled={disabled}>
      <legend>
        {question}
        {required && ' *'}
      </legend>
      {choices.length > 0 && (
        <div className="quorvel-choices">
          {choices.map(({ id, label, description }) => (
            <button
              key={id}
              type="button"
              aria-label={description ? `${label}: ${description}` : label}
              aria-pressed={selectedIds.includes(id)}
              disabled={readOnly}
              onClick={() => choose(id)}
            >
              <span>{label}</span>
              {description && <small>{description}</small>}
            </button>
          ))}
        </div>
      )}
      {own && (!readOnly || freeText) && (
        <div className="quorvel-own-answer" data-filled={freeText.trim() !== '' || undefined}>
          <label htmlFor={`${id}-text`}>{own.label}</label>
          {readOnly ? (
            <p className="whitespace-pre-wrap">{freeText}</p>
          ) : (
            <TextArea
              id={`${id}-text`}
              rows={1}
              value={freeText}
              placeholder={own.placeholder}
              maxLength={own.maxLength}
              aria-invalid={own.isInvalid}
              aria-describedby={own.hint && `${id}-hint`}
              onChange={({ currentTarget }) => onChange({ selectedIds: [], freeText: currentTarget.value })}
            />
          )}
        </div>
      )}
      {own?.hint && (
        <p id={`${id}-hint`} className={FIELD_HINT}>
          {own.hint}
        </p>
      )}
      {error && (
        <p role="alert" className={FIELD_ERROR}>
          {error}
        </p>
      )}
    </fieldset>
  );
}
