import { SKIPPED_PROJECT_DIRS, SKIPPED_ROOT_FILES } from '../model/codePaths';
import type { ExplorerFileSystem } from '../model/codeServices';
import type { ExplorerNode } from '../model/explorerNode';
import { sortExplorerNodes } from './explorerTree';

const MAX_DEPTH = 6;
const MAX_ENTRIES = 400;

/**
 * Reads what lies below a folder, without the contents of files. A folder inside that can't be read is shown empty: one
 * closed door doesn't hide the house.
 */
export async function loadProjectTree(
  fs: Pick<ExplorerFileSystem, 'listDir'>,
  path: string,
  name: string,
  depth = 0,
): Promise<ExplorerNode> {
  if (depth >= MAX_DEPTH) return { id: path, name, kind: 'folder', children: [] };
  const listed = fs.listDir(path);
  const entries = await (depth === 0 ? listed : listed.catch(() => []));
  const children: ExplorerNode[] = [];
  for (const entry of entries.slice(0, MAX_ENTRIES)) {
    if (entry.kind === 'directory') {
      if (SKIPPED_PROJECT_DIRS.has(entry.name)) continue;
      children.push(await loadProjectTree(fs, entry.path, entry.name, depth + 1));
    } else if (depth > 0 || !SKIPPED_ROOT_FILES.has(entry.name)) {
      children.push({ id: entry.path, name: entry.name, kind: 'file' });
    }
  }
  return { id: path, name, kind: 'folder', children: sortExplorerNodes(children) };
}
