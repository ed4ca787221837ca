import { SKIPPED_PROJECT_DIRS, SKIPPED_ROOT_FILES } from '../model/codePaths';
import type { ExplorerFileSystem } from '../model/codeServices';

const LIMITS = { maxDepth: 6, maxEntriesPerDir: 400, maxFiles: 2000 };

/** Lists the files of a code folder by their paths from it. `truncated` says that there are more. */
export async function walkProjectFiles(
  fs: Pick<ExplorerFileSystem, 'listDir'>,
  root: string,
  limits: Partial<typeof LIMITS> = {},
): Promise<{ paths: string[]; truncated: boolean }> {
  const { maxDepth, maxEntriesPerDir, maxFiles } = { ...LIMITS, ...limits };
  const paths: string[] = [];
  let truncated = false;

  const visit = async (folder: string, prefix: string, depth: number): Promise<void> => {
    if (depth >= maxDepth) {
      truncated = true;
      return;
    }
    // A folder that nobody may read has nothing to tell.
    const entries = await fs.listDir(folder).catch(() => []);
    if (entries.length > maxEntriesPerDir) truncated = true;
    for (const { name, path, kind } of entries.slice(0, maxEntriesPerDir)) {
      if (paths.length >= maxFiles) {
        truncated = true;
        return;
      }
      if (kind === 'directory') {
        if (!SKIPPED_PROJECT_DIRS.has(name)) await visit(path, `${prefix}${name}/`, depth + 1);
      } else if (depth > 0 || !SKIPPED_ROOT_FILES.has(name)) {
        paths.push(prefix + name);
      }
    }
  };

  await visit(root, '', 0);
  return { paths, truncated };
}
