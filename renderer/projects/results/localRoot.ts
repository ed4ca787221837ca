import type { Project } from '../model/project';

/** The folder that the project's results go into; null for a project without one. */
export function localRoot({ storageMode, quorvelRootPath }: Project): string | null {
  return storageMode === 'local' ? quorvelRootPath || null : null;
}
