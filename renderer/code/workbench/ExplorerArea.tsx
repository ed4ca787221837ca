import { useStore } from 'zustand';
import type { DroppedFileImportResult } from '../../../shared/bridge';
import { useServices } from '../../core/services';
import { useTranslation } from '../../text';
import { UnsavedChangesDialog } from '../../ui';
import { CodeExplorerPanel } from '../explorer/CodeExplorerPanel';
import { describeExplorerError } from '../explorer/describeExplorerError';
import { useProjectTree } from '../explorer/useProjectTree';
import type { OpenCodeFolder } from '../folder/openCodeFolder';
import type { ExplorerNode } from '../model/explorerNode';
import { useFolderSwitch } from './useFolderSwitch';

interface ExplorerAreaProps {
  folder: OpenCodeFolder;
  width: number;
  onDropAsset(assetId: string, folder: ExplorerNode): Promise<unknown>;
}

/** The explorer over an open code folder, with the way to another one. */
export function ExplorerArea({ folder, width, onDropAsset }: ExplorerAreaProps) {
  const { scopedFs } = useServices();
  const { t } = useTranslation();
  const { onDisk, rootPath, imports } = folder;
  const { phase, tree, selectedFolderId } = useProjectTree(folder.tree);
  const activeId = useStore(folder.texts.state, (state) => state.activeId);
  const failures = useStore(folder.failures.state);
  const importStatus = useImportStatus(folder);
  const isImporting = useStore(imports.state, (state) => state.phase === 'copying');
  const folderSwitch = useFolderSwitch(folder);
  const unsaved = folder.texts.unsaved();
  return (
    <>
      <CodeExplorerPanel
        root={tree}
        rootPath={rootPath}
        loading={phase === 'loading'}
        width={width}
        activeFileId={activeId}
        selectedFolderId={selectedFolderId}
        onOpenFile={(node) => void folder.open(node)}
        onSelectFolder={({ id }) => folder.tree.select(id)}
        onOpenPartial={(node) => folder.tree.openFolder(node)}
        onCreate={(...entry) => folder.create(...entry)}
        onRename={(...change) => folder.rename(...change)}
        onDelete={(node) => folder.remove(node)}
        onMoveNodes={(...change) => folder.move(...change)}
        onDropAsset={onDropAsset}
        onDropFiles={onDisk ? (...drop) => imports.take(...drop) : undefined}
        onRefresh={() => folder.refresh()}
        onReveal={onDisk ? ({ id }) => scopedFs.revealInFolder(id) : undefined}
        onOpenFolder={onDisk ? folderSwitch.choose : undefined}
        onSaveActive={() => {
          if (activeId !== null) void folder.save(activeId);
        }}
        importBusy={isImporting}
        importStatus={importStatus}
        openFolderBusy={folderSwitch.busy || isImporting}
        openFolderError={folderSwitch.error}
        failures={[...failures.values()].map((failure) => describeExplorerError(failure, t, ''))}
      />
      <UnsavedChangesDialog
        open={folderSwitch.waitingPath !== null}
        fileName={unsaved.length === 1 ? (unsaved[0]?.name ?? null) : null}
        fileCount={unsaved.length}
        busy={folderSwitch.busy}
        error={folderSwitch.error}
        onSave={() => folderSwitch.confirm(true)}
        onDiscard={() => folderSwitch.confirm(false)}
        onCancel={folderSwitch.cancel}
      />
    </>
  );
}

function useImportStatus({ imports }: OpenCodeFolder): string | null {
  const { t } = useTranslation();
  const last = useStore(imports.state);
  switch (last.phase) {
    case 'copying':
      return t('code.importCopying', { name: last.folderName });
    case 'done':
      return `${t('code.importResult', countsOf(last.results))}${reasonsOf(last.results)}`;
    case 'failed':
      return t('code.importFailed');
    default:
      return null;
  }
}

const countsOf = (results: readonly DroppedFileImportResult[]) => ({
  copied: results.filter(({ path }) => path).length,
  failed: results.filter(({ error }) => error).length,
  skipped: results.reduce((sum, { skipped }) => sum + skipped.length, 0),
});

function reasonsOf(results: readonly DroppedFileImportResult[]): string {
  const reasons = results.flatMap(({ name, error }) => (error ? `${name || '?'}: ${error}` : []));
  return reasons.length > 0 ? ` (${reasons.join(', ')})` : '';
}
