import { useState } from 'react';
import { BaseButton, Button, Spinner } from '../../ui';
import { type ChoiceAnswer, ChoiceQuestion } from '../../ui/ChoiceQuestion';
import { QuestionPanel } from './QuestionPanel';
import { useOpenAnswers } from './useOpenAnswers';

export interface QuestionnaireQuestion {
  /** The question "intent" decides which of the others are asked. */
  id: string;
  label: string;
  options: readonly string[];
  optionLabel?(option: string): string;
  allowCustom?: boolean;
  /** Also without options. */
  showAlways?: boolean;
  /** Also without options, as soon as the reference only lends its style. */
  styleTarget?: boolean;
  isMissing?: boolean;
}

interface Answer {
  text: string;
  /** It was typed, also where it is one of the options on its way to a longer text. */
  isOwn: boolean;
}

type Answers = Readonly<Record<string, Answer>>;

interface IntentQuestionnaireProps {
  questions: readonly QuestionnaireQuestion[];
  initial?: Readonly<Record<string, string>>;
  /** Stands for what is asked: its answers are kept while it exists. */
  asked?: object;
  busy?: boolean;
  loading?: boolean;
  /** Every question that shows must be answered. */
  requireAll?: boolean;
  /** Without any question it can be confirmed too. */
  allowEmpty?: boolean;
  detectedIntent?: string | null;
  title: string;
  labels: Record<'analyzing' | 'custom' | 'missing' | 'cancel' | 'generate', string>;
  onCancel(): void;
  onConfirm(answers: Record<string, string>): void;
}

const isAnswered = (answer: Answer | undefined) => Boolean(answer?.text.trim());

function choiceAnswer({ options }: QuestionnaireQuestion, answer: Answer | undefined): ChoiceAnswer {
  const { text = '', isOwn = false } = answer ?? {};
  return !isOwn && options.includes(text) ? { selectedIds: [text], freeText: '' } : { selectedIds: [], freeText: text };
}

/** Asks what the prompt leaves open. */
export function IntentQuestionnaire({
  questions,
  initial = {},
  asked: given,
  busy = false,
  loading = false,
  requireAll = true,
  allowEmpty = true,
  detectedIntent,
  title,
  labels,
  onCancel,
  onConfirm,
}: IntentQuestionnaireProps) {
  const [unnamed] = useState({});
  const [answers, setAnswers] = useOpenAnswers<Answers>(given ?? unnamed, () =>
    Object.fromEntries(Object.entries(initial).map(([id, text]) => [id, { text, isOwn: false }])),
  );

  const intentQuestion = questions.find(({ id, options }) => id === 'intent' && options.length > 0);
  const intent = answers.intent?.text;
  const isStyle = detectedIntent === 'style_ref' || intent === 'style_ref';
  const isReproduction = intentQuestion !== undefined && intent === 'reproduce';
  const visible = questions.filter((question) => {
    if (question === intentQuestion) return true;
    if (intentQuestion && intent !== 'style_ref') return false;
    return question.options.length > 0 || question.showAlways || (question.styleTarget && isStyle);
  });

  const isComplete = isReproduction || !requireAll || visible.every(({ id }) => isAnswered(answers[id]));
  const isOpen = !busy && !loading;
  const canConfirm =
    (!intentQuestion || isAnswered(answers.intent)) && isComplete && (allowEmpty || visible.length > 0) && isOpen;
  const hint = isComplete ? undefined : labels.missing;

  const confirm = () => {
    if (isReproduction) return onConfirm({ intent: 'reproduce' });
    const given = Object.entries(answers).filter(([, answer]) => isAnswered(answer));
    onConfirm(Object.fromEntries(given.map(([id, { text }]) => [id, text.trim()])));
  };

  return (
    <QuestionPanel
      title={title}
      onCancel={busy ? undefined : onCancel}
      footer={
        <>
          {!loading && hint && <span className="flex-1 basis-24 text-caption text-muted">{hint}</span>}
          <BaseButton disabled={busy} onClick={onCancel}>
            {labels.cancel}
          </BaseButton>
          <Button disabled={!canConfirm} onClick={confirm}>
            {labels.generate}
          </Button>
        </>
      }
    >
      {loading ? (
        <p role="status" className="flex items-center gap-3 text-muted">
          <Spinner label="" />
          {labels.analyzing}
        </p>
      ) : (
        visible.map((question) => {
          const { id, label, options, optionLabel = String, allowCustom = true, isMissing } = question;
          return (
            <ChoiceQuestion
              key={id}
              question={label}
              choices={options.map((option) => ({ id: option, label: optionLabel(option) }))}
              answer={choiceAnswer(question, answers[id])}
              onChange={({ selectedIds: [chosen], freeText }) =>
                setAnswers({ ...answers, [id]: { text: chosen ?? freeText, isOwn: chosen === undefined } })
              }
              own={allowCustom ? { label: labels.custom } : undefined}
              error={isMissing && labels.missing}
              keepsChoice
              disabled={busy}
            />
          );
        })
      )}
    </QuestionPanel>
  );
}
