import { LimitedRuns } from '../../projects/model/files/limitedRuns';
import { SKIPPED_PROJECT_DIRS, SKIPPED_ROOT_FILES } from '../model/codePaths';
import type { ExplorerFileSystem } from '../model/codeServices';
import { byWorth, worthMost } from './fileWorth';

const LIMITS = { maxDepth: 6, maxEntriesPerDir: 400, maxFiles: 2000 };
/** Concurrent reads: with more, other file operations would wait for their turn. */
const AT_ONCE = 8;

/**
 * Lists the files of a code folder by their paths from it: first those that tell most of the code, and among these those that
 * lie higher up, so that the limits cut off what is missed least. `truncated` says that there are more.
 */
export async function walkProjectFiles(
  fs: Pick<ExplorerFileSystem, 'listDir'>,
  root: string,
  limits: Partial<typeof LIMITS> = {},
): Promise<{ paths: string[]; truncated: boolean }> {
  const { maxDepth, maxEntriesPerDir, maxFiles } = { ...LIMITS, ...limits };
  const runs = new LimitedRuns(AT_ONCE);
  const found: string[] = [];
  let truncated = false;
  let level = [{ path: root, prefix: '' }];
  for (let depth = 0; level.length > 0 && depth < maxDepth; depth += 1) {
    // A folder that nobody may read has nothing to tell.
    const listings = await Promise.all(level.map(({ path }) => runs.run(() => fs.listDir(path)).catch(() => [])));
    const below: typeof level = [];
    for (const [place, entries] of listings.entries()) {
      const { prefix = '' } = level[place] ?? {};
      if (entries.length > maxEntriesPerDir) truncated = true;
      for (const { name, path, kind } of worthMost(entries, maxEntriesPerDir)) {
        if (kind === 'directory') {
          if (!SKIPPED_PROJECT_DIRS.has(name)) below.push({ path, prefix: `${prefix}${name}/` });
        } else if (depth > 0 || !SKIPPED_ROOT_FILES.has(name)) {
          found.push(prefix + name);
        }
      }
    }
    level = below;
  }
  const paths = byWorth(found, (path) => path).slice(0, maxFiles);
  return { paths, truncated: truncated || level.length > 0 || paths.length < found.length };
}
