import { useTranslation } from '../../../text';
import { BaseButton, Button } from '../../../ui';
import type { CurationAnswer, SpriteCurationRequest } from '../../generation/serviceReplies';
import { CurationQuestions } from '../../workspace-kit/CurationQuestions';
import { useCurationAnswers } from '../../workspace-kit/curationAnswers';
import { QuestionPanel } from '../../workspace-kit/QuestionPanel';

interface SpriteCurationPanelProps {
  request: SpriteCurationRequest;
  onConfirm(answers: CurationAnswer[]): void;
  onCancel(): void;
}

/** What the service wants to know while it makes a sprite sheet. */
export function SpriteCurationPanel({ request, onConfirm, onCancel }: SpriteCurationPanelProps) {
  const { t } = useTranslation();
  const { answers, setAnswers, canSubmit, items } = useCurationAnswers(request.questions);
  return (
    <QuestionPanel
      title={t('media.chooseOptions')}
      comesLate
      onCancel={onCancel}
      footer={
        <>
          <BaseButton onClick={onCancel}>{t('common.cancel')}</BaseButton>
          <Button disabled={!canSubmit} onClick={() => onConfirm(items())}>
            {t('common.confirm')}
          </Button>
        </>
      }
    >
      <CurationQuestions
        questions={request.questions}
        answers={answers}
        setAnswers={setAnswers}
        labels={{
          custom: t('media.custom'),
          colorHint: t('media.spriteColorHint'),
          colorError: t('media.spriteColorError'),
        }}
      />
    </QuestionPanel>
  );
}
