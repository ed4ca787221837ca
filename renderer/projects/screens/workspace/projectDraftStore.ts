import { createDraftStore } from '../../../core/createAccountStore';
import type { ProjectDetails } from '../hooks/projectDetails';

interface ProjectDraftState {
  /** By project id. */
  drafts: Readonly<Record<string, ProjectDetails | undefined>>;
  /** null forgets the draft. */
  keep(projectId: string, details: ProjectDetails | null): void;
}

/** What people have typed about a project and not saved yet: it is there when they come back to its settings. */
export const projectDraftStore = createDraftStore<ProjectDraftState>(
  (set) => ({
    drafts: {},
    keep: (projectId, details) => set(({ drafts }) => ({ drafts: { ...drafts, [projectId]: details ?? undefined } })),
  }),
  ({ drafts }) => Object.values(drafts).some(Boolean),
);
