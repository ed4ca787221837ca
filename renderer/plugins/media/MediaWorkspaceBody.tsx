import type { ReactNode } from 'react';
import { NavigationStore } from '../../core/routes/navigationStore';
import type { MediaHistoryOutput } from '../../projects/model/mediaHistory';
import { useTranslation } from '../../text';
import { explainUnsaved } from '../generation/explainUnsaved';
import { type CategoryHistoryItem, entryGenerationContext } from '../history/historyEntries';
import { useReferenceImageSources } from '../history/outputSources';
import { useSaveOutput } from '../history/useSaveOutput';
import { AUDIO_CURATION_RULES } from '../inputs/audioCurationRules';
import { estimateCreditCost } from '../inputs/creditEstimate';
import { getMediaInputConfig } from '../inputs/mediaInputConfig';
import { CreditCostLabel } from '../workspace-kit/GenerateButton';
import { GenerationWorkspaceLayout } from '../workspace-kit/GenerationWorkspaceLayout';
import { useIsPresentation, usePluginSelector } from '../workspaces/presentation';
import { MediaInputPanel } from './input/MediaInputPanel';
import { CurationQuestionsDialog } from './output/CurationQuestionsDialog';
import { MediaOutputArea } from './output/MediaOutputArea';
import { SpriteCurationPanel } from './output/SpriteCurationPanel';
import type { MediaWorkspaceState } from './state/useMediaWorkspace';
import { useToast } from './useToast';

interface MediaWorkspaceBodyProps {
  media: MediaWorkspaceState;
  /** The newest entry of this plugin or finished one of another. */
  previewSource?: CategoryHistoryItem;
  /** It isn't known yet whether there is a preview. */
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
  const { config, run, busy, error, activeJob, unsaved, cancelCuration } = media;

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
    if (run.phase === 'questioned') {
      return (
        <SpriteCurationPanel
          key={run.request.interactionId}
          request={run.request}
          onConfirm={media.submitSpriteCuration}
          onCancel={cancelCuration}
        />
      );
    }
    if (run.phase === 'asking') {
      const isAudio = config.outputKind === 'audio';
      const { prompt } = run.order.inputs;
      return (
        <CurationQuestionsDialog
          prompt={prompt.trim() === media.prompt.trim() ? undefined : prompt}
          groups={run.groups}
          initial={run.defaults}
          creditCost={run.order.creditCost}
          loading={run.isAnalyzing}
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
      // Work with an unknown outcome stands in the history: an empty one would invite people to pay again.
      if (media.isOutcomeUnknown) return onCheckHistory();
      if (!media.lacksCredits) return void media.retry(entry);
      media.forgetFailure();
      NavigationStore.getState().openCreditPacks();
    };
    const showRetryLabel = () => {
      if (media.lacksCredits) return t('billing.creditPacks');
      if (media.isOutcomeUnknown) return t('media.checkHistory');
      const failed = run.phase === 'failed' ? run.order : undefined;
      const { prompt, dropdowns } = (failed ?? entry)?.inputs ?? { prompt: '', dropdowns: {} };
      const price = estimateCreditCost(config, dropdowns, prompt.length);
      return <CreditCostLabel creditCost={price}>{t('projects.retry')}</CreditCostLabel>;
    };
    return (
      <MediaOutputArea
        config={pluginType && category ? getMediaInputConfig(pluginType, category) : config}
        coverSrc={reference && covers.get(reference.localPath)}
        busy={busy}
        error={entry && entry.id === media.failedEntryId ? entry.error : (error ?? entry?.error)}
        status={media.isOutcomeUnknown ? 'result_unconfirmed' : entry?.status}
        outputs={entry?.outputs ?? []}
        itemKey={previewSource?.key}
        onDownload={(output) => void download(output)}
        onUseIn={onUseIn}
        onRetry={isOwn && !blockedNotice ? retry : undefined}
        retryLabel={showRetryLabel()}
        activeJob={activeJob}
      />
    );
  };

  const isUnsaved = !media.isAsking && entry !== undefined && entry.id === unsaved?.entryId && !entry.savedLocally;
  return (
    <div className="relative flex min-h-0 flex-1 flex-col">
      {isUnsaved && (
        <p role="status" className="flex-none border-b border-line-soft bg-warning-soft px-4 py-2 text-warning">
          {explainUnsaved(unsaved)}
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
