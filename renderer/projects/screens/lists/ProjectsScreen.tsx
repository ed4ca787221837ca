/*
 * Shows the local projects as the main list and adds a card for each account project that has no
 * local counterpart. The remote query is held back until the local list has finished loading, and
 * its answer is then filtered against the local projects on each render. Loading, error and retry
 * merge both sources into the one set of states that the list page knows. A single state value
 * decides which dialog is open, so importing and deleting can't overlap, and both are reached from
 * the cloud cards.
 */
import { CloudDownload } from 'lucide-react';
import { useState } from 'react';
import { NavigationStore } from '../../../core/routes/navigationStore';
import { useServices } from '../../../core/services';
import { useTranslation } from '../../../text';
import { Button } from '../../../ui';
import { NewProjectDialogStore } from '../../model/dialogStores';
import type { RemoteProjectSummary } from '../../model/projectServices';
import { RemovalDialog } from '../dialogs/RemovalDialog';
import { PROJECT_SORT_KEYS } from '../hooks/projectSort';
import { SetAsideNotice } from '../SetAsideNotice';
import { CloudProjectCard } from './CloudProjectCard';
import { ImportProjectDialog } from './ImportProjectDialog';
import { ProjectCard } from './ProjectCard';
import { ProjectListPage } from './ProjectListPage';
import { useLocalProjectList } from './useLocalProjectList';
import { unimportedRemoteProjects, useRemoteProjectList } from './useRemoteProjectList';

/**
 * A null id comes from the toolbar button, where no project has been chosen yet; a number comes
 * from the card of that project. Deleting needs the whole summary, because its dialog also shows
 * the name.
 */
type OpenDialog =
  { kind: 'import'; remoteProjectId: number | null } | { kind: 'delete'; project: RemoteProjectSummary };

/** The projects on this device, and those of the account that could be. */
export function ProjectsScreen() {
  const { t } = useTranslation();
  const { projectImport } = useServices();
  const local = useLocalProjectList();
  // False while the local query is pending, which keeps the remote one disabled. A local failure
  // also ends the pending state, so the account's projects are still asked for then.
  const remote = useRemoteProjectList(!local.loading);
  const [dialog, setDialog] = useState<OpenDialog | null>(null);
  const closeDialog = () => setDialog(null);

  // Reads the list again after success and failure alike. Without the import service the optional
  // chain ends at once and only the refetch remains.
  const retryCleanup = async (remoteProjectId: number) => {
    // Whether it worked shows in the list.
    await projectImport?.retryCleanup(remoteProjectId).catch(() => {});
    await remote.refetch();
  };

  // With server projects 7 and 9 and a local project linked to 7, only 9 gets a cloud card. Until
  // the server has answered, the empty fallback gives no cards.
  const cloudProjects = unimportedRemoteProjects(
    remote.data ?? [],
    local.data.map(({ project }) => project),
  );
  // Remote loading counts only while there are no local cards to show. The check for the import
  // service matters because a disabled query without data stays pending, which would leave an
  // empty list loading forever. A local error takes precedence over a remote one, both for the
  // flag and for the text.
  return (
    <ProjectListPage
      items={local.data}
      itemKey={({ project }) => project.id}
      renderCard={({ project }) => <ProjectCard project={project} showLocalBadge onOpen={openProject} />}
      sort={local.sort}
      onSort={local.setSort}
      sorts={PROJECT_SORT_KEYS.map((value) => ({ value, label: t(`sort.${value}`) }))}
      labels={{
        title: t('projects.title'),
        sort: t('projects.sortAria'),
        create: t('projectCard.newProject'),
        loading: t('home.loadingProjects'),
        empty: t('projects.empty'),
        error: t(local.error ? 'projects.loadFailed' : 'projects.cloudLoadFailed'),
        retry: t('projects.retry'),
      }}
      loading={local.loading || (local.data.length === 0 && projectImport !== undefined && remote.isPending)}
      error={Boolean(local.error ?? remote.error)}
      onRetry={() => {
        void local.retry();
        // A refetch runs even where the query is disabled; without the import service it just
        // yields an empty list.
        void remote.refetch();
      }}
      onCreate={() => NewProjectDialogStore.getState().open()}
      toolbar={
        projectImport && (
          <Button variant="subtle" onClick={() => setDialog({ kind: 'import', remoteProjectId: null })}>
            <CloudDownload aria-hidden />
            {t('projects.importFromWeb')}
          </Button>
        )
      }
      notice={<SetAsideNotice list="projects" />}
      extraCards={cloudProjects.map((project) => (
        <CloudProjectCard
          key={project.remoteProjectId}
          project={project}
          onImport={() => setDialog({ kind: 'import', remoteProjectId: project.remoteProjectId })}
          onRetryCleanup={() => void retryCleanup(project.remoteProjectId)}
          onDelete={() => setDialog({ kind: 'delete', project })}
        />
      ))}
    >
      {dialog?.kind === 'import' && (
        <ImportProjectDialog open onClose={closeDialog} initialRemoteProjectId={dialog.remoteProjectId} />
      )}
      {dialog?.kind === 'delete' && (
        <DeleteServerProjectDialog
          remoteProjectId={dialog.project.remoteProjectId}
          name={dialog.project.name}
          onClose={closeDialog}
          onDeleted={remote.refetch}
        />
      )}
    </ProjectListPage>
  );
}

/**
 * Outside the component, so it is the same function on every render. The store is read at the
 * click and not subscribed to.
 */
const openProject = ({ id }: { id: string }) => NavigationStore.getState().openProject(id);

interface DeleteServerProjectDialogProps {
  remoteProjectId: number;
  name: string;
  onClose: () => void;
  /** The project is gone; what this gives is waited for. */
  onDeleted: () => Promise<unknown>;
}

/** Deletes a project on the server. */
function DeleteServerProjectDialog({ remoteProjectId, name, onClose, onDeleted }: DeleteServerProjectDialogProps) {
  const { t } = useTranslation();
  const { projectConnection } = useServices();
  return (
    <RemovalDialog
      title={t('projects.deleteCloud')}
      message={t('projects.deleteCloudConfirm', { name })}
      onConfirm={async () => {
        if (!projectConnection) return;
        // A rejection goes on to the removal dialog and skips the lines below, so nothing here
        // closes the dialog or reads the list again.
        await projectConnection.deleteRemote(remoteProjectId);
        // Closed before the list is read again, so that a slow answer doesn't keep the dialog of a
        // deleted project open.
        onClose();
        await onDeleted();
      }}
      onClose={onClose}
    />
  );
}
