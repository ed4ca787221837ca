import { LimitedRuns } from '../../projects/model/files/limitedRuns';
import { SKIPPED_PROJECT_DIRS, SKIPPED_ROOT_FILES } from '../model/codePaths';
import type { ExplorerFileSystem } from '../model/codeServices';
import type { ExplorerNode } from '../model/explorerNode';
import { sortExplorerNodes } from './explorerTree';

const MAX_DEPTH = 6;
const MAX_ENTRIES = 400;
/** So many folders are asked for at a time: other file operations find their turn between them. */
const AT_ONCE = 8;

/**
 * Reads what lies below a folder, without the contents of files. A folder inside that can't be read is shown empty: one
 * closed door doesn't hide the house.
 */
export function loadProjectTree(
  fs: Pick<ExplorerFileSystem, 'listDir'>,
  root: string,
  rootName: string,
): Promise<ExplorerNode> {
  const runs = new LimitedRuns(AT_ONCE);

  const load = async (path: string, name: string, depth: number): Promise<ExplorerNode> => {
    if (depth >= MAX_DEPTH) return { id: path, name, kind: 'folder', children: [] };
    const listed = runs.run(() => fs.listDir(path));
    const entries = await (depth === 0 ? listed : listed.catch(() => []));
    const children = entries.slice(0, MAX_ENTRIES).flatMap((entry): (ExplorerNode | Promise<ExplorerNode>)[] => {
      if (entry.kind === 'directory') {
        return SKIPPED_PROJECT_DIRS.has(entry.name) ? [] : [load(entry.path, entry.name, depth + 1)];
      }
      if (depth === 0 && SKIPPED_ROOT_FILES.has(entry.name)) return [];
      return [{ id: entry.path, name: entry.name, kind: 'file' }];
    });
    return { id: path, name, kind: 'folder', children: sortExplorerNodes(await Promise.all(children)) };
  };

  return load(root, rootName, 0);
}
