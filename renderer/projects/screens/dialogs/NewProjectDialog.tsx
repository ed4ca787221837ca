import { useId, useState } from 'react';
import { NavigationStore } from '../../../core/routes/navigationStore';
import { useServices } from '../../../core/services';
import { useTranslation, useUiText } from '../../../text';
import { Button, FormModal, FormStack } from '../../../ui';
import { validateCoverFile } from '../../covers/projectCoverStore';
import { NewProjectDialogStore, PluginStartStore } from '../../model/dialogStores';
import type { Project } from '../../model/project';
import { DEFAULT_COVER_KEY } from '../../model/projectCovers';
import { ProjectDataRevisionStore } from '../../model/revisionStores';
import { ProjectDetailsFields } from '../hooks/ProjectDetailsFields';
import type { ProjectDetails } from '../hooks/projectDetails';
import {
  createProjectAndLink,
  type NewProjectInput,
  ProjectServerCreationError,
  setProjectCoverImage,
  updateProjectDetails,
} from '../hooks/projectOperations';
import { useProjectDetailsSubmit } from '../hooks/useProjectDetailsSubmit';
import { ProjectCoverPicker } from './ProjectCoverPicker';
import { ProjectLocationField } from './ProjectLocationField';
import { freeProjectFolder, type ProjectPlace } from './projectPlace';

/** Creates a project and opens it; `NewProjectDialogStore` opens the dialog from anywhere. */
export function NewProjectDialog() {
  const isOpen = NewProjectDialogStore((state) => state.isOpen);
  // Its own component, so that every new project starts with an empty form.
  return isOpen && <OpenNewProjectDialog />;
}

function OpenNewProjectDialog() {
  const { t } = useTranslation();
  const text = useUiText();
  const services = useServices();
  const hasFolders = services.capabilities.localProjects;
  const [details, setDetails] = useState<ProjectDetails>({ name: '', description: '' });
  const [place, setPlace] = useState<ProjectPlace | null>(null);
  const [autoSaveResults, setAutoSaveResults] = useState(true);
  const [coverKey, setCoverKey] = useState<string>(DEFAULT_COVER_KEY);
  const [cover, setCover] = useState<{ file: File; previewUrl: string } | null>(null);
  // Set once there is a project: from then on only its cover can have failed.
  const [created, setCreated] = useState<Project | null>(null);

  const create = async ({ name, description }: ProjectDetails): Promise<Project> => {
    if (cover) validateCoverFile(cover.file);
    const input: NewProjectInput = {
      name,
      description,
      coverKey,
      storageMode: hasFolders ? 'local' : 'cloud',
      quorvelRootPath: place ? await freeProjectFolder(services.scopedFs, place, name) : undefined,
      autoSaveResults,
      installedPluginCategories: [],
    };
    return createProjectAndLink(services, input);
  };

  const saveCover = async ({ id: projectId, coverKey: savedKey }: Project): Promise<void> => {
    // After a failure the user may have chosen another gradient.
    if (coverKey !== savedKey) await updateProjectDetails(services, { projectId, coverKey });
    if (cover) await setProjectCoverImage(services, { projectId, file: cover.file });
  };

  const make = async (details: ProjectDetails): Promise<Project> => {
    const project = created ?? (await create(details));
    setCreated(project);
    await saveCover(project);
    return project;
  };

  const { submit, busy, error, reset } = useProjectDetailsSubmit(async (valid, isMounted) => {
    try {
      // Also after a failure: lists may have shown what is gone again.
      const project = await make(valid).finally(ProjectDataRevisionStore.getState().bump);
      if (isMounted()) openCreated(project.id);
    } catch (failure) {
      if (failure instanceof ProjectServerCreationError) throw new Error(t('newProject.serverCreateFailed'));
      throw failure instanceof Error ? failure : new Error(t('newProject.createFailed'));
    }
  });

  const changeCover = (next: typeof cover) => {
    // The error may have been about the previous cover.
    reset();
    setCover(next);
  };

  const close = () => {
    PluginStartStore.getState().cancelPendingProjectCreation();
    NewProjectDialogStore.getState().close();
  };

  const formId = useId();
  const isSettled = busy || created !== null;
  const hasCoverLeft = !busy && created !== null && cover !== null;
  const isComplete = details.name.trim() !== '' && (!hasFolders || place !== null);
  return (
    <FormModal
      open
      onClose={close}
      busy={busy}
      title={t('newProject.title')}
      subtitle={t('newProject.subtitle')}
      footer={
        <>
          {(error !== null || hasCoverLeft) && (
            <div role="alert" className="basis-full pt-3 text-label">
              <p className="text-danger">{error}</p>
              {hasCoverLeft && (
                <p className="text-muted">
                  {text(
                    'The project was created, but its cover could not be saved. Choose another image, or remove it.',
                  )}
                </p>
              )}
            </div>
          )}
          <Button variant="ghost" disabled={busy} onClick={close}>
            {t('common.cancel')}
          </Button>
          <Button
            type="submit"
            form={formId}
            busy={busy}
            busyLabel={busy ? t('newProject.creating') : undefined}
            disabled={!isComplete}
          >
            {created ? t('projectCard.open', { name: created.name }) : t('newProject.create')}
          </Button>
        </>
      }
    >
      <form
        id={formId}
        onSubmit={(event) => {
          event.preventDefault();
          void submit(details);
        }}
      >
        <FormStack>
          <ProjectDetailsFields
            value={details}
            onChange={setDetails}
            labels={{
              name: t('newProject.nameLabel'),
              description: t('newProject.descLabel'),
              namePlaceholder: t('newProject.namePlaceholder'),
              descriptionPlaceholder: t('newProject.descPlaceholder'),
            }}
            disabled={isSettled}
          />
          {hasFolders && (
            <>
              <ProjectLocationField place={place} onChange={setPlace} projectName={details.name} disabled={isSettled} />
              <AutoSaveToggle isOn={autoSaveResults} onChange={setAutoSaveResults} disabled={isSettled} />
            </>
          )}
          <ProjectCoverPicker
            project={{ name: details.name }}
            coverKey={coverKey}
            onCoverKeyChange={setCoverKey}
            localPreviewUrl={cover?.previewUrl ?? null}
            onPickFile={(file) => changeCover({ file, previewUrl: URL.createObjectURL(file) })}
            onClearImage={() => changeCover(null)}
            previewHeight={100}
            disabled={busy}
          />
        </FormStack>
      </form>
    </FormModal>
  );
}

/** With the plugin that the project was created for, if there is one. */
function openCreated(projectId: string): void {
  const pluginType = PluginStartStore.getState().consumePendingProjectCreation();
  NewProjectDialogStore.getState().close();
  const { openProject, openProjectPlugin } = NavigationStore.getState();
  openProject(projectId);
  if (pluginType !== null) openProjectPlugin(projectId, pluginType);
}

interface AutoSaveToggleProps {
  isOn: boolean;
  onChange: (isOn: boolean) => void;
  disabled: boolean;
}

function AutoSaveToggle({ isOn, onChange, disabled }: AutoSaveToggleProps) {
  const { t } = useTranslation();
  const id = useId();
  return (
    <div className="flex items-center justify-between gap-4">
      <div id={id} className="min-w-0">
        <p className="text-label font-bold">{t('newProject.autoSave')}</p>
        <p className="text-caption text-subtle">{t('newProject.autoSaveDesc')}</p>
      </div>
      <Button
        size="sm"
        variant={isOn ? 'primary' : 'subtle'}
        aria-pressed={isOn}
        aria-describedby={id}
        disabled={disabled}
        onClick={() => onChange(!isOn)}
      >
        {isOn ? t('common.on') : t('common.off')}
      </Button>
    </div>
  );
}
