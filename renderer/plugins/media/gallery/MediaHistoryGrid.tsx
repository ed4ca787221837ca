import { Images } from 'lucide-react';
import { useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react';
import type { GenerationContext } from '../../../projects/model/generationContext';
import type { MediaHistoryEntry } from '../../../projects/model/mediaHistory';
import { changeInSeries } from '../../../projects/results/historyChanges';
import { useTranslation, useUiLanguage } from '../../../text';
import { BaseButton, EmptyState, InfiniteScrollTrigger } from '../../../ui';
import { useSaveOutputs } from '../../history/useSaveOutput';
import type { MediaInputConfig } from '../../inputs/mediaInputConfig';
import { BulkActionBar } from '../../workspace-kit/BulkActionBar';
import { DeleteSelectedDialog } from '../../workspace-kit/DeleteSelectedDialog';
import { useBulkSelection } from '../../workspace-kit/useBulkSelection';
import { useToast } from '../useToast';
import { HistoryToolbar } from '../views/HistoryToolbar';
import { MasonryGrid } from '../views/MasonryGrid';
import { MediaDetailLayout } from '../views/MediaDetailLayout';
import { HistoryEntryDetail } from './HistoryEntryDetail';
import { HistoryTile, historyTileHeight, isFinished } from './HistoryTile';
import type { OutputActionsProps } from './OutputActions';

const SAVED_AT_ONCE = 8;

interface MediaHistoryGridProps {
  /** Newest first. */
  history: readonly MediaHistoryEntry[];
  /** Of the plugin that is open; entries of others have their own. */
  config: MediaInputConfig;
  context: GenerationContext;
  getEntryConfig(entry: MediaHistoryEntry): MediaInputConfig;
  getEntryContext(entry: MediaHistoryEntry): GenerationContext;
  onDelete(entryId: string): Promise<void>;
  onRefresh(): void;
  refreshing: boolean;
  onSaved(): void;
  /** Absent when there is no more. */
  onLoadMore?(): void;
  loadingMore: boolean;
  loadError?: string;
  onRetryLoad(): void;
  onReuse(entry: MediaHistoryEntry): void;
  onUseIn: OutputActionsProps['onUseIn'];
}

/** Everything that was made, to look at, to keep and to go on with. */
export function MediaHistoryGrid({
  history,
  config,
  context,
  getEntryConfig,
  getEntryContext,
  onDelete,
  onRefresh,
  refreshing,
  onSaved,
  onLoadMore,
  loadingMore,
  loadError,
  onRetryLoad,
  onReuse,
  onUseIn,
}: MediaHistoryGridProps) {
  const { t } = useTranslation();
  const language = useUiLanguage();
  const saveOutputs = useSaveOutputs(SAVED_AT_ONCE);
  const { toast, showToast } = useToast();
  const [sort, setSort] = useState<'new' | 'old'>('new');
  const [openId, setOpenId] = useState<string | null>(null);
  /** How many results to delete, while that is asked. */
  const [askedCount, setAskedCount] = useState(0);

  const list = useMemo(() => (sort === 'new' ? history : history.toReversed()), [history, sort]);
  const open = list.find(({ id }) => id === openId);
  const closeDetail = () => setOpenId(null);

  const selection = useBulkSelection({
    scope: `${context.projectId}:${context.pluginType}`,
    items: list,
    getItemId: ({ id }) => id,
    isItemSelectable: isFinished,
    downloadItems: async (entries) => {
      if (entries.some(({ outputs }) => outputs.length === 0)) return false;
      const all = entries.flatMap((entry) =>
        entry.outputs.map((output) => ({ output, context: getEntryContext(entry), entry })),
      );
      return saveOutputs(all).finally(onSaved);
    },
    deleteItems: (ids) =>
      changeInSeries(async () => {
        for (const id of ids) await onDelete(id);
      }),
    notify: ({ kind, action, count }) => {
      const isDelete = action === 'delete';
      if (kind === 'success') showToast(t(isDelete ? 'media.toastDeleted' : 'media.toastRevealed', { count }));
      else showToast(t(isDelete ? 'media.deleteFailed' : 'media.downloadFailed'));
    },
  });

  const heightOf = useCallback(
    (entry: MediaHistoryEntry, width: number) => historyTileHeight(entry, getEntryConfig(entry), width),
    [getEntryConfig],
  );
  const pressed = useRef<(entryId: string) => void>(() => {});
  useLayoutEffect(() => {
    pressed.current = selection.isOpen ? selection.toggleSelection : setOpenId;
  });
  const press = useCallback((entryId: string) => pressed.current(entryId), []);
  const areAllSelected = list.length > 0 && selection.selectedCount === list.filter(isFinished).length;

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape does the same as the detail's own button.
    <div
      className="relative flex min-h-0 flex-1 flex-col"
      onKeyDown={(event) => {
        if (event.key !== 'Escape' || event.defaultPrevented) return;
        // React passes on events of the dialogs too, though they lie elsewhere in the page: their Escape is their own.
        if (!event.currentTarget.contains(event.target as Node)) return;
        if (selection.isOpen) selection.toggleOpen();
        else closeDetail();
      }}
    >
      <MediaDetailLayout
        onClose={closeDetail}
        closeLabel={t('media.closeDetail')}
        detail={
          open &&
          !selection.isOpen && (
            <HistoryEntryDetail
              key={open.id}
              entry={open}
              config={getEntryConfig(open)}
              context={getEntryContext(open)}
              onClose={closeDetail}
              onToast={showToast}
              onReuse={() => onReuse(open)}
              {...{ onUseIn, onSaved }}
            />
          )
        }
      >
        <div className="quorvel-gallery__tools">
          <HistoryToolbar
            language={language}
            sortOrder={sort === 'new' ? 'desc' : 'asc'}
            onSort={() => {
              closeDetail();
              setSort(sort === 'new' ? 'old' : 'new');
            }}
            isManagementOpen={selection.isOpen}
            onToggleManagement={() => {
              closeDetail();
              selection.toggleOpen();
            }}
            onRefresh={onRefresh}
            refreshing={refreshing}
          />
        </div>
        {list.length === 0 && !loadError && !refreshing && (
          <div className="min-h-40 flex-1">
            <EmptyState layout="stage" icon={<Images />} description={t('media.historyEmpty')} />
          </div>
        )}
        <MasonryGrid
          items={list}
          layout={config.outputKind === 'audio' || config.outputKind === 'sound_code' ? 'cards' : 'masonry'}
          getKey={({ id }) => id}
          heightOf={heightOf}
          isFocusable={isFinished}
          renderCard={(entry, tabIndex) => (
            <HistoryTile
              entry={entry}
              config={getEntryConfig(entry)}
              isOpen={entry.id === open?.id}
              isSelected={selection.isOpen ? selection.isSelected(entry.id) : undefined}
              tabIndex={tabIndex}
              onPress={press}
            />
          )}
        />
        {loadError && (
          <div className="flex flex-wrap items-center justify-center gap-3 py-4">
            <p role="alert" className="text-muted">
              {loadError}
            </p>
            <BaseButton size="sm" disabled={loadingMore} onClick={onRetryLoad}>
              {t('media.historyRetry')}
            </BaseButton>
          </div>
        )}
        <InfiniteScrollTrigger
          enabled={onLoadMore !== undefined && !loadError}
          loading={loadingMore}
          progress={history.length}
          onLoadMore={() => onLoadMore?.()}
        />
        <BulkActionBar
          isOpen={selection.isOpen}
          selectedCount={selection.selectedCount}
          isPending={selection.isBulkActionPending}
          onDownload={() => void selection.handleBulkDownload()}
          onDelete={() => setAskedCount(selection.selectedCount)}
          onClose={selection.toggleOpen}
          onToggleAll={selection.toggleAll}
          labels={{
            selected: t('media.selectedCount', { count: selection.selectedCount }),
            download: t('media.downloadSelected'),
            delete: t('media.deleteSelected'),
            close: t('media.done'),
            toggleAll: t(areAllSelected ? 'media.deselectAll' : 'media.selectAll'),
          }}
        />
      </MediaDetailLayout>
      <DeleteSelectedDialog
        count={askedCount}
        busy={selection.isBulkActionPending}
        onDelete={selection.handleBulkDelete}
        onClose={() => setAskedCount(0)}
      />
      {toast}
    </div>
  );
}
