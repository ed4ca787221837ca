import { Target } from 'lucide-react';
import { createAccountStore } from '../../core/createAccountStore';
import { UiText, useUiText } from '../../text';
import { Button } from '../../ui';
import { type ChoiceAnswer, ChoiceQuestion } from '../../ui/ChoiceQuestion';
import type { CurationMessage, CurationPrompt } from '../sessions/chatMessage';

/** What was answered to one question. */
export interface CurationFormAnswer {
  prompt_id: string;
  selected_ids: string[];
  selected_labels: string[];
  free_text: string;
  custom_input_id?: string;
}

type WrittenAnswers = Readonly<Record<string, ChoiceAnswer>>;

/** Answers that weren't sent yet, by their questions: people may look something up elsewhere first. */
const WrittenAnswersStore = createAccountStore<Record<string, WrittenAnswers>>(() => ({}));
const NONE: WrittenAnswers = {};

interface CurationPromptFormProps extends Pick<CurationMessage, 'park' | 'answers'> {
  /** Nobody waits for answers now. */
  disabled?: boolean;
  /** Without it the answers can't be sent yet. */
  onSubmit?: (answers: CurationFormAnswer[]) => void;
}

const isAnswered = ({ selectedIds, freeText }: ChoiceAnswer) => selectedIds.length > 0 || freeText.trim() !== '';

function toFormAnswer(
  { promptId, choices, customInputId }: CurationPrompt,
  { selectedIds, freeText }: ChoiceAnswer,
): CurationFormAnswer {
  const text = freeText.trim();
  return {
    prompt_id: promptId,
    selected_ids: [...selectedIds],
    selected_labels: selectedIds.map((chosen) => choices.find(({ id }) => id === chosen)?.label ?? chosen),
    free_text: text,
    ...(text && customInputId && { custom_input_id: customInputId }),
  };
}

/** Questions that an agent can't go on without. Once they are answered, the form shows the answers. */
export function CurationPromptForm({ park, answers, disabled = false, onSubmit }: CurationPromptFormProps) {
  const text = useUiText();
  const written = WrittenAnswersStore((state) => state[park.parkId]) ?? NONE;
  const readOnly = answers !== undefined;
  const answerOf = ({ promptId }: CurationPrompt): ChoiceAnswer => {
    const { selectedIds = [], freeText = '' } = (readOnly ? answers : written)[promptId] ?? {};
    return { selectedIds, freeText };
  };
  const isComplete = park.prompts.every((prompt) => !prompt.required || isAnswered(answerOf(prompt)));

  return (
    <div className="flex w-full flex-col items-start gap-4 rounded-2xl border border-line-soft bg-surface p-4">
      {park.planObjective && (
        <p role="note" className="flex items-center gap-2 text-label text-muted">
          <Target aria-hidden className="size-4 flex-none" />
          {park.planObjective}
        </p>
      )}
      {park.prompts.map((prompt) => (
        <ChoiceQuestion
          key={prompt.promptId}
          question={prompt.question}
          choices={prompt.choices}
          required={prompt.required}
          allowMultiple={prompt.allowMultiple}
          own={
            prompt.allowFreeText || prompt.choices.length === 0
              ? {
                  label: prompt.customInputLabel ?? text('Other'),
                  placeholder: text('Add details (optional unless no options fit)'),
                }
              : undefined
          }
          readOnly={readOnly}
          disabled={disabled}
          answer={answerOf(prompt)}
          onChange={(answer) =>
            WrittenAnswersStore.setState({ [park.parkId]: { ...written, [prompt.promptId]: answer } })
          }
        />
      ))}
      {!readOnly && (
        <Button
          disabled={disabled || !isComplete || !onSubmit}
          onClick={() => onSubmit?.(park.prompts.map((prompt) => toFormAnswer(prompt, answerOf(prompt))))}
        >
          <UiText source="Continue" />
        </Button>
      )}
    </div>
  );
}
