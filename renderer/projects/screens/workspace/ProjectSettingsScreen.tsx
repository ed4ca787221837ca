import { useId } from 'react';
import { useServices } from '../../../core/services';
import { useTranslation, useUiText } from '../../../text';
import { Button, FailureState } from '../../../ui';
import { ProjectDangerDialogStore } from '../../model/dialogStores';
import type { Project } from '../../model/project';
import { ProjectSettingsPage } from './ProjectSettingsPage';
import { SettingsSection } from './SettingsSection';
import { useProjectSettings } from './useProjectSettings';

export function ProjectSettingsScreen({ project }: { project: Project }) {
  const { t } = useTranslation();
  const text = useUiText();
  const { projectConnection } = useServices();
  const settings = useProjectSettings(project);
  const { busy, failure, isBehind } = settings;
  const openDangerDialog = ProjectDangerDialogStore.getState().open;

  return (
    <ProjectSettingsPage
      initial={{ name: project.name, description: project.description }}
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
      extension={<AutoSaveRow checked={settings.autoSaveResults} onChange={settings.setAutoSaveResults} />}
      feedback={
        (failure !== null || isBehind) && (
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

interface AutoSaveRowProps {
  checked: boolean;
  onChange: (checked: boolean) => void;
}

function AutoSaveRow({ checked, onChange }: AutoSaveRowProps) {
  const text = useUiText();
  const id = useId();
  return (
    <div className="flex items-center justify-between gap-4">
      <div className="min-w-0">
        <label htmlFor={id} className="text-label font-bold">
          {text('Automatically save results')}
        </label>
        <p id={`${id}-hint`} className="text-caption text-subtle">
          {text('Save completed files in the project folder. History is always kept.')}
        </p>
      </div>
      <input
        id={id}
        type="checkbox"
        aria-describedby={`${id}-hint`}
        checked={checked}
        onChange={({ target }) => onChange(target.checked)}
      />
    </div>
  );
}
