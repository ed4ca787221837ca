import { NavigationStore } from '../../../core/routes/navigationStore';
import { useServices } from '../../../core/services';
import { RichText, useTranslation } from '../../../text';
import { ProjectDangerDialogStore } from '../../model/dialogStores';
import type { Project } from '../../model/project';
import { ProjectDataRevisionStore } from '../../model/revisionStores';
import { deleteLocalProject } from '../hooks/projectOperations';
import { RemovalDialog } from './RemovalDialog';

/** Deletes a project from this device, or disconnects it; `ProjectDangerDialogStore` opens it from anywhere. */
export function ProjectDangerDialog() {
  const { mode, project } = ProjectDangerDialogStore();
  return mode && project && <OpenDangerDialog key={`${mode} ${project.id}`} mode={mode} project={project} />;
}

interface OpenDangerDialogProps {
  mode: 'unlink' | 'delete';
  project: Project;
}

function OpenDangerDialog({ mode, project }: OpenDangerDialogProps) {
  const { t } = useTranslation();
  const services = useServices();
  const { close } = ProjectDangerDialogStore();

  const run = async () => {
    if (mode === 'delete') return deleteLocalProject(services, { projectId: project.id });
    if (!services.projectConnection) throw new Error('Local connection is unavailable.');
    return services.projectConnection.unlinkLocal(project.id);
  };

  const confirm = async () => {
    await run();
    ProjectDataRevisionStore.getState().bump();
    const { route, goHome } = NavigationStore.getState();
    if ('projectId' in route && route.projectId === project.id) goHome();
    close();
  };

  return (
    <RemovalDialog
      title={t(mode === 'unlink' ? 'actions.unlinkLocal' : 'actions.deleteLocalFiles')}
      onConfirm={confirm}
      onClose={close}
      message={
        mode === 'unlink' ? (
          t('actions.unlinkLocalConfirm', { name: project.name })
        ) : (
          <DeleteMessage project={project} />
        )
      }
    />
  );
}

function DeleteMessage({ project: { name, storageMode, managedRoot, quorvelRootPath } }: { project: Project }) {
  const { t } = useTranslation();
  return (
    <div className="flex flex-col gap-3 [&_strong]:text-ink">
      <p>
        <RichText textKey="actions.projectDeleteConfirm" values={{ name }} />
      </p>
      {storageMode === 'local' && managedRoot && (
        <p className="text-danger">
          {quorvelRootPath ? (
            <RichText textKey="actions.localFolderWarnPath" values={{ path: quorvelRootPath }} />
          ) : (
            t('actions.localFolderWarn')
          )}
        </p>
      )}
      <p className="text-danger">{t('actions.cannotBeUndone')}</p>
    </div>
  );
}
