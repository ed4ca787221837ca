import { Box } from 'lucide-react';
import { useState } from 'react';
import { SavedLocallyBadge, SelectionCheckBadge } from '../../../plugins/history/cardPieces';
import { GenerationStatusBadge } from '../../../plugins/media/views/GenerationStatusBadge';
import { HistoryToolbar } from '../../../plugins/media/views/HistoryToolbar';
import { BulkActionBar } from '../../../plugins/workspace-kit/BulkActionBar';
import { DeleteSelectedDialog } from '../../../plugins/workspace-kit/DeleteSelectedDialog';
import { useBulkSelection } from '../../../plugins/workspace-kit/useBulkSelection';
import { useTranslation, useUiLanguage, useUiText } from '../../../text';
import { EmptyState, Skeleton } from '../../../ui';
import { modelsOf } from '../model/modelRules';
import type { ThreeDHistoryRow } from '../state/useThreeDHistoryRows';

interface ThreeDHistoryTabProps {
  rows: readonly ThreeDHistoryRow[];
  loading: boolean;
  selectedKey: string | null;
  scope: string;
  onOpen(row: ThreeDHistoryRow): void;
  /** Answers whether every file was saved. */
  onDownload(rows: readonly ThreeDHistoryRow[]): Promise<boolean>;
  onDelete(rows: readonly ThreeDHistoryRow[]): Promise<void>;
}

const isFinished = ({ entry: { status } }: ThreeDHistoryRow) => status === undefined || status === 'completed';
const OPERATIONS: Readonly<Record<string, { badge?: string; name: string }>> = {
  remesh: { badge: 'R', name: 'tabRemesh' },
  auto_rig: { badge: 'A', name: 'autoRig' },
  animation_retarget: { badge: 'A', name: 'tabAnimation' },
  texture: { name: 'tabTexture' },
};

export function ThreeDHistoryTab({
  rows,
  loading,
  selectedKey,
  scope,
  onOpen,
  onDownload,
  onDelete,
}: ThreeDHistoryTabProps) {
  const { t } = useTranslation();
  const text = useUiText();
  const language = useUiLanguage();
  const [sortOrder, setSortOrder] = useState<'desc' | 'asc'>('desc');
  const [failure, setFailure] = useState<string | null>(null);
  /** How many results the open question would delete. */
  const [askedCount, setAskedCount] = useState(0);
  const newest = rows.filter((row) => !isFinished(row) || modelsOf(row.entry).length > 0);
  const shown = sortOrder === 'desc' ? newest : newest.toReversed();
  const bulk = useBulkSelection({
    scope,
    items: shown.filter(isFinished),
    getItemId: ({ key }) => key,
    downloadItems: onDownload,
    deleteItems: (keys) => onDelete(shown.filter(({ key }) => keys.includes(key))),
    notify: ({ kind, action }) => {
      const failed = action.endsWith('delete') ? 'media.deleteFailed' : 'media.downloadFailed';
      setFailure(kind === 'error' ? t(failed) : null);
    },
  });

  return (
    <section className="production-panel">
      <div className="production-panel__body">
        {failure && (
          <p role="alert" className="production-hint text-danger">
            {failure}
          </p>
        )}
        <div className="flex items-center justify-between gap-2">
          <h2 className="production-panel__title">
            <Box aria-hidden />
            {t('production.tabHistory')}
          </h2>
          {!bulk.isOpen && (
            <HistoryToolbar
              language={language}
              sortOrder={sortOrder}
              onSort={() => setSortOrder(sortOrder === 'desc' ? 'asc' : 'desc')}
              isManagementOpen={false}
              onToggleManagement={bulk.toggleOpen}
            />
          )}
        </div>
        <BulkActionBar
          position="inline"
          isOpen={bulk.isOpen}
          selectedCount={bulk.selectedCount}
          isPending={bulk.isBulkActionPending}
          onDownload={() => void bulk.handleBulkDownload()}
          onDelete={() => setAskedCount(bulk.selectedCount)}
          onClose={bulk.toggleOpen}
          labels={{
            selected: t('media.selectedCount', { count: bulk.selectedCount }),
            download: t('media.downloadSelected'),
            delete: t('media.deleteSelected'),
            close: t('media.done'),
            toggleAll: '',
          }}
        />
        {shown.length === 0 && !loading && (
          <div className="py-8">
            <EmptyState layout="stage" icon={<Box />} description={text('No 3D results yet.')} />
          </div>
        )}
        <div className="maker-tiles">
          {loading &&
            shown.length === 0 &&
            Array.from({ length: 6 }, (_, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: they are all alike.
              <Skeleton key={index} className="aspect-square" />
            ))}
          {shown.map((row) => {
            const { key, entry, plugin, content } = row;
            const [model] = modelsOf(entry);
            const operation = OPERATIONS[content?.mode ?? ''];
            const isSaved = entry.savedLocally === true;
            const isSelected = bulk.isOpen ? bulk.isSelected(key) : key === selectedKey;
            const label = [
              `${plugin.displayName}: ${model?.name ?? 'Generated model'}`,
              ...(operation ? [t(`production.${operation.name}`)] : []),
              t(isSaved ? 'production.savedLocally' : 'production.notSavedLocally'),
              ...(entry.error ? [text(entry.error)] : []),
            ].join(', ');
            return (
              <button
                key={key}
                type="button"
                className="maker-tile"
                aria-label={label}
                title={label}
                aria-pressed={isSelected}
                disabled={!isFinished(row)}
                onClick={() => (bulk.isOpen ? bulk.toggleSelection(key) : onOpen(row))}
              >
                {!isFinished(row) ? (
                  <GenerationStatusBadge status={entry.status ?? ''} language={language} />
                ) : model?.thumbnailUrl ? (
                  <img src={model.thumbnailUrl} alt="" loading="lazy" />
                ) : (
                  <Box aria-hidden />
                )}
                {operation?.badge && <span className="maker-tile__badge">{operation.badge}</span>}
                <SavedLocallyBadge saved={isSaved} label={t('production.savedLocally')} />
                {bulk.isOpen && isFinished(row) && <SelectionCheckBadge isSelected={isSelected} />}
              </button>
            );
          })}
        </div>
      </div>
      <DeleteSelectedDialog
        count={askedCount}
        busy={bulk.isBulkActionPending}
        onDelete={bulk.handleBulkDelete}
        onClose={() => setAskedCount(0)}
      />
    </section>
  );
}
