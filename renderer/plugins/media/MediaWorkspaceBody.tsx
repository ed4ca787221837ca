import type { ReactNode } from 'react';
import type { MediaHistoryOutput } from '../../projects/model/mediaHistory';
import { useTranslation } from '../../text';
import { type CategoryHistoryItem, entryGenerationContext } from '../history/historyEntries';
import { useReferenceImageSources } from '../history/outputSources';
import { useSaveOutput } from '../history/useSaveOutput';
import { getMediaInputConfig } from '../inputs/mediaInputConfig';
import { AUDIO_CURATION_RULES } from '../inputs/mediaInputConfigs';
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
}: MediaWorkspaceBodyProps) {
  const { t } = useTranslation();
  const save = useSaveOutput(media.context);
  const { toast, showToast } = useToast();
  const { config, run, busy, cancelCuration } = media;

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
      return (
        <CurationQuestionsDialog
          groups={run.groups}
          initial={run.defaults}
          loading={run.isAnalyzing}
          requireAll={isAudio ? AUDIO_CURATION_RULES.requireAll : true}
          allowEmpty={isAudio ? AUDIO_CURATION_RULES.allowEmpty : true}
          onCancel={cancelCuration}
          onConfirm={media.confirmGenerate}
        />
      );
    }
    if (loading && !entry && !busy) return null;
    const { pluginType, category } = previewSource?.channel ?? {};
    return (
      <MediaOutputArea
        config={pluginType && category ? getMediaInputConfig(pluginType, category) : config}
        coverSrc={reference && covers.get(reference.localPath)}
        busy={busy}
        error={media.error ?? entry?.error}
        status={entry?.status}
        outputs={entry?.outputs ?? []}
        itemKey={previewSource?.key}
        onDownload={(output) => void download(output)}
        onUseIn={onUseIn}
        activeJob={media.activeJob}
      />
    );
  };

  return (
    <div className="flex min-h-0 flex-1 flex-col">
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
        preview={
          <div className="quorvel-stage">
            {showPreview()}
            {toast}
          </div>
        }
        history={historyRail}
      />
    </div>
  );
}
