import { useId } from 'react';
import { CONTROL_SURFACE, classNames } from '../../ui';

interface ChatChoice {
  id: string;
  label: string;
  description?: string;
}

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
  required?: boolean;
  customInputLabel?: string;
  placeholder?: string;
  allowFreeText?: boolean;
  /** Shows an answer that was given. */
  readOnly?: boolean;
  disabled?: boolean;
}

const OPTION =
  'flex w-full flex-col rounded-xl border border-line bg-surface px-3 py-2 text-left transition-colors duration-150 ' +
  'enabled:hover:border-line-strong enabled:hover:bg-surface-hover';
const CHOSEN = 'border-accent bg-accent-soft';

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
  const id = useId();
  const choose = (choice: string) => {
    const others = selectedIds.filter((selected) => selected !== choice);
    const added = others.length === selectedIds.length ? [choice] : [];
    onChange({ selectedIds: allowMultiple ? [...others, ...added] : added, freeText: '' });
  };
  return (
    <section className="flex w-full flex-col gap-2">
      <h3 id={id} className="text-body">
        {question}
        {required && ' *'}
      </h3>
      {choices.length > 0 && (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset would want its name inside.
        <div role="group" aria-labelledby={id} className="flex flex-col gap-2">
          {choices.map((choice) => (
            <button
              key={choice.id}
              type="button"
              aria-label={choice.description ? `${choice.label}: ${choice.description}` : choice.label}
              aria-pressed={selectedIds.includes(choice.id)}
              disabled={disabled || readOnly}
              onClick={() => choose(choice.id)}
              className={classNames(OPTION, selectedIds.includes(choice.id) && CHOSEN)}
            >
              <span className="font-semibold">{choice.label}</span>
              {choice.description && <span className="text-label text-muted">{choice.description}</span>}
            </button>
          ))}
        </div>
      )}
      {allowFreeText && (!readOnly || freeText) && (
        <div className={classNames('rounded-xl border border-line p-3', freeText.trim() && CHOSEN)}>
          <label htmlFor={`${id}-text`} className="text-caption text-muted">
            {customInputLabel}
          </label>
          {readOnly ? (
            <p className="whitespace-pre-wrap">{freeText}</p>
          ) : (
            <textarea
              id={`${id}-text`}
              rows={2}
              value={freeText}
              placeholder={placeholder}
              disabled={disabled}
              onChange={({ currentTarget }) => onChange({ selectedIds: [], freeText: currentTarget.value })}
              className={classNames(CONTROL_SURFACE, 'mt-1 block resize-y px-3 py-2')}
            />
          )}
        </div>
      )}
    </section>
  );
}
