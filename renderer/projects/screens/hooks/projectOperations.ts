// What the screens do with whole projects.
import type { AppServices } from '../../../core/services';
import { dropUnsavedCopies } from '../../../core/unsavedCopy';
import type { PluginCategory } from '../../model/pluginDefinition';
import {
  createProject,
  type Project,
  type ProjectDetailChanges,
  type ProjectSettings,
  withProjectDetails,
  withProjectSettings,
} from '../../model/project';
import { changeProject } from '../../model/projectChanges';
import type { ProjectSync } from '../../model/projectServices';

export class ProjectServerCreationError extends Error {
  override readonly name = 'ProjectServerCreationError';

  constructor() {
    super('Server project creation failed.');
  }
}

export interface NewProjectInput {
  name: string;
  description: string;
  coverKey: string;
  storageMode: Project['storageMode'];
  /** The folder of a local project. */
  quorvelRootPath?: string;
  autoSaveResults: boolean;
  installedPluginCategories: PluginCategory[];
}

/** Creates the project here and on the server, or nowhere. */
export async function createProjectAndLink(
  { projects, projectSync }: Pick<AppServices, 'projects' | 'projectSync'>,
  input: NewProjectInput,
): Promise<Project> {
  if (input.name.trim() === '') throw new Error('Project name is required.');
  if (input.storageMode === 'local' && !input.quorvelRootPath?.trim()) {
    throw new Error('A local project requires an QUORVEL folder location.');
  }
  const draft = await projects.save(createProject(input));
  if (!projectSync) return draft;
  try {
    return await linkDraft(projects, projectSync, draft.id);
  } catch (failure) {
    await removeDraft(projects, draft.id).catch((cause: unknown) => {
      const message = 'Project creation failed and its local draft could not be cleaned up.';
      throw new AggregateError([failure, cause], message, { cause });
    });
    throw failure;
  }
}

type Projects = AppServices['projects'];

async function linkDraft(projects: Projects, projectSync: ProjectSync, id: string): Promise<Project> {
  const remoteProjectId = await projectSync.ensureProjectLinked(id);
  const project = await projects.getById(id);
  if (remoteProjectId === null || project?.remoteProjectId !== remoteProjectId) throw new ProjectServerCreationError();
  return project;
}

/** Leaves a project that has got a link after all. */
async function removeDraft(projects: Projects, id: string): Promise<void> {
  const project = await projects.getById(id);
  if (!project) return;
  const { remoteConnectionAccess, remoteProjectId, cloudProjectId, pluginBindings } = project;
  const isLinked =
    remoteConnectionAccess || remoteProjectId || cloudProjectId || Object.keys(pluginBindings).length > 0;
  if (!isLinked) await projects.delete(id);
}

async function changeExisting(
  projects: Projects,
  projectId: string,
  change: (project: Project) => Project,
): Promise<Project> {
  const saved = await changeProject(projects, projectId, change);
  if (!saved) throw new Error('Project not found.');
  return saved;
}

interface UpdatedProject {
  project: Project;
  /** false: the change is on this device only. */
  remoteSynced: boolean;
}

export async function updateProjectDetails(
  { projects, projectSync }: Pick<AppServices, 'projects' | 'projectSync'>,
  { projectId, ...details }: ProjectDetailChanges & { projectId: string },
): Promise<UpdatedProject> {
  let concernsServer = false;
  const project = await changeExisting(projects, projectId, (stored) => {
    if (details.name?.trim() === '') throw new Error('Project name cannot be empty.');
    const changed = withProjectDetails(stored, details);
    concernsServer = changed.name !== stored.name || changed.description !== stored.description;
    return changed;
  });
  const remoteSynced = !concernsServer || !projectSync || (await projectSync.syncRemoteProjectDetails(projectId));
  return { project, remoteSynced };
}

export function updateProjectSettings(
  { projects }: Pick<AppServices, 'projects'>,
  { projectId, settings }: { projectId: string; settings: Partial<ProjectSettings> },
): Promise<Project> {
  return changeExisting(projects, projectId, (project) => withProjectSettings(project, settings));
}

/** The earlier cover stays when the file is refused. */
export async function setProjectCoverImage(
  { projects, projectCovers }: Pick<AppServices, 'projects' | 'projectCovers'>,
  { projectId, file }: { projectId: string; file: File },
): Promise<Project> {
  if (!(await projects.getById(projectId))) throw new Error('Project not found.');
  // A project has one uploaded cover: storing the new one replaces the earlier.
  const coverImageId = await projectCovers.storeFromFile(projectId, file);
  return changeExisting(projects, projectId, (project) => withProjectDetails(project, { coverImageId }));
}

export async function deleteLocalProject(
  { projects, projectCovers, unsavedWork }: Pick<AppServices, 'projects' | 'projectCovers' | 'unsavedWork'>,
  { projectId }: { projectId: string },
): Promise<void> {
  const project = await projects.getById(projectId);
  if (!project) throw new Error('Project not found.');
  await projects.delete(projectId);
  if (project.coverImageId) projectCovers.removeByProject(projectId);
  await dropUnsavedCopies(unsavedWork, projectId).catch(console.warn);
}
