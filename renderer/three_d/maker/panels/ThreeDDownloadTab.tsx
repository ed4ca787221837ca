import { Bone, Coins, Download, PersonStanding, Replace } from 'lucide-react';
import { useState } from 'react';
import { flushSync } from 'react-dom';
import { useUiText } from '../../../text';
import { BaseButton, Spinner } from '../../../ui';
import { Field } from '../../kit/Field';
import { isRiggedContent, sortedAnimations, THREE_D_EXPORT_FORMATS } from '../model/modelRules';
import { disabledReason, isBeingConverted, isFileAllowed, type WantedFile } from '../model/threeDModel';
import type { ThreeDOps } from '../state/useThreeDOps';
import { Fold, useAnimationPresets } from './ThreeDAnimationTab';
import { ThreeDOperationPanel } from './ThreeDOperationPanel';

interface ThreeDDownloadTabProps {
  ops: ThreeDOps;
  /** Of one conversion. */
  creditCost?: number;
  /** Called once the file exists: people are asked where to save it. */
  onDownload(file: WantedFile): void;
}

export function ThreeDDownloadTab({ ops, creditCost, onDownload }: ThreeDDownloadTabProps) {
  const text = useUiText();
  const { work, model, selectedAnimationId } = ops;
  const isRigged = isRiggedContent(model?.content);
  const { nameOf } = useAnimationPresets(model, isRigged);
  const [converting, setConverting] = useState<string | null>(null);
  const completed = sortedAnimations(model?.content).filter(({ animation }) => animation.status === 'completed');
  const targets = [
    { id: null, name: text('리깅 원본'), Icon: Bone },
    ...completed.map(({ identifier }) => ({ id: identifier, name: nameOf(identifier), Icon: PersonStanding })),
  ];
  const isBusy = ops.busy || converting !== null;

  const press = async (file: WantedFile, button: HTMLButtonElement) => {
    if (work.knownFile(file) !== null) {
      onDownload(file);
      return;
    }
    setConverting(file.format);
    try {
      const url = await ops.resolveDownloadUrl(file);
      if (!url) return;
      // The dialog gives the focus back to whoever has it now. The button lost it while it converted.
      flushSync(() => setConverting(null));
      if (document.activeElement === document.body) button.focus();
      onDownload(file);
    } finally {
      setConverting(null);
    }
  };

  return (
    <ThreeDOperationPanel Icon={Download} title="다운로드" reason={disabledReason('download', model)} ops={ops}>
      {isRigged ? (
        <Fold
          caption={text('다운로드 대상')}
          title={targets.find(({ id }) => id === selectedAnimationId)?.name ?? text('리깅 원본')}
          count={completed.length}
        >
          <ul>
            {targets.map(({ id, name, Icon }) => (
              <li key={id ?? ''}>
                <button
                  type="button"
                  className="maker-row"
                  aria-pressed={id === selectedAnimationId}
                  disabled={isBusy}
                  onClick={() => ops.selectAnimation(id)}
                >
                  <Icon aria-hidden />
                  <span className="truncate">{name}</span>
                </button>
              </li>
            ))}
          </ul>
          {completed.length === 0 && (
            <p className="production-hint px-2 pb-2">
              {text('완료된 애니메이션이 없어요. 리깅 원본만 받을 수 있어요.')}
            </p>
          )}
        </Fold>
      ) : (
        <p className="production-hint">{text('선택한 3D 결과물을 내려받습니다.')}</p>
      )}
      <Field label={text('포맷')}>
        {creditCost !== undefined && (
          <p className="production-hint flex items-center gap-1">
            {text('변환 1회당 -')} {creditCost} <Coins aria-hidden className="size-3.5" />
          </p>
        )}
        {THREE_D_EXPORT_FORMATS.map((format) => {
          const file = model && { model, animationId: selectedAnimationId, format };
          const isReady = file !== null && work.knownFile(file) !== null;
          const isAllowed = file !== null && isFileAllowed(file);
          const isConverting =
            converting === format || (file !== null && !isReady && (isBeingConverted(file) || work.isAwaited(file)));
          const Icon = isReady ? Download : Replace;
          return (
            <BaseButton
              key={format}
              size="sm"
              variant="subtle"
              className="w-full"
              disabled={!isAllowed || isBusy || isConverting}
              title={file && !isAllowed ? text('리깅·애니메이션은 이 포맷으로 변환할 수 없어요.') : undefined}
              onClick={({ currentTarget }) => file && void press(file, currentTarget)}
            >
              {isConverting ? <Spinner label="" /> : <Icon aria-hidden />}
              {isConverting
                ? text(`${format.toUpperCase()} 변환 중…`)
                : `${text(isReady ? '다운로드' : '변환')} .${format}`}
            </BaseButton>
          );
        })}
      </Field>
    </ThreeDOperationPanel>
  );
}
