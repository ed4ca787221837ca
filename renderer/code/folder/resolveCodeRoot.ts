import type { ProjectPluginContext } from '../../plugins/workspaces/projectPluginContext';
import { safeFileName } from '../../projects/model/files/fileNames';
import { joinPath } from '../../projects/model/files/paths';
import { localRoot, type Project } from '../../projects/model/project';
import { relativeCodePath } from '../model/codePaths';

/** Where the files of a code plugin lie; a path that isn't absolute stands for a folder that lives in the page only. */
export function resolveCodeRoot(
  project: Project | null | undefined,
  { pluginType, name, legacyCodeSource }: Pick<ProjectPluginContext, 'pluginType' | 'name' | 'legacyCodeSource'>,
): string {
  const linked = legacyCodeSource?.kind === 'linked_folder' ? legacyCodeSource.path : null;
  return (
    project?.codeSourceRoots[pluginType]?.trim() ||
    linked?.trim() ||
    defaultCodeRoot(project) ||
    `~/dev/${safeFileName(name, 'project')}`
  );
}

/** What a code folder is called by things that shall be found again after its project has moved. */
export function codeRootName(project: Project | null | undefined, codeRoot: string): string {
  const root = project && localRoot(project)?.trim();
  return (root && relativeCodePath(root, codeRoot)) || codeRoot;
}

/** The folder that the application makes for the code of a project; null for a project without a place on the disk. */
export function defaultCodeRoot(project: Project | null | undefined): string | null {
  const root = project && localRoot(project)?.trim();
  return root ? joinPath(root, 'code-editor') : null;
}
