import type { ProjectPluginContext } from '../../plugins/workspaces/projectPluginContext';
import type { Project } from '../../projects/model/project';

/** Where the files of a code plugin lie; a path that isn't absolute stands for a folder that lives in the page only. */
export function resolveCodeRoot(_project: Project | null, _channel: ProjectPluginContext): string {
  throw new Error('Not built yet.');
}
