import { useEffect, useRef, useState } from 'react';
import { NavigationStore } from '../../../core/routes/navigationStore';
import { useServices } from '../../../core/services';
import { useIsMounted } from '../../../core/useIsMounted';
import { useTranslation } from '../../../text';
import { Badge, Button, ContentState, FormModal, failureText } from '../../../ui';
import type { RemoteProjectSummary } from '../../model/projectServices';
import { ProjectDataRevisionStore } from '../../model/revisionStores';

interface ImportProjectDialogProps {
  open: boolean;
  onClose: () => void;
  initialRemoteProjectId?: number | null;
}

/** Brings one of the account's server projects into a folder that the user picks, and opens it. */
export function ImportProjectDialog({ open, onClose, initialRemoteProjectId = null }: ImportProjectDialogProps) {
  const { t } = useTranslation();
  const { projectImport, scopedFs } = useServices();
  const isMounted = useIsMounted();
  const [rows, setRows] = useState<RemoteProjectSummary[] | null>(null);
  const [selectedId, setSelectedId] = useState(initialRemoteProjectId);
  const [importing, setImporting] = useState(false);
  const [message, setMessage] = useState<string | null>(null);

  useEffect(() => {
    projectImport?.listRemoteProjects().then(setRows, () => setMessage(t('importProject.loadFailed')));
  }, [projectImport, t]);

  const openProject = (projectId: string) => {
    if (!isMounted()) return;
    onClose();
    NavigationStore.getState().openProject(projectId);
  };

  const importSelected = async () => {
    const selected = rows?.find(({ remoteProjectId }) => remoteProjectId === selectedId);
    if (!selected || !projectImport) return;
    if (selected.alreadyImportedAs !== null) return openProject(selected.alreadyImportedAs);
    setMessage(null);
    setImporting(true);
    try {
      const parentFolder = await scopedFs.selectDirectory();
      if (parentFolder === null) return;
      const { project } = await projectImport
        .importProject(selected.remoteProjectId, parentFolder)
        // A failed import can leave something to clean up: the list offers that.
        .finally(ProjectDataRevisionStore.getState().bump);
      openProject(project.id);
    } catch (failure) {
      setMessage(failureText(failure, t('importProject.importFailed')));
    } finally {
      setImporting(false);
    }
  };

  return (
    <FormModal
      open={open}
      onClose={onClose}
      busy={importing}
      title={t('importProject.title')}
      subtitle={t('importProject.subtitle')}
      footer={
        <>
          {message === null ? (
            <p className="mr-auto self-center text-label text-subtle">{t('importProject.pickHint')}</p>
          ) : (
            <p role="alert" className="mr-auto self-center text-label text-danger">
              {message}
            </p>
          )}
          <Button variant="ghost" disabled={importing} onClick={onClose}>
            {t('common.cancel')}
          </Button>
          <Button
            busy={importing}
            busyLabel={importing ? t('importProject.importing') : undefined}
            disabled={selectedId === null || rows === null}
            onClick={() => void importSelected()}
          >
            {t('importProject.import')}
          </Button>
        </>
      }
    >
      {rows === null && message === null && <ContentState state="loading" message={t('importProject.loadingList')} />}
      {rows?.length === 0 && <ContentState state="empty" message={t('importProject.emptyList')} />}
      {rows !== null && rows.length > 0 && (
        <ul className="-mx-1 flex max-h-95 flex-col gap-1 overflow-y-auto p-1">
          {rows.map((row) => (
            <li key={row.remoteProjectId}>
              <ImportRow
                project={row}
                selected={row.remoteProjectId === selectedId}
                disabled={importing}
                onSelect={() => setSelectedId(row.remoteProjectId)}
              />
            </li>
          ))}
        </ul>
      )}
    </FormModal>
  );
}

interface ImportRowProps {
  project: RemoteProjectSummary;
  selected: boolean;
  disabled: boolean;
  onSelect: () => void;
}

function ImportRow({ project, selected, disabled, onSelect }: ImportRowProps) {
  const { t } = useTranslation();
  const { name, folderCount, channelCount, alreadyImportedAs, recoveryRequired = false } = project;
  const isImported = alreadyImportedAs !== null;
  const button = useRef<HTMLButtonElement>(null);
  // The project that the dialog was opened for can stand far down in the list.
  useEffect(() => {
    if (selected) button.current?.scrollIntoView?.({ block: 'nearest' });
  }, [selected]);
  return (
    <button
      ref={button}
      type="button"
      aria-pressed={selected}
      disabled={disabled || isImported || recoveryRequired}
      className="flex w-full items-center gap-3 rounded-xl border border-line-soft px-4 py-3 text-left transition-colors enabled:hover:border-line-strong disabled:opacity-60 aria-pressed:border-accent aria-pressed:bg-accent-soft"
      onClick={onSelect}
    >
      <span className="min-w-0 flex-1">
        <span className="block truncate font-semibold">{name}</span>
        <span className="block text-label text-subtle">
          {t('importProject.rowMeta', { folders: folderCount, channels: channelCount })}
        </span>
      </span>
      {isImported && <Badge>{t('importProject.imported')}</Badge>}
      {recoveryRequired && <Badge>{t('projects.recovery')}</Badge>}
    </button>
  );
}
