import { useState } from 'react';
import { createDraftStore } from '../../../core/createAccountStore';
import { useServices } from '../../../core/services';
import { SessionStore } from '../../../core/sessionStore';
import { failureText } from '../../../ui';
import type { Project } from '../../model/project';
import { ProjectDataRevisionStore } from '../../model/revisionStores';
import type { ProjectDetails } from '../hooks/projectDetails';
import { updateProjectDetails, updateProjectSettings } from '../hooks/projectOperations';
import type { SaveProjectDetails } from '../hooks/useProjectDetailsSubmit';

/** What was changed, and no more: the rest may be changed on another computer. */
type ProjectDraft = Partial<ProjectDetails & { autoSaveResults: boolean }>;

interface ProjectDraftState {
  /** By project id. */
  drafts: Readonly<Record<string, ProjectDraft | undefined>>;
  /** null forgets the draft. */
  keep(projectId: string, draft: ProjectDraft | null): void;
  /** By project id: whether the last change is on this device, but the server hasn't taken it. */
  behind: Readonly<Record<string, boolean>>;
  noteBehind(projectId: string, isBehind: boolean): void;
}

/**
 * What people have changed about a project and not saved yet, or the server hasn't taken: it is there when they come back
 * to its settings.
 */
const projectDraftStore = createDraftStore<ProjectDraftState>(
  (set) => ({
    drafts: {},
    keep: (projectId, draft) => set(({ drafts }) => ({ drafts: { ...drafts, [projectId]: draft ?? undefined } })),
    behind: {},
    noteBehind: (projectId, isBehind) => set(({ behind }) => ({ behind: { ...behind, [projectId]: isBehind } })),
  }),
  ({ drafts }) => Object.values(drafts).some(Boolean),
);

/** What the settings page of a project does, and how it went. */
export function useProjectSettings(given: Project) {
  const services = useServices();
  const [saved, setSaved] = useState(given);
  const [busy, setBusy] = useState(false);
  const [failure, setFailure] = useState<string | null>(null);
  const [isSaved, setIsSaved] = useState(false);

  // The given record is stale after a save, until the project has been read again.
  const project = saved.audit.updatedAt > given.audit.updatedAt ? saved : given;
  const projectId = project.id;
  const { keep, noteBehind } = projectDraftStore.getState();
  const isBehind = projectDraftStore(({ behind }) => behind[projectId] ?? false);
  const { sessionEpoch } = SessionStore.getState();
  const stored = {
    name: project.name,
    description: project.description,
    autoSaveResults: project.settings.autoSaveResults,
  };
  const draft = projectDraftStore(({ drafts }) => drafts[projectId]);
  const { name, description, autoSaveResults } = { ...stored, ...draft };
  const changesIn = (entered: ProjectDraft): ProjectDraft =>
    Object.fromEntries(
      Object.entries(entered).filter(([field, value]) => value !== stored[field as keyof typeof stored]),
    );

  const run = async (work: () => Promise<void>) => {
    if (busy) return;
    setBusy(true);
    setFailure(null);
    setIsSaved(false);
    try {
      await work();
    } catch (error) {
      setFailure(failureText(error));
      // The folder may have gone: the screen around the settings finds out.
      ProjectDataRevisionStore.getState().bump();
    } finally {
      setBusy(false);
    }
  };

  const noteSynced = (isSynced: boolean) => {
    // The next account has nothing to do with it.
    if (SessionStore.getState().sessionEpoch === sessionEpoch) noteBehind(projectId, !isSynced);
  };

  const pushAgain = async () => {
    noteSynced((await services.projectSync?.syncRemoteProjectDetails(projectId)) ?? true);
  };

  /** Also once the page has been left: other screens show the project too. */
  const noteSaved = (changed: Project) => {
    setSaved(changed);
    ProjectDataRevisionStore.getState().bump();
  };

  const save: SaveProjectDetails = ({ name, description }) =>
    run(async () => {
      const details = changesIn({ name, description });
      const isRenamed = Object.keys(details).length > 0;
      const isResaved = autoSaveResults !== project.settings.autoSaveResults;
      if (isRenamed) {
        const changed = await updateProjectDetails(services, { projectId, ...details });
        noteSynced(changed.remoteSynced);
        noteSaved(changed.project);
      } else if (isBehind) {
        await pushAgain();
      }
      if (isResaved) {
        noteSaved(await updateProjectSettings(services, { projectId, settings: { autoSaveResults } }));
      }
      keep(projectId, null);
      setIsSaved(isRenamed || isBehind || isResaved);
    });

  /** Keeps the form's changes for people who leave the page and come back. */
  const keepDraft = (entered: ProjectDraft) => {
    setIsSaved(false);
    const changes = changesIn({ ...draft, ...entered });
    keep(projectId, Object.keys(changes).length > 0 ? changes : null);
  };

  return {
    details: { name, description },
    keepDraft,
    save,
    retrySync: () => run(pushAgain),
    autoSaveResults,
    setAutoSaveResults: (chosen: boolean) => keepDraft({ autoSaveResults: chosen }),
    busy,
    failure,
    isSaved,
    /** The last change is on this device, but the server hasn't taken it. */
    isBehind,
  };
}
