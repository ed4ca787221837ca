import type { ProjectPluginContext } from '../../plugins/workspaces/projectPluginContext';
import { safeFileName } from '../../projects/model/files/fileNames';
import { joinPath } from '../../projects/model/files/paths';
import { localRoot, type Project } from '../../projects/model/project';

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

/** The folder that the application makes for the code of a project; null for a project without a place on the disk. */
export function defaultCodeRoot(project: Project | null | undefined): string | null {
  const root = project && localRoot(project)?.trim();
  return root ? joinPath(root, 'code-editor') : null;
}
