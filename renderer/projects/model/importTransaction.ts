import type { Project } from './project';
import type { FolderRepository, WorkChannelRepository } from './repositories';

/** The new project while it is being filled. What is saved here lies beside its final place until the import is done. */
export interface StagedProject {
  project: Project;
  folders: FolderRepository;
  workChannels: WorkChannelRepository;
}

export interface ImportOptions {
  /** The account that will own the project's server link. */
  accountId?: string;
  /** The project's own. The next change of its details is sent with it, and would empty the server's otherwise. */
  description?: string;
  /** Throws when the import must stop. */
  assertActive?: () => void;
}

/** Makes a local project of a server project, whole or not at all, also when the application ends in the middle. */
export interface ImportTransaction {
  run<T>(
    remoteProjectId: number,
    parentFolder: string,
    projectName: string,
    fill: (staged: StagedProject) => Promise<T>,
    options?: ImportOptions,
  ): Promise<T>;
  /** Removes what an interrupted import left; rejects when that needs the user's hand. */
  retryCleanup(remoteProjectId: number): Promise<void>;
  /** Cleans up after every interrupted import; gives the server projects for which it failed. */
  recoveries(): Promise<Set<number>>;
  /** Whether an import of the server project runs or has left something behind. */
  hasImportRecord(remoteProjectId: number): Promise<boolean>;
}
