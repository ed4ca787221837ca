import { SKIPPED_PROJECT_DIRS, SKIPPED_ROOT_FILES } from '../model/codePaths';
import type { ExplorerFileSystem } from '../model/codeServices';

const LIMITS = { maxDepth: 6, maxEntriesPerDir: 400, maxFiles: 2000 };

/**
 * Lists the files of a code folder by their paths from it: those that lie higher up come first, so that the limits cut off
 * the deepest. `truncated` says that there are more.
 */
export async function walkProjectFiles(
  fs: Pick<ExplorerFileSystem, 'listDir'>,
  root: string,
  limits: Partial<typeof LIMITS> = {},
): Promise<{ paths: string[]; truncated: boolean }> {
  const { maxDepth, maxEntriesPerDir, maxFiles } = { ...LIMITS, ...limits };
  const paths: string[] = [];
  let truncated = false;
  let level = [{ path: root, prefix: '' }];
  for (let depth = 0; level.length > 0 && depth < maxDepth; depth += 1) {
    const below: typeof level = [];
    for (const folder of level) {
      // A folder that nobody may read has nothing to tell.
      const entries = await fs.listDir(folder.path).catch(() => []);
      if (entries.length > maxEntriesPerDir) truncated = true;
      const folders = entries.filter(({ kind }) => kind === 'directory');
      const files = entries.filter(
        ({ kind, name }) => kind !== 'directory' && !(depth === 0 && SKIPPED_ROOT_FILES.has(name)),
      );
      for (const { name } of files.slice(0, maxEntriesPerDir)) paths.push(folder.prefix + name);
      for (const { name, path } of folders.slice(0, Math.max(0, maxEntriesPerDir - files.length))) {
        if (!SKIPPED_PROJECT_DIRS.has(name)) below.push({ path, prefix: `${folder.prefix}${name}/` });
      }
      if (paths.length > maxFiles) return { paths: paths.slice(0, maxFiles), truncated: true };
    }
    level = below;
  }
  return { paths, truncated: truncated || level.length > 0 };
}
