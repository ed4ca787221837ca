import '../../workspace-kit/workspaceKit.css';
import { type DragEvent, type ReactNode, useRef, useState } from 'react';
import { formatLocaleNumber, useTranslation, useUiLanguage } from '../../../text';
import { ImageSlot, PromptTextarea } from '../../../ui';
import { charsToNextCreditTier } from '../../inputs/creditEstimate';
import { dropdownOptionLabel, translateMediaLabel } from '../../inputs/inputValues';
import { MAX_VOICE_SCRIPT_LENGTH } from '../../inputs/voiceScript';
import { GenerateButton } from '../../workspace-kit/GenerateButton';
import { LabeledSelect } from '../../workspace-kit/LabeledSelect';
import { SlotGrid } from '../../workspace-kit/SlotGrid';
import type { MediaWorkspaceState } from '../state/useMediaWorkspace';
import { VoiceScriptEditor } from './VoiceScriptEditor';

/** What a result carries that is dragged here: the key of its item in the history. */
const HISTORY_OUTPUT_TYPE = 'application/x-quorvel-history-output';

/** Without the picture's address, which text fields would take. */
export function carryHistoryItem({ dataTransfer }: DragEvent, key: string): void {
  dataTransfer.clearData();
  dataTransfer.effectAllowed = 'copy';
  dataTransfer.setData(HISTORY_OUTPUT_TYPE, key);
}

interface MediaInputPanelProps {
  media: MediaWorkspaceState;
  /** Why nothing can be generated here at all. */
  blockedNotice?: string;
  onHistoryOutputDrop?(itemKey: string, slot: number): void;
}

/** Reference images, options, the prompt, and what it all costs. */
export function MediaInputPanel({ media, blockedNotice, onHistoryOutputDrop }: MediaInputPanelProps) {
  const { t } = useTranslation();
  const language = useUiLanguage();
  const { config, prompt, setPrompt, references, dropdownValues, restoreFailureCount, busy } = media;
  const {
    referenceSlots,
    referenceRequired = false,
    dropdowns,
    maxPromptLength,
    supportsTransparentBackground,
  } = config;
  const isSprite = media.context.pluginType === 'sprite.sprite';

  const picker = useRef<HTMLInputElement>(null);
  const pickedSlot = useRef(0);
  const [isDropTarget, setIsDropTarget] = useState(false);

  const hasReferences = !referenceRequired || media.referenceCount > 0;
  const isTooLong = maxPromptLength !== undefined && prompt.length > maxPromptLength;
  const isReady = hasReferences && !media.isReadingReferences && prompt.trim() !== '' && !isTooLong;
  const canGenerate = !busy && !media.isAsking && !blockedNotice && isReady;
  const generate = () => {
    if (canGenerate) media.startGenerate();
  };

  const showHint = (): ReactNode => {
    if (blockedNotice) return blockedNotice;
    if (!hasReferences) return t('media.needReference');
    if (!prompt.trim()) return t('media.needPrompt');
    if (media.isAsking) return t('media.chooseOptions');
    if (isTooLong) {
      const max = formatLocaleNumber(maxPromptLength);
      return <span className="text-danger">{t('media.overCharLimit', { max })}</span>;
    }
    if (config.promptCreditTiers) {
      const count = charsToNextCreditTier(prompt.length, config.promptCreditTiers);
      return count === null ? t('media.creditByChars') : t('media.charsToNextTier', { count });
    }
    return maxPromptLength && `${formatLocaleNumber(prompt.length)} / ${formatLocaleNumber(maxPromptLength)}`;
  };

  const carries = ({ dataTransfer: { types } }: DragEvent) =>
    types.includes('Files') || (types.includes(HISTORY_OUTPUT_TYPE) && onHistoryOutputDrop !== undefined);
  const firstEmpty = Array.from({ length: referenceSlots }, (_, index) => index).find((index) => !references[index]);
  const drop = (event: DragEvent) => {
    setIsDropTarget(false);
    if (!carries(event)) return;
    event.preventDefault();
    const hit = (event.target as Element).closest<HTMLElement>('[data-slot]')?.dataset.slot;
    const slot = Number(hit ?? firstEmpty ?? 0);
    const key = event.dataTransfer.getData(HISTORY_OUTPUT_TYPE);
    if (key) onHistoryOutputDrop?.(key, slot);
    else void media.addReferencesAt(slot, [...event.dataTransfer.files]);
  };

  const uploadLabel = (index: number) => {
    if (!isSprite) return t('media.uploadImage');
    return t(index === 0 ? 'media.spriteStartImage' : 'media.spriteEndImage');
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: what is dropped can be picked as well.
    <section
      className="quorvel-form-controls"
      data-drop-target={isDropTarget || undefined}
      onDragOver={(event) => {
        if (!carries(event)) return;
        event.preventDefault();
        event.dataTransfer.dropEffect = 'copy';
        setIsDropTarget(true);
      }}
      onDragLeave={(event) => {
        if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setIsDropTarget(false);
      }}
      onDrop={drop}
    >
      <div className="quorvel-form-controls__options">
        {restoreFailureCount > 0 && (
          <p role="alert" className="text-caption text-warning">
            {t('media.referenceRestoreFailed', { count: restoreFailureCount })}
          </p>
        )}
        <div className="quorvel-reference-field">
          <header>
            <h2 className="text-label font-semibold">
              {translateMediaLabel(config.referenceLabel, language)}
              {referenceRequired && (
                <span title={t('media.requiredTitle')} className="ml-1 text-danger">
                  *
                </span>
              )}
            </h2>
            {media.isReadingReferences && (
              <span role="status" className="quorvel-reading">
                {t('media.readingReferences')}
              </span>
            )}
          </header>
          <SlotGrid
            count={referenceSlots}
            renderSlot={(index, primary) => (
              <div data-slot={index}>
                <ImageSlot
                  src={references[index]?.previewUrl}
                  name={references[index]?.fileName}
                  uploadLabel={uploadLabel(index)}
                  pickerLabel={referenceSlots > 1 && !isSprite ? `${uploadLabel(index)} ${index + 1}` : undefined}
                  removeLabel={`${t('media.removeReference')}: ${references[index]?.fileName}`}
                  primary={primary}
                  className={primary ? 'aspect-auto h-full' : undefined}
                  onPick={() => {
                    pickedSlot.current = index;
                    picker.current?.click();
                  }}
                  onRemove={() => media.removeReference(index)}
                />
              </div>
            )}
          />
          <input
            ref={picker}
            type="file"
            hidden
            accept="image/*"
            multiple={referenceSlots > 1}
            onChange={({ currentTarget }) => {
              void media.addReferencesAt(pickedSlot.current, [...(currentTarget.files ?? [])]);
              currentTarget.value = '';
            }}
          />
        </div>
        {dropdowns.length > 0 && (
          <div className="quorvel-fields">
            {dropdowns.map(({ id, label, options, optionLabels, display }) => (
              <LabeledSelect
                key={id}
                label={translateMediaLabel(label, language)}
                options={options.map((value) => ({
                  value,
                  label: dropdownOptionLabel({ optionLabels, display }, value, language),
                }))}
                value={dropdownValues[id] ?? ''}
                onChange={(value) => media.setDropdown(id, value)}
              />
            ))}
          </div>
        )}
        {supportsTransparentBackground && (
          <label className="flex w-fit items-center gap-2">
            <input
              type="checkbox"
              checked={media.transparentBackground}
              onChange={({ currentTarget }) => media.setTransparentBackground(currentTarget.checked)}
            />
            {t('media.transparentBackground')}
          </label>
        )}
      </div>
      <div className="quorvel-form-controls__action">
        {config.promptEditor === 'voiceScript' ? (
          <VoiceScriptEditor
            prompt={prompt}
            onPromptChange={setPrompt}
            maxLength={maxPromptLength ?? MAX_VOICE_SCRIPT_LENGTH}
            onSubmit={generate}
          />
        ) : (
          <PromptTextarea
            className="quorvel-form-controls__prompt"
            aria-label={t('media.prompt')}
            placeholder={translateMediaLabel(config.promptPlaceholder, language)}
            value={prompt}
            onChange={({ target }) => setPrompt(target.value)}
            onSubmit={generate}
          />
        )}
        <div className="quorvel-form-controls__generate">
          <GenerateButton
            language={language}
            creditCost={media.creditCost}
            busy={busy}
            disabled={!canGenerate}
            hint={showHint()}
            onClick={generate}
          />
        </div>
      </div>
    </section>
  );
}
