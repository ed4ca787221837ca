/*
 * Draws one question with buttons for its choices and, if allowed, a field for a text of one's
 * own. It keeps no answer itself: a click or a keystroke builds a whole new one for `onChange`,
 * and the caller has to pass that back as `answer` for it to show. Choosing empties the text, and
 * typing empties the selection.
 */
import { useId } from 'react';
import { TextArea } from '../../ui';
import type { ChatChoice } from '../sessions/chatMessage';

/** Either choices or a text of the user's own. */
export interface ChoiceAnswer {
  selectedIds: readonly string[];
  freeText: string;
}

interface ChoiceQuestionProps {
  question: string;
  choices: readonly ChatChoice[];
  answer: ChoiceAnswer;
  onChange: (answer: ChoiceAnswer) => void;
  allowMultiple?: boolean;
  /**
   * Adds a star to the question; whether it was answered is for the caller to check.
   */
  required?: boolean;
  customInputLabel?: string;
  placeholder?: string;
  allowFreeText?: boolean;
  /** Shows an answer that was given. */
  readOnly?: boolean;
  disabled?: boolean;
}

export function ChoiceQuestion({
  question,
  choices,
  answer: { selectedIds, freeText },
  onChange,
  allowMultiple = false,
  required = false,
  customInputLabel,
  placeholder,
  allowFreeText = true,
  readOnly = false,
  disabled = false,
}: ChoiceQuestionProps) {
  // Unique on the page, so several questions keep their labels apart.
  const id = useId();
  const choose = (choice: string) => {
    const others = selectedIds.filter((selected) => selected !== choice);
    // Equal lengths mean that the choice wasn't selected yet, so it is added; otherwise it goes.
    // From [a, b], a click on a gives [b], and one on c gives [a, b, c]. Where one choice is
    // allowed, [a] becomes [c], or [] when a is clicked again.
    const added = others.length === selectedIds.length ? [choice] : [];
    onChange({ selectedIds: allowMultiple ? [...others, ...added] : added, freeText: '' });
  };
  // A read-only question shows the text as a paragraph, and leaves that part out when there is no
  // text.
  return (
    <section className="quorvel-question" data-multiple={allowMultiple || undefined}>
      <h3 id={id}>
        {question}
        {required && ' *'}
      </h3>
      {choices.length > 0 && (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset would want its name inside.
        <div role="group" aria-labelledby={id}>
          {choices.map((choice) => (
            <button
              key={choice.id}
              type="button"
              aria-label={choice.description ? `${choice.label}: ${choice.description}` : choice.label}
              aria-pressed={selectedIds.includes(choice.id)}
              disabled={disabled || readOnly}
              onClick={() => choose(choice.id)}
              className="quorvel-choice"
            >
              <span>{choice.label}</span>
              {choice.description && <small>{choice.description}</small>}
            </button>
          ))}
        </div>
      )}
      {allowFreeText && (!readOnly || freeText) && (
        <div className="quorvel-own-answer" data-filled={freeText.trim() !== '' || undefined}>
          <label htmlFor={`${id}-text`}>{customInputLabel}</label>
          {readOnly ? (
            <p className="whitespace-pre-wrap">{freeText}</p>
          ) : (
            <TextArea
              id={`${id}-text`}
              rows={1}
              value={freeText}
              placeholder={placeholder}
              disabled={disabled}
              onChange={({ currentTarget }) => onChange({ selectedIds: [], freeText: currentTarget.value })}
            />
          )}
        </div>
      )}
    </section>
  );
}
