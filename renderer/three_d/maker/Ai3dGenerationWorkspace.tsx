// The 3D maker: from a picture to a model, and on to its mesh, texture, skeleton, animations and files.
import './maker.css';
import { Bone, Boxes, Download, History, Info, Paintbrush, PersonStanding, Shapes, Sparkles } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { NavigationStore } from '../../core/routes/navigationStore';
import type { PluginWorkspaceProps } from '../../plugins/workspaces/projectPluginContext';
import { WorkspaceBar } from '../../plugins/workspaces/WorkspaceBar';
import { HelpHint } from '../../projects/library/HelpHint';
import { safeFileName } from '../../projects/model/files/fileNames';
import { loadTexts, useTranslation } from '../../text';
import { BaseButton, ContentState, Rail, Spinner } from '../../ui';
import { ProductionWorkspaceShell } from '../kit/ProductionWorkspaceShell';
import { SaveModelDialog } from '../kit/SaveModelDialog';
import { Viewport3D } from '../viewport/Viewport3D';
import { lastIdentifierSegment, modelsOf, parseThreeDMessageId } from './model/modelRules';
import { AnimationTab } from './panels/AnimationTab';
import { DownloadTab } from './panels/DownloadTab';
import { HistoryTab } from './panels/HistoryTab';
import { InformationTab } from './panels/InformationTab';
import { InputTab, RemeshTab, RigTab, TextureTab } from './panels/operationTabs';
import { StageTab } from './panels/StageTab';
import { type ThreeDHistoryRow, useThreeDCategoryHistory, useThreeDHistoryActions } from './state/useThreeDHistoryRows';
import { type ThreeDOps, useThreeDOps } from './state/useThreeDOps';
import { useThreeDStaging } from './state/useThreeDStaging';
import { useThreeDText } from './state/useThreeDText';

await loadTexts('threeD', 'media', 'agents');

export function Ai3dGenerationWorkspace(props: PluginWorkspaceProps) {
  // Nothing of one plugin's maker lives on in another's.
  return <Maker key={props.channel.scopeKey} {...props} />;
}

/** Of a new model, while the catalogue names none. */
const USUAL_PRICE = 120;

type Tool = 'information' | 'input' | 'remesh' | 'texture' | 'rig' | 'animation' | 'download' | 'stage' | 'history';

/** Why a tool can't be used now; null for one that can. */
function whyDisabled(tool: Tool, ops: ThreeDOps): string | null {
  switch (tool) {
    case 'remesh':
      return ops.remeshDisabledReason;
    case 'texture':
      return ops.textureDisabledReason;
    case 'rig':
      return ops.autoRigDisabledReason;
    case 'animation':
      return ops.animateDisabledReason;
    case 'download':
      return ops.downloadDisabledReason;
    default:
      return null;
  }
}

function Maker({ channel, plugin }: PluginWorkspaceProps) {
  const { t } = useTranslation();
  const text = useThreeDText();
  const ops = useThreeDOps({ channel, plugin });
  const staging = useThreeDStaging(ops);
  const history = useThreeDCategoryHistory({ channel, plugin }, ops.entries, ops.serverResults);
  const actions = useThreeDHistoryActions((row) => {
    if (row.pluginType === channel.pluginType) ops.forgetHistoryEntries([row.entry.id]);
  });
  const [chosen, setChosen] = useState<Tool>('input');
  const [savedFormat, setSavedFormat] = useState<string | null>(null);
  // A model that was just rigged can't be remeshed any more.
  const tool = whyDisabled(chosen, ops) === null ? chosen : 'input';
  const isStage = tool === 'stage';
  const costs = plugin.manifest.featureCreditCosts ?? {};

  const openRow = (row: ThreeDHistoryRow) => {
    if (row.pluginType !== channel.pluginType) {
      NavigationStore.getState().openProjectPlugin(row.projectId, row.pluginType);
      return;
    }
    ops.viewMessage(parseThreeDMessageId(row.entry.id));
  };
  const activeRow = history.entries.find(
    ({ pluginType, entry }) =>
      pluginType === channel.pluginType && ops.activeMessageId === parseThreeDMessageId(entry.id),
  );

  const tools: Record<Tool, { label: string; icon: ReactNode; panel: () => ReactNode }> = {
    information: { label: text('상세 정보'), icon: <Info />, panel: () => <InformationTab ops={ops} /> },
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
      panel: () => <RemeshTab ops={ops} channel={channel} creditCost={costs.remesh} />,
    },
    texture: {
      label: t('production.tabTexture'),
      icon: <Paintbrush />,
      panel: () => <TextureTab ops={ops} channel={channel} creditCost={costs.texture} />,
    },
    rig: {
      label: t('production.tabRig'),
      icon: <Bone />,
      panel: () => <RigTab ops={ops} creditCost={costs.auto_rig} />,
    },
    animation: {
      label: t('production.tabAnimation'),
      icon: <PersonStanding />,
      panel: () => <AnimationTab ops={ops} creditCost={costs.animation_retarget} />,
    },
    download: {
      label: t('production.tabDownload'),
      icon: <Download />,
      panel: () => <DownloadTab ops={ops} creditCost={costs.download_convert} onDownload={setSavedFormat} />,
    },
    stage: { label: t('production.tabStage'), icon: <Boxes />, panel: () => <StageTab ops={ops} staging={staging} /> },
    history: {
      label: t('production.tabHistory'),
      icon: <History />,
      panel: () => (
        <HistoryTab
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

  const hasHistoryError = ops.historyError || history.error;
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
                message={t(ops.historyError?.afterJob ? 'media.completedHistoryFailed' : 'media.historyLoadFailed')}
                action={
                  <BaseButton
                    size="sm"
                    variant="subtle"
                    disabled={ops.busy || ops.historyFetching || history.fetching}
                    onClick={() => {
                      void ops.retryHistory();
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
              {tool === 'input' && ops.entries.length === 0 && (
                <div className="p-3 pb-0">
                  <HelpHint
                    id="ai-3d-maker.v1"
                    title={t('production.threeDHelpTitle')}
                    description={t('production.threeDHelpDescription')}
                  />
                </div>
              )}
              {tools[tool].panel()}
            </div>
            <Rail<Tool>
              label={t('production.leftPanelViewsAria')}
              value={tool}
              onSelect={setChosen}
              items={(Object.keys(tools) as Tool[]).map((id) => {
                const reason = whyDisabled(id, ops);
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
              modelUrl={isStage ? undefined : (ops.viewerSrc ?? undefined)}
              layoutKey={isStage || ops.activeMessageId === null ? null : String(ops.activeMessageId)}
              label="3D"
              fill
              cameraViewSelect
              fallbackToMock={false}
              onLoadError={ops.reportViewerError}
              stagedAssets={isStage ? staging.assets : undefined}
              onStageLoadError={staging.markLoadError}
              onStageAssetSelect={staging.select}
              onStageAssetTransformChange={staging.updateTransform}
              fitStageKey={isStage ? staging.fitRevision : undefined}
            />
            {(isStage || ops.busy) && (
              <p role="status" className="maker__status">
                {ops.busy ? <Spinner /> : <span aria-hidden className="size-2 rounded-full bg-accent" />}
                <span className="truncate">{ops.busy ? ops.statusText || 'Processing 3D model' : 'Stage editing'}</span>
              </p>
            )}
            {!isStage && !ops.busy && ops.entries.every((entry) => modelsOf(entry).length === 0) && (
              <p className="maker__empty">Add a reference image to begin</p>
            )}
            {ops.viewerError && !isStage && (
              <div role="alert" className="maker__error">
                {text(ops.viewerError)}
                <BaseButton size="sm" variant="subtle" onClick={ops.retryViewer}>
                  {t('common.retryMetadata')}
                </BaseButton>
              </div>
            )}
          </>
        }
      />
      {savedFormat && (
        <SaveGeneratedModel
          channel={channel}
          plugin={plugin}
          ops={ops}
          format={savedFormat}
          onClose={() => setSavedFormat(null)}
        />
      )}
    </>
  );
}

interface SaveGeneratedModelProps extends PluginWorkspaceProps {
  ops: ThreeDOps;
  format: string;
  onClose(): void;
}

function SaveGeneratedModel({ ops, format, ...dialog }: SaveGeneratedModelProps) {
  const { t } = useTranslation();
  const { selectedAnimationId, shownName } = ops;
  const baseName = selectedAnimationId
    ? `3d-${lastIdentifierSegment(selectedAnimationId)}-${format}`
    : shownName || `3d-${format}`;
  const fileName = safeFileName(`${baseName}.${format}`);
  return (
    <SaveModelDialog
      {...dialog}
      title={t('production.saveGeneratedModel')}
      fileName={fileName}
      isSaved={(url) => ops.isSaved(url, fileName)}
      formats={[format.toUpperCase()]}
      label={`Model (${format.toUpperCase()})`}
      metadata={{ historyEntryId: `msg_3d_${ops.activeMessageId}`, format }}
      busy={ops.busy}
      failureMessage={t('agent.documentFailed')}
      findSource={() => ops.resolveDownloadUrl(format)}
    />
  );
}
