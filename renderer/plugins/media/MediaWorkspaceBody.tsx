import type { ReactNode } from 'react';
import { NavigationStore } from '../../core/routes/navigationStore';
import type { MediaHistoryOutput } from '../../projects/model/mediaHistory';
import { useTranslation } from '../../text';
import { type CategoryHistoryItem, entryGenerationContext } from '../history/historyEntries';
import { useReferenceImageSources } from '../history/outputSources';
import { useSaveOutput } from '../history/useSaveOutput';
import { AUDIO_CURATION_RULES } from '../inputs/audioCurationRules';
import { getMediaInputConfig } from '../inputs/mediaInputConfig';
import { GenerationWorkspaceLayout } from '../workspace-kit/GenerationWorkspaceLayout';
import { useIsPresentation, usePluginSelector } from '../workspaces/presentation';
import { MediaInputPanel } from './input/MediaInputPanel';
import { CurationQuestionsDialog } from './output/CurationQuestionsDialog';
import { MediaOutputArea } from './output/MediaOutputArea';
import { SpriteCurationPanel } from './output/SpriteCurationPanel';
import type { MediaWorkspaceState } from './state/useMediaWorkspace';
import { useToast } from './useToast';

interface MediaWorkspaceBodyProps {
  hidden: boolean;
  media: MediaWorkspaceState;
  /** The newest entry of this plugin or finished one of another. */
  previewSource?: CategoryHistoryItem;
  /** It isn't known yet whether there is one. */
  loading: boolean;
  blockedNotice?: string;
  historyRail: ReactNode;
  onHistoryOutputDrop(itemKey: string, slot: number): void;
  onUseIn(pluginType: string, output: MediaHistoryOutput): void;
  /** Shows what the service knows by now. */
  onCheckHistory(): void;
}

/** What goes in, what came out, what was made before. */
export function MediaWorkspaceBody({
  hidden,
  media,
  previewSource,
  loading,
  blockedNotice,
  historyRail,
  onHistoryOutputDrop,
  onUseIn,
  onCheckHistory,
}: MediaWorkspaceBodyProps) {
  const { t } = useTranslation();
  const save = useSaveOutput(media.context);
  const { toast, showToast } = useToast();
  const { config, busy, error, activeJob, curationDefaults, curationOpen, spriteCuration, cancelCuration } = media;

  const entry = previewSource?.entry;
  const [reference] = entry?.inputs.references ?? [];
  const covers = useReferenceImageSources(reference ? [reference.localPath] : []);

  const download = async (output: MediaHistoryOutput) => {
    try {
      const context = previewSource && entryGenerationContext(previewSource);
      showToast((await save(output, { entry, ...(context && { context }) })).message);
    } catch (failure) {
      console.warn('Could not save a result.', failure);
      showToast(t('media.downloadFailed'));
    }
  };

  const showPreview = () => {
    if (spriteCuration) {
      return (
        <SpriteCurationPanel
          key={spriteCuration.interactionId}
          request={spriteCuration}
          onConfirm={media.submitSpriteCuration}
          onCancel={cancelCuration}
        />
      );
    }
    if (curationOpen) {
      const isAudio = config.outputKind === 'audio';
      return (
        <CurationQuestionsDialog
          groups={media.curationGroups}
          initial={curationDefaults}
          busy={busy}
          loading={media.curationLoading}
          requireAll={isAudio ? AUDIO_CURATION_RULES.requireAll : true}
          allowEmpty={isAudio ? AUDIO_CURATION_RULES.allowEmpty : true}
          onCancel={cancelCuration}
          onConfirm={media.confirmGenerate}
        />
      );
    }
    if (loading && !entry && !busy && !error) return null;
    const { pluginType, category } = previewSource?.channel ?? {};
    const isOwn = pluginType === undefined || pluginType === media.context.pluginType;
    const retry = () => {
      if (media.lacksCredits) NavigationStore.getState().openAccount('pricing');
      else if (media.isOutcomeUnknown) {
        media.forgetFailure();
        onCheckHistory();
      } else if (entry && !media.prompt.trim()) media.applyEntryInputs(entry);
      else media.startGenerate();
    };
    const retryLabel = media.lacksCredits
      ? t('billing.creditPacks')
      : media.isOutcomeUnknown
        ? t('media.checkHistory')
        : undefined;
    return (
      <MediaOutputArea
        config={pluginType && category ? getMediaInputConfig(pluginType, category) : config}
        coverSrc={reference && covers.get(reference.localPath)}
        busy={busy}
        error={entry && entry.id === media.failedEntryId ? entry.error : (error ?? entry?.error)}
        status={entry?.status}
        outputs={entry?.outputs ?? []}
        onDownload={(output) => void download(output)}
        onUseIn={onUseIn}
        onRetry={isOwn && !blockedNotice ? retry : undefined}
        retryLabel={retryLabel}
        activeJob={activeJob}
      />
    );
  };

  const isAsking = spriteCuration !== null || curationOpen;
  const isUnsaved = !isAsking && entry !== undefined && entry.id === media.unsavedEntryId && !entry.savedLocally;
  return (
    <div hidden={hidden} className="relative flex min-h-0 flex-1 flex-col [&[hidden]]:hidden">
      {isAsking && error && (
        <p role="alert" className="flex-none border-b border-line-soft bg-danger-soft px-4 py-2 text-danger">
          {error}
        </p>
      )}
      {isUnsaved && (
        <p role="status" className="flex-none border-b border-line-soft bg-warning-soft px-4 py-2 text-warning">
          {t('media.autoSaveFailed')}
        </p>
      )}
      <GenerationWorkspaceLayout
        embedded={useIsPresentation()}
        toolbar={usePluginSelector()}
        input={
          <MediaInputPanel
            key={media.context.pluginType}
            media={media}
            blockedNotice={blockedNotice}
            onHistoryOutputDrop={onHistoryOutputDrop}
          />
        }
        preview={<div className="quorvel-stage">{showPreview()}</div>}
        history={historyRail}
      />
      {toast}
    </div>
  );
}
