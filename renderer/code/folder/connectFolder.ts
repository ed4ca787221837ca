// Gives code a place on the disk: a plugin another folder for its code, or a project a folder of its own.
import type { AppServices } from '../../core/services';
import { comparablePath } from '../../projects/model/files/paths';
import { holdsProjectRecord } from '../../projects/model/files/projectFolder';
import { type Project, withCodeSourceRoot } from '../../projects/model/project';
import { touched } from '../../projects/model/recordValues';
import { lookAt } from './prepareCodeRoot';

type Services = Pick<AppServices, 'projects' | 'scopedFs'>;

async function findProject({ projects }: Services, projectId: string): Promise<Project> {
  const project = await projects.getById(projectId);
  if (!project) throw new Error('The project could not be loaded.');
  return project;
}

/** From now on the plugin's code lies in this folder. */
export async function switchCodeFolder(
  services: Services,
  { projectId, pluginType, rootPath }: { projectId: string; pluginType: string; rootPath: string },
): Promise<void> {
  const folder = rootPath.trim();
  if (folder === '') throw new Error('A code folder is required.');
  const project = await findProject(services, projectId);
  if (!(await lookAt(services.scopedFs, folder)).isDirectory) {
    throw new Error('The selected code folder no longer exists.');
  }
  await services.projects.save(withCodeSourceRoot(project, pluginType, folder));
}

/** Makes a project without a place on the disk a local one. Gives the project as it was saved. */
export async function connectProjectFolder(
  services: Services,
  { projectId, rootPath }: { projectId: string; rootPath: string },
): Promise<Project> {
  const folder = rootPath.trim();
  if (folder === '') throw new Error('A project folder is required.');
  const project = await findProject(services, projectId);
  const usesFolder = ({ quorvelRootPath = '' }: Project) => comparablePath(quorvelRootPath) === comparablePath(folder);
  if (project.storageMode === 'local' && usesFolder(project)) return project;

  const others = await services.projects.list({ includeUnreachable: true });
  if (others.some((other) => other.id !== projectId && usesFolder(other))) {
    throw new Error('This folder is already connected to another project.');
  }
  await services.scopedFs.registerProjectRoot(folder);
  if (await holdsProjectRecord(services.scopedFs, folder)) {
    throw new Error('This folder already contains an QUORVEL project.');
  }
  return services.projects.save({
    ...project,
    storageMode: 'local',
    quorvelRootPath: folder,
    managedRoot: false,
    audit: touched(project.audit),
  });
}
