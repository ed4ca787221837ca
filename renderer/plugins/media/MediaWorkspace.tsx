import './views/media.css';
import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { LEGACY_PLUGIN_KEY_ALIASES } from '../../core/plugins/pluginServerKeys';
import { NavigationStore } from '../../core/routes/navigationStore';
import { useServices } from '../../core/services';
import { localPluginName } from '../../projects/library/pluginTexts';
import type { GenerationContext } from '../../projects/model/generationContext';
import type { MediaHistoryEntry, MediaHistoryOutput } from '../../projects/model/mediaHistory';
import { ProjectRemoteAccessError } from '../../projects/model/remoteAccess';
import { ProjectDataRevisionStore } from '../../projects/model/revisionStores';
import { loadTexts, useTranslation } from '../../text';
import { BaseButton, ContentState, failureText } from '../../ui';
import { reuseEntryStore, useInQueueStore } from '../handoff/handOffStores';
import { createUseInEntry } from '../handoff/useInTargets';
import { type CategoryHistoryItem, deleteMediaHistoryEntry, entryGenerationContext } from '../history/historyEntries';
import { mergeCategoryHistory } from '../history/mergeHistory';
import { useProjectMediaHistory } from '../history/projectMediaHistory';
import { useSavedLocallyEntries } from '../history/savedLocally';
import { useCategoryHistory } from '../history/useCategoryHistory';
import { useCompleteReading } from '../history/useCompleteReading';
import { useOtherWork } from '../history/useOtherWork';
import { getMediaInputConfig, type MediaInputConfig } from '../inputs/mediaInputConfig';
import { WorkspaceHeader } from '../workspace-kit/WorkspaceHeader';
import { useIsPresentation } from '../workspaces/presentation';
import type { PluginWorkspaceProps } from '../workspaces/projectPluginContext';
import { WorkspaceBar } from '../workspaces/WorkspaceBar';
import { isFinished } from './gallery/HistoryTile';
import { MediaHistoryGrid } from './gallery/MediaHistoryGrid';
import { firstImageOutput, RecentHistoryRail } from './gallery/RecentHistoryRail';
import { MediaNews } from './MediaNews';
import { MediaWorkspaceBody } from './MediaWorkspaceBody';
import { thumbnails } from './pictures/thumbnails';
import { usePicturesFirst } from './pictures/usePicturesFirst';
import { useMediaWorkspace } from './state/useMediaWorkspace';
import { useOpenInSpriteEditor } from './useOpenInSpriteEditor';

await loadTexts('media');

const SPRITE_EDITOR = 'sprite.sprite_editor';
/** As many results as the workspace itself may show, with those that were just deleted. */
const RECENT = 24;

/** What the catalogue says of the price holds over the built-in one. */
function withCatalogPrice(config: MediaInputConfig, { manifest }: PluginWorkspaceProps['plugin']): MediaInputConfig {
  const { creditCost, featureCreditCosts = config.featureCreditCosts } = manifest;
  return { ...config, creditCost: creditCost?.base ?? config.creditCost, featureCreditCosts };
}

interface HeldView {
  pluginType: string;
  tab: 'workspace' | 'history';
  alert?: string;
}

/** The workspace of every plugin that makes images, sprite sheets, icons or sounds. */
export function MediaWorkspace({ channel, plugin }: PluginWorkspaceProps) {
  const { t } = useTranslation();
  const services = useServices();
  const isPresentation = useIsPresentation();
  const { projectId, pluginType, category, scopeKey, legacyWorkChannelId } = channel;
  const isSound = category === 'sound';

  const config = useMemo(
    () => withCatalogPrice(getMediaInputConfig(pluginType, category), plugin),
    [pluginType, category, plugin],
  );
  const context = useMemo<GenerationContext>(
    () => ({ projectId, pluginType, category, legacyWorkChannelId, pluginName: plugin.displayName }),
    [projectId, pluginType, category, legacyWorkChannelId, plugin],
  );
  const serverCategory = isSound ? 'SOUND_GENERATION' : 'IMAGE_GENERATION';
  const serverPages = useProjectMediaHistory(projectId, serverCategory);
  const hasTime = usePicturesFirst(serverPages.isPending);
  const completeReading = useCompleteReading(projectId, category, serverCategory);
  const media = useMediaWorkspace(config, context, hasTime);
  const { history, refreshHistory, historyFailure, applyEntryInputs, addOutputReference } = media;

  const [held, setHeld] = useState<HeldView>({ pluginType, tab: 'workspace' });
  if (held.pluginType !== pluginType) setHeld({ pluginType, tab: 'workspace' });
  const showTab = (tab: HeldView['tab']) => setHeld({ pluginType, tab });
  const isWorkspaceShown = held.tab === 'workspace';

  const categoryHistory = useCategoryHistory(projectId, category, channel, plugin, {
    ownEntries: history,
    most: isWorkspaceShown ? RECENT : Number.POSITIVE_INFINITY,
    enabled: hasTime,
  });
  const [deletedIds, setDeletedIds] = useState<ReadonlySet<string>>(new Set());
  const { items: serverItems } = serverPages;
  const otherWork = useOtherWork(channel);
  const merged = useMemo(
    () => mergeCategoryHistory(categoryHistory.entries, [...otherWork, ...serverItems], channel, deletedIds),
    [categoryHistory.entries, otherWork, serverItems, channel, deletedIds],
  );
  const items = useSavedLocallyEntries(merged);
  const entries = useMemo(() => items.map(({ entry }) => entry), [items]);
  const itemsById = useMemo(() => new Map(items.map((item) => [item.entry.id, item])), [items]);

  const openInSpriteEditor = useOpenInSpriteEditor(projectId, (alert) => setHeld((now) => ({ ...now, alert })));

  useEffect(() => thumbnails.start(), []);
  const shownScope = useRef<string | null>(null);
  useEffect(() => {
    shownScope.current = scopeKey;
    return () => {
      shownScope.current = null;
    };
  }, [scopeKey]);

  // What another workspace has handed over.
  const queuedOutput = useInQueueStore((state) => state.pending);
  const queuedEntry = reuseEntryStore((state) => state.pending);
  // biome-ignore lint/correctness/useExhaustiveDependencies: taken once, whenever there is something.
  useEffect(() => {
    const output = useInQueueStore.getState().consume(projectId, pluginType);
    if (output) void addOutputReference(output);
    const entry = reuseEntryStore.getState().consume(projectId, pluginType);
    if (entry) void applyEntryInputs(entry);
  }, [projectId, pluginType, queuedOutput, queuedEntry]);

  const { openProjectPlugin } = NavigationStore.getState();
  const handOver = (target: string, output: MediaHistoryOutput) => {
    setHeld((now) => ({ ...now, alert: undefined }));
    if (target === SPRITE_EDITOR) return void openInSpriteEditor(createUseInEntry(output));
    if (target === pluginType) {
      void addOutputReference(output);
      return showTab('workspace');
    }
    useInQueueStore.getState().queue(projectId, target, output);
    openProjectPlugin(projectId, target);
  };
  const reuse = (entry: MediaHistoryEntry) => {
    const maker = itemsById.get(entry.id)?.channel.pluginType ?? pluginType;
    if (maker === pluginType) {
      void applyEntryInputs(entry);
      return showTab('workspace');
    }
    if (maker === SPRITE_EDITOR) return void openInSpriteEditor(entry);
    reuseEntryStore.getState().queue(projectId, maker, entry);
    openProjectPlugin(projectId, maker);
  };

  const readAgain = () => {
    ProjectDataRevisionStore.getState().bump();
    void refreshHistory();
  };
  const refresh = () => {
    readAgain();
    completeReading.readAgain();
  };
  const deleteEntry = async (id: string) => {
    const item = itemsById.get(id);
    if (!item || item.channel.pluginType === pluginType) await media.deleteHistoryEntry(id);
    else {
      await deleteMediaHistoryEntry(services, entryGenerationContext(item), id);
      ProjectDataRevisionStore.getState().bump();
    }
    if (shownScope.current === scopeKey) setDeletedIds((known) => new Set([...known, id]));
  };

  const configOf = useCallback(
    (entry: MediaHistoryEntry) => {
      const maker = itemsById.get(entry.id)?.channel;
      const isOwn = !maker || maker.pluginType === pluginType;
      return isOwn ? config : getMediaInputConfig(maker.pluginType, maker.category);
    },
    [itemsById, pluginType, config],
  );
  const contextOf = (entry: MediaHistoryEntry) => {
    const item = itemsById.get(entry.id);
    return item ? entryGenerationContext(item) : context;
  };

  const isLegacy = LEGACY_PLUGIN_KEY_ALIASES.has(channel.legacyRemotePluginKey ?? '');
  const legacyNotice = isLegacy ? t('workspace.legacyPlugin') : undefined;
  const blockedNotice = plugin.availability === 'disabled' ? t('workspace.pluginDisabled') : legacyNotice;
  const openItem = ({ entry, channel: { pluginType: maker } }: CategoryHistoryItem) => {
    if (maker === SPRITE_EDITOR) return void openInSpriteEditor(entry);
    if (maker === pluginType && isFinished(entry)) showTab('history');
    else openProjectPlugin(projectId, maker);
  };
  const isLoading = categoryHistory.loading || serverPages.isPending;
  const refreshing = categoryHistory.fetching || serverPages.isFetching || completeReading.isReading;
  const hasFailed =
    serverPages.isError || categoryHistory.error || completeReading.hasFailed || historyFailure !== null;
  // That another account has linked the project is no fault that another try could mend.
  const isOfAnother = historyFailure instanceof ProjectRemoteAccessError;
  const failedText = isOfAnother ? failureText(historyFailure) : t('media.historyLoadFailed');
  const loadError = hasFailed ? failedText : undefined;

  return (
    <div className="relative flex h-full min-h-0 flex-col">
      <MediaNews key={scopeKey} name={localPluginName(plugin, t)} run={media.run} />
      {!isPresentation && <WorkspaceBar channel={channel} />}
      <WorkspaceHeader
        title={isSound ? t('categories.sound') : '2D'}
        subtitle={`${t('workspace.plugin')}: ${localPluginName(plugin, t)}`}
        tabs={[
          { id: 'workspace', label: t('workspace.tabWorkspace') },
          { id: 'history', label: t('workspace.tabHistory') },
        ]}
        activeTab={held.tab}
        onTabChange={showTab}
        navigationLabel={t('workspace.sectionsAria')}
        compact={isPresentation}
      />
      {held.alert && (
        <div role="alert">
          <p className="quorvel-toast text-danger">{held.alert}</p>
        </div>
      )}
      {categoryHistory.error && (
        <div className="flex-none border-b border-line-soft p-4">
          <ContentState
            state="error"
            layout="inline"
            message={failedText}
            action={
              <BaseButton size="sm" disabled={categoryHistory.fetching} onClick={categoryHistory.retry}>
                {t('common.retryMetadata')}
              </BaseButton>
            }
          />
        </div>
      )}
      {isWorkspaceShown && (
        <MediaWorkspaceBody
          media={media}
          previewSource={items.find(
            ({ channel, entry }) => channel.pluginType === pluginType || entry.outputs.length > 0,
          )}
          loading={isLoading}
          blockedNotice={blockedNotice}
          historyRail={
            <RecentHistoryRail entries={items} loading={isLoading} loadError={loadError} onOpen={openItem} />
          }
          onHistoryOutputDrop={(key, slot) => {
            const item = items.find((other) => other.key === key);
            const output = item && firstImageOutput(item);
            if (output) void addOutputReference(output, slot);
          }}
          onUseIn={handOver}
        />
      )}
      {!isWorkspaceShown && (
        <MediaHistoryGrid
          history={entries}
          config={config}
          context={context}
          getEntryConfig={configOf}
          getEntryContext={contextOf}
          onDelete={deleteEntry}
          refreshing={refreshing}
          onRefresh={refresh}
          onSaved={readAgain}
          onLoadMore={serverPages.loadMore}
          loadingMore={serverPages.isFetching}
          loadError={loadError}
          onRetryLoad={() => {
            categoryHistory.retry();
            void refreshHistory();
            serverPages.retry();
            if (completeReading.hasFailed) completeReading.readAgain();
          }}
          onReuse={reuse}
          onUseIn={handOver}
        />
      )}
    </div>
  );
}
