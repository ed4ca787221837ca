import { type ReactNode, useId } from 'react';
import { useServices } from '../../../core/services';
import { useTranslation, useUiText } from '../../../text';
import { Button, classNames, FailureState, SuccessText } from '../../../ui';
import { ProjectDangerDialogStore } from '../../model/dialogStores';
import type { Project } from '../../model/project';
import { ProjectSettingsPage } from './ProjectSettingsPage';
import { useProjectSettings } from './useProjectSettings';

export function ProjectSettingsScreen({ project }: { project: Project }) {
  const { t } = useTranslation();
  const text = useUiText();
  const { projectConnection } = useServices();
  const settings = useProjectSettings(project);
  const { busy, failure, isBehind } = settings;
  const openDangerDialog = ProjectDangerDialogStore.getState().open;
  const autoSaveId = useId();

  return (
    <ProjectSettingsPage
      details={settings.details}
      onChange={settings.keepDraft}
      labels={{
        title: text('Project settings'),
        subtitle: text('Manage project details and result storage.'),
        name: text('Project name'),
        description: text('Description'),
        save: text('Save'),
        saving: text('Saving'),
      }}
      save={settings.save}
      externalBusy={busy}
      extension={
        <div className="flex items-center justify-between gap-4">
          <div className="min-w-0">
            <label htmlFor={autoSaveId} className="text-label font-bold">
              {text('Automatically save results')}
            </label>
            <p id={`${autoSaveId}-hint`} className="text-caption text-subtle">
              {text('Save completed files in the project folder. History is always kept.')}
            </p>
          </div>
          <input
            id={autoSaveId}
            type="checkbox"
            aria-describedby={`${autoSaveId}-hint`}
            checked={settings.autoSaveResults}
            onChange={({ target }) => settings.setAutoSaveResults(target.checked)}
          />
        </div>
      }
      feedback={
        failure === null && !isBehind ? (
          <div role="status" className="self-end">
            {settings.isSaved && <SuccessText>{t('common.saved')}</SuccessText>}
          </div>
        ) : (
          <FailureState
            layout="inline"
            message={failure ?? text('Saved on this device, but not on the server. Check the connection and retry.')}
            retryLabel={text('Retry server sync')}
            onRetry={isBehind ? () => void settings.retrySync() : undefined}
            busy={busy}
          />
        )
      }
      actions={
        <>
          {projectConnection && project.storageMode === 'local' && (
            <SettingsSection title={t('actions.unlinkLocal')} description={t('projectSettings.dangerHint')}>
              <Button
                variant="subtle"
                aria-label={t('actions.unlinkLocal')}
                onClick={() => openDangerDialog('unlink', project)}
              >
                {text('Disconnect')}
              </Button>
            </SettingsSection>
          )}
          <SettingsSection
            danger
            title={text('Delete local files')}
            description={text("Delete this project's data from this device.")}
          >
            <Button variant="danger" onClick={() => openDangerDialog('delete', project)}>
              {text('Delete')}
            </Button>
          </SettingsSection>
        </>
      }
    />
  );
}

interface SettingsSectionProps {
  title: string;
  description: string;
  /** For what can't be taken back. */
  danger?: boolean;
  /** The section's control. */
  children: ReactNode;
}

function SettingsSection({ title, description, danger = false, children }: SettingsSectionProps) {
  return (
    <section className={classNames('quorvel-panel flex flex-wrap items-center gap-4', danger && 'border-danger/35')}>
      <div className="min-w-0 flex-1 basis-60">
        <h2 className={classNames('quorvel-section-title', danger && 'text-danger')}>{title}</h2>
        <p className="text-muted">{description}</p>
      </div>
      {children}
    </section>
  );
}
