// The 3D maker: from a picture to a model, and on to its mesh, texture, skeleton, animations and files.
import './maker.css';
import { Bone, Boxes, Download, History, Info, Paintbrush, PersonStanding, Shapes, Sparkles } from 'lucide-react';
import { type ReactNode, useLayoutEffect, useState } from 'react';
import { NavigationStore } from '../../core/routes/navigationStore';
import { useLegacyAsyncData } from '../../core/useLegacyAsyncData';
import type { PluginWorkspaceProps } from '../../plugins/workspaces/projectPluginContext';
import { WorkspaceBar } from '../../plugins/workspaces/WorkspaceBar';
import { HelpHint } from '../../projects/library/HelpHint';
import { safeFileName } from '../../projects/model/files/fileNames';
import { fileNameOf } from '../../projects/model/files/paths';
import { ProjectRemoteAccessError } from '../../projects/model/remoteAccess';
import { loadTexts, useTranslation, useUiText } from '../../text';
import { BaseButton, ContentState, failureText, Rail, Spinner } from '../../ui';
import { ProductionWorkspaceShell } from '../kit/ProductionWorkspaceShell';
import { SaveModelDialog } from '../kit/SaveModelDialog';
import { Viewport3D } from '../viewport/Viewport3D';
import { disabledReason, type ModelTool, nameOfFile, viewedFile, type WantedFile } from './model/threeDModel';
import { InputTab, ThreeDRemeshTab, ThreeDRigTab, ThreeDTextureTab } from './panels/operationTabs';
import { StageTab } from './panels/StageTab';
import { ThreeDAnimationTab } from './panels/ThreeDAnimationTab';
import { ThreeDDownloadTab } from './panels/ThreeDDownloadTab';
import { ThreeDHistoryTab } from './panels/ThreeDHistoryTab';
import { ThreeDInformationTab } from './panels/ThreeDInformationTab';
import { useModelSources, useModelViewer } from './state/useModelViewer';
import { type ThreeDHistoryRow, useThreeDCategoryHistory, useThreeDHistoryActions } from './state/useThreeDHistoryRows';
import { type ThreeDOps, useThreeDOps } from './state/useThreeDOps';
import { useThreeDStaging } from './state/useThreeDStaging';

await loadTexts('threeD', 'media', 'agents');

export function Ai3dGenerationWorkspace(props: PluginWorkspaceProps) {
  // Mounted anew for another plugin, so that it takes over no state.
  return <Maker key={props.channel.scopeKey} {...props} />;
}

/** Of a new model, while the catalogue names none. */
const USUAL_PRICE = 120;

type Tool = 'information' | 'input' | 'stage' | 'history' | ModelTool;

const NOT_VIEWABLE =
  'Could not load the model in the viewport — the file may still be processing, or the network/CORS blocked it.';

function Maker({ channel, plugin }: PluginWorkspaceProps) {
  const { t } = useTranslation();
  const text = useUiText();
  const ops = useThreeDOps({ channel, plugin });
  const { model, selectedAnimationId, busy } = ops;
  const sources = useModelSources();
  const viewer = useModelViewer(sources, model && viewedFile(model, selectedAnimationId));
  const history = useThreeDCategoryHistory({ channel, plugin }, ops.entries, ops.contents);
  const actions = useThreeDHistoryActions((row) => {
    if (row.pluginType === channel.pluginType) ops.work.forget([row.entry.id]);
  });
  const [chosen, setChosen] = useState<Tool>('input');
  const choose = (next: Tool) => {
    ops.holdView(isModelTool(next));
    setChosen(next);
  };
  /** What the open dialog saves, whatever is shown meanwhile. */
  const [wantedFile, setWantedFile] = useState<WantedFile | null>(null);
  /** Why a tool can't be used now; null for one that can. */
  const whyDisabled = (tool: Tool) => (isModelTool(tool) ? disabledReason(tool, model) : null);
  // A model that was just rigged can't be remeshed any more.
  const isOff = whyDisabled(chosen) !== null;
  const tool = isOff ? 'input' : chosen;
  useLayoutEffect(() => {
    if (isOff) choose('input');
  });
  const isStage = tool === 'stage';
  const staging = useThreeDStaging(sources);
  const costs = plugin.manifest.featureCreditCosts ?? {};

  const openRow = (row: ThreeDHistoryRow) => {
    if (row.pluginType !== channel.pluginType) {
      NavigationStore.getState().openProjectPlugin(row.projectId, row.pluginType);
      return;
    }
    ops.viewEntry(row.entry.id);
  };
  const activeRow = history.entries.find(
    ({ pluginType, entry }) => pluginType === channel.pluginType && entry.id === model?.entry.id,
  );

  const tools: Record<Tool, { label: string; icon: ReactNode; panel: () => ReactNode }> = {
    information: { label: text('상세 정보'), icon: <Info />, panel: () => <ThreeDInformationTab model={model} /> },
    input: {
      label: t('production.tabInput'),
      icon: <Sparkles />,
      panel: () => (
        <InputTab
          ops={ops}
          channel={channel}
          creditCost={costs.generate_model ?? plugin.manifest.creditCost?.base ?? USUAL_PRICE}
        />
      ),
    },
    remesh: {
      label: t('production.tabRemesh'),
      icon: <Shapes />,
      panel: () => <ThreeDRemeshTab ops={ops} creditCost={costs.remesh} />,
    },
    texture: {
      label: t('production.tabTexture'),
      icon: <Paintbrush />,
      panel: () => <ThreeDTextureTab ops={ops} creditCost={costs.texture} />,
    },
    rig: {
      label: t('production.tabRig'),
      icon: <Bone />,
      panel: () => <ThreeDRigTab ops={ops} creditCost={costs.auto_rig} />,
    },
    animation: {
      label: t('production.tabAnimation'),
      icon: <PersonStanding />,
      panel: () => <ThreeDAnimationTab ops={ops} creditCost={costs.animation_retarget} />,
    },
    download: {
      label: t('production.tabDownload'),
      icon: <Download />,
      panel: () => <ThreeDDownloadTab ops={ops} creditCost={costs.download_convert} onDownload={setWantedFile} />,
    },
    stage: {
      label: t('production.tabStage'),
      icon: <Boxes />,
      panel: () => <StageTab entries={ops.entries} staging={staging} />,
    },
    history: {
      label: t('production.tabHistory'),
      icon: <History />,
      panel: () => (
        <ThreeDHistoryTab
          rows={history.entries}
          loading={history.loading}
          selectedKey={activeRow?.key ?? null}
          scope={channel.scopeKey}
          onOpen={openRow}
          onDownload={actions.download}
          onDelete={actions.delete}
        />
      ),
    },
  };

  const { historyError } = ops;
  const hasHistoryError = historyError || history.error;
  const historyErrorText =
    historyError?.reason instanceof ProjectRemoteAccessError
      ? failureText(historyError.reason)
      : t(historyError?.afterJob ? 'media.completedHistoryFailed' : 'media.historyLoadFailed');
  return (
    <>
      <ProductionWorkspaceShell
        workspaceBar={<WorkspaceBar channel={channel} />}
        notice={
          hasHistoryError && (
            <div className="border-b border-line-soft p-2">
              <ContentState
                state="error"
                layout="inline"
                message={historyErrorText}
                action={
                  <BaseButton
                    size="sm"
                    variant="subtle"
                    disabled={busy || ops.historyFetching || history.fetching}
                    onClick={() => {
                      ops.retryHistory();
                      history.retry();
                    }}
                  >
                    {t('common.retryMetadata')}
                  </BaseButton>
                }
              />
            </div>
          )
        }
        left={
          <>
            <div className="production__panel">
              <div className="p-4 pb-0 empty:hidden">
                <HelpHint
                  id="ai-3d-maker.v1"
                  title={t('production.threeDHelpTitle')}
                  description={t('production.threeDHelpDescription')}
                />
              </div>
              {tools[tool].panel()}
            </div>
            <Rail<Tool>
              label={t('production.leftPanelViewsAria')}
              value={tool}
              onSelect={choose}
              items={(Object.keys(tools) as Tool[]).map((id) => {
                const reason = whyDisabled(id);
                const { label, icon } = tools[id];
                return { id, label, icon, disabled: reason !== null, hint: reason ? text(reason) : undefined };
              })}
            />
          </>
        }
        viewport={
          <>
            <Viewport3D
              model="prop"
              modelUrl={isStage ? undefined : (viewer.src ?? undefined)}
              layoutKey={isStage ? null : model?.entry.id}
              label="3D"
              fill
              cameraViewSelect
              fallbackToMock={false}
              onLoadError={viewer.reportFailure}
              stagedAssets={isStage ? staging.assets : undefined}
              onStageLoadError={staging.markLoadError}
              onStageAssetSelect={staging.select}
              onStageAssetTransformChange={staging.updateTransform}
              fitStageKey={isStage ? staging.fitRevision : undefined}
            />
            {(isStage || busy) && (
              <p role="status" className="maker__status">
                {busy ? <Spinner label="" /> : <span aria-hidden className="size-2 rounded-full bg-accent" />}
                <span className="truncate">{busy ? ops.status?.text : text('Stage editing')}</span>
              </p>
            )}
            {viewer.hasFailed && !isStage && (
              <p role="alert" className="maker__error">
                {text(NOT_VIEWABLE)}
              </p>
            )}
          </>
        }
      />
      {wantedFile && (
        <SaveGeneratedModel
          channel={channel}
          plugin={plugin}
          ops={ops}
          file={wantedFile}
          onClose={() => setWantedFile(null)}
        />
      )}
    </>
  );
}

const isModelTool = (tool: Tool): tool is ModelTool => !['information', 'input', 'stage', 'history'].includes(tool);

interface SaveGeneratedModelProps extends PluginWorkspaceProps {
  ops: ThreeDOps;
  file: WantedFile;
  onClose(): void;
}

function SaveGeneratedModel({ ops: { work, offer, busy }, file, ...dialog }: SaveGeneratedModelProps) {
  const { t } = useTranslation();
  const [fileName] = useState(() => safeFileName(nameOfFile(file)));
  const { data: keptPath } = useLegacyAsyncData(() => work.findKept(offer, work.knownFile(file)), [file]);
  const format = file.format.toUpperCase();
  return (
    <SaveModelDialog
      {...dialog}
      title={t('production.saveGeneratedModel')}
      fileName={fileName}
      keptName={keptPath ? fileNameOf(keptPath) : undefined}
      formats={[format]}
      label={`Model (${format})`}
      metadata={{ historyEntryId: file.model.entry.id, format: file.format }}
      // A file that is there waits for no other job.
      busy={busy && work.knownFile(file) === null}
      failureMessage={t('agent.documentFailed')}
      findSource={() => work.findSource(offer, file)}
      // The model's entry in the history has no place for the files of its animations.
      keepInProject={
        file.animationId === null ? ({ sourceUrl }) => work.keepFile(offer, file, sourceUrl, fileName) : undefined
      }
    />
  );
}
