import { createDraftStore } from '../../../core/createAccountStore';
import type { ProjectDetails } from '../hooks/projectDetails';

interface ProjectDraft extends ProjectDetails {
  autoSaveResults: boolean;
}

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
export const projectDraftStore = createDraftStore<ProjectDraftState>(
  (set) => ({
    drafts: {},
    keep: (projectId, draft) => set(({ drafts }) => ({ drafts: { ...drafts, [projectId]: draft ?? undefined } })),
    behind: {},
    noteBehind: (projectId, isBehind) => set(({ behind }) => ({ behind: { ...behind, [projectId]: isBehind } })),
  }),
  ({ drafts }) => Object.values(drafts).some(Boolean),
);
