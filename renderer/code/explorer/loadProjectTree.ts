import { LimitedRuns } from '../../projects/model/files/limitedRuns';
import { worthMost } from '../graph/fileWorth';
import { SKIPPED_PROJECT_DIRS, SKIPPED_ROOT_FILES } from '../model/codePaths';
import type { ExplorerFileSystem } from '../model/codeServices';
import type { ExplorerNode } from '../model/explorerNode';
import { sortExplorerNodes } from './explorerTree';

const MAX_DEPTH = 6;
const MAX_ENTRIES = 400;
/** Concurrent reads: with more, other file operations would wait for their turn. */
const AT_ONCE = 8;

type Folder = Pick<ExplorerNode, 'id' | 'name'>;

/**
 * Reads what lies below a folder, without the contents of files. The folder itself is read whole, and so are those that
 * somebody has opened; others only so deep and so far, and marked where something is missing. A folder inside that
 * can't be read is shown empty, and the rest as usual.
 */
export function loadProjectTree(
  fs: Pick<ExplorerFileSystem, 'listDir'>,
  root: Folder & { isCodeRoot?: boolean },
  wasOpened: (id: string) => boolean = () => false,
): Promise<ExplorerNode> {
  const runs = new LimitedRuns(AT_ONCE);

  const load = async ({ id, name }: Folder, depth: number): Promise<ExplorerNode> => {
    const folder = { id, name, kind: 'folder' as const };
    if (depth >= MAX_DEPTH) return { ...folder, isPartial: true, children: [] };
    const isRoot = id === root.id;
    const listed = runs.run(() => fs.listDir(id));
    const entries = await (isRoot ? listed : listed.catch(() => []));
    const isPartial = depth > 0 && entries.length > MAX_ENTRIES;
    const shown = (isPartial ? worthMost(entries, MAX_ENTRIES) : entries).filter(({ kind, name }) =>
      kind === 'directory'
        ? !SKIPPED_PROJECT_DIRS.has(name)
        : !(isRoot && root.isCodeRoot && SKIPPED_ROOT_FILES.has(name)),
    );
    let folders = 0;
    const children = shown.map(({ path, name, kind }): ExplorerNode | Promise<ExplorerNode> => {
      if (kind === 'file') return { id: path, name, kind };
      folders += 1;
      const below = wasOpened(path) ? 0 : folders > MAX_ENTRIES ? MAX_DEPTH : depth + 1;
      return load({ id: path, name }, below);
    });
    return { ...folder, ...(isPartial && { isPartial }), children: sortExplorerNodes(await Promise.all(children)) };
  };

  return load(root, 0);
}
