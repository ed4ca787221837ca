import type { Artifact } from './artifact';
import type { PluginDefinition } from './pluginDefinition';
import type { Project } from './project';
import type { JsonMap, OutputKind } from './recordValues';
import type { WorkChannel } from './workChannel';

/** Keeps the server's side of local projects in step. Only a refused access throws; other failures are logged. */
export interface ProjectSync {
  /** The project's id on the server, where it is created when it isn't there yet; null when that failed. */
  ensureProjectLinked(projectId: string): Promise<number | null>;
  /**
   * For a project that the server doesn't know any more under the id it was linked to. Where the account's list of projects
   * lacks it too, the project is created there again and its old work channels are forgotten. Gives the id that it has
   * now; null when there is no other.
   */
  linkAnew(projectId: string, unknownId: number): Promise<number | null>;
  /** Sends name and description; whether the server took them. Never throws. */
  syncRemoteProjectDetails(projectId: string): Promise<boolean>;
  renameRemoteChannel(channel: WorkChannel, name: string): Promise<void>;
  /** The server project that the channel belongs under. */
  remoteParentIdFor(channel: WorkChannel): Promise<number | undefined>;
}

/** A server project that can be imported. */
export interface RemoteProjectSummary {
  remoteProjectId: number;
  name: string;
  folderCount: number;
  channelCount: number;
  /** The local project that holds it already. */
  alreadyImportedAs: string | null;
  /** An earlier import left something that must be cleaned up first. */
  recoveryRequired?: boolean;
}

export interface ImportResult {
  project: Project;
  importedFolders: number;
  importedChannels: number;
  skippedChannels: number;
}

export interface ProjectImport {
  listRemoteProjects(): Promise<RemoteProjectSummary[]>;
  retryCleanup(remoteProjectId: number): Promise<void>;
  importProject(remoteProjectId: number, parentFolder: string): Promise<ImportResult>;
}

export interface ProjectConnection {
  /** Takes the project out of the application and its server links out of its files. The folder stays. */
  unlinkLocal(projectId: string): Promise<void>;
  deleteRemote(remoteProjectId: number): Promise<void>;
}

/**
 * Why a project of the list can't be opened: its folder was moved or deleted, or its disk isn't there; or a disconnect was
 * interrupted and can't be undone now.
 */
export type ProjectObstacle = 'folder-missing' | 'disconnect-unsettled';

/** Adds a folder that the user picks; null when the dialog is dismissed. */
export type OpenProjectFolder = () => Promise<Project | null>;

/** Adds the folder of a server project that people have brought along in or as the given one; null where there is none. */
export type OpenCarriedFolder = (
  remoteProjectId: number,
  parentFolder: string,
  projectName: string,
) => Promise<Project | null>;

/** The folders of the local projects. */
export interface ProjectFolders {
  /** null for a project that can be opened. */
  findObstacle(projectId: string): Promise<ProjectObstacle | null>;
  /** Takes the project out of the list. Nothing else changes, neither on disk nor on the server. */
  removeFromList(projectId: string): Promise<void>;
}

/** The uploaded covers, at most one for each project. */
export interface ProjectCovers {
  /** Refuses a file that is no fitting image; gives the new cover's id. */
  storeFromFile(projectId: string, file: File): Promise<string>;
  /** An address for an image element. */
  resolveUrl(coverId: string): string | null;
  remove(coverId: string): void;
  removeByProject(projectId: string): void;
}

/** A file that a plugin keeps in the project. */
export interface ProjectArtifactItem {
  id: string;
  name: string;
  category: 'model3d' | 'image' | 'audio' | 'code' | 'document';
  sizeBytes: number;
  sizeLabel: string;
  sourcePath: string;
  pluginName: string;
  /** The plugin's folder below the project's root. */
  diskPath: string;
}

export interface ProjectArtifacts {
  listArtifacts(project: Project, options?: { excludePluginType?: string }): Promise<ProjectArtifactItem[]>;
}

/** The folder of the project's results, or one that the user chose. */
export type PersistDestination = { kind: 'plugin' } | { kind: 'custom'; dir?: string };

export interface PersistArtifactRequest {
  project: Project;
  plugin: PluginDefinition;
  fieldKey: string;
  label: string;
  kind: OutputKind;
  /** Where the output can be fetched; may be empty. */
  sourceUrl: string;
  /** The same file on this computer, where it is there already. */
  sourcePath?: string;
  /** The file's text, when the caller has it. */
  textContents?: string;
  metadata?: JsonMap;
  fileName: string;
  destination: PersistDestination;
}

export interface PersistArtifactResult {
  artifact: Artifact;
  /** null when no file was written. */
  writtenPath: string | null;
}

export interface PersistCoordinator {
  /** Writes the output into the destination under a free name, and records it. */
  persistArtifact(request: PersistArtifactRequest): Promise<PersistArtifactResult>;
}
