import { formatValue, useTranslation, useUiLanguage } from '../../../text';
import { translateMediaLabel } from '../../inputs/inputValues';
import type { CurationGroup } from '../../inputs/mediaInputConfig';
import { IntentQuestionnaire } from '../../workspace-kit/IntentQuestionnaire';

interface CurationQuestionsDialogProps {
  groups: readonly CurationGroup[];
  loading: boolean;
  /** The answers that are known already. */
  initial: Readonly<Record<string, readonly string[]>>;
  requireAll?: boolean;
  allowEmpty?: boolean;
  onCancel(): void;
  onConfirm(answers: Record<string, string[]>): void;
}

/** Asks what a prompt leaves open, before anything is paid for. */
export function CurationQuestionsDialog({
  groups,
  loading,
  initial,
  requireAll = true,
  allowEmpty = true,
  onCancel,
  onConfirm,
}: CurationQuestionsDialogProps) {
  const { t } = useTranslation();
  const language = useUiLanguage();
  const known = Object.entries(initial).flatMap(([id, [answer]]) => (answer === undefined ? [] : [[id, answer]]));
  return (
    <IntentQuestionnaire
      title={t('media.chooseOptions')}
      questions={groups.map((group) => ({
        id: group.id,
        label: translateMediaLabel(group.label, language),
        options: group.options,
        optionLabel: (option) => formatValue(option, language, group.display),
        allowCustom: group.allowCustom,
        showAlways: true,
      }))}
      initial={Object.fromEntries(known)}
      asked={initial}
      labels={{
        analyzing: t('media.analyzing'),
        custom: t('media.custom'),
        missing: t('media.answerAll'),
        cancel: t('common.cancel'),
        generate: t('media.generate'),
      }}
      {...{ loading, requireAll, allowEmpty, onCancel }}
      onConfirm={(answers) =>
        onConfirm(Object.fromEntries(Object.entries(answers).map(([id, answer]) => [id, [answer]])))
      }
    />
  );
}
