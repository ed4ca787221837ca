import { useState } from 'react';
import { NavigationStore } from '../../../app/core/routes/navigationStore';
import { useServices } from '../../../app/core/services';
import { ConfirmDialog } from '../../../app/ui';
import { RichText, useTranslation } from '../../../text';
import { ProjectDangerDialogStore } from '../../model/dialogStores';
import type { Project } from '../../model/project';
import { ProjectDataRevisionStore } from '../../model/revisionStores';
import { deleteLocalProject } from '../hooks/projectOperations';
import { useFailureText } from '../hooks/useFailureText';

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
  const failureText = useFailureText();
  const { close } = ProjectDangerDialogStore();
  const [busy, setBusy] = useState(false);
  const title = mode === 'unlink' ? t('actions.unlinkLocal') : t('actions.deleteLocalFiles');

  const run = async () => {
    if (mode === 'delete') return deleteLocalProject(services, { projectId: project.id });
    if (!services.projectConnection) throw new Error('Local connection is unavailable.');
    return services.projectConnection.unlinkLocal(project.id);
  };

  const confirm = async () => {
    setBusy(true);
    try {
      await run();
      ProjectDataRevisionStore.getState().bump();
      const { route, goHome } = NavigationStore.getState();
      if ('projectId' in route && route.projectId === project.id) goHome();
      close();
    } catch (failure) {
      throw new Error(failureText(failure));
    } finally {
      setBusy(false);
    }
  };

  return (
    <ConfirmDialog
      open
      tone="danger"
      title={title}
      confirmLabel={title}
      busy={busy}
      onConfirm={confirm}
      onCancel={close}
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
