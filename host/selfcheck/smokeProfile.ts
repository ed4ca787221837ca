import { mkdirSync, realpathSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, isAbsolute, join, relative } from 'node:path';
import type { Shell } from '../shell/shell';

/**
 * Moves the profile into the self-check folder that `QUORVEL_SMOKE_TEST_DIR` names and answers that folder; null, and
 * nothing moved, in a normal start.
 */
export function configureSmokeProfile(
  shell: Pick<Shell, 'userDataDir'>,
  env: NodeJS.ProcessEnv = process.env,
): string | null {
  if (!env.QUORVEL_SMOKE_TEST_DIR) return null;
  const folder = realpathSync.native(env.QUORVEL_SMOKE_TEST_DIR);
  const below = relative(realpathSync.native(tmpdir()), folder);
  if (below.startsWith('..') || isAbsolute(below) || !basename(folder).startsWith('quorvel-smoke-')) {
    throw new Error('Smoke profile must be an quorvel-smoke-* directory inside the OS temporary directory.');
  }
  const userDataDir = join(folder, 'user-data');
  mkdirSync(userDataDir, { recursive: true });
  shell.userDataDir = userDataDir;
  return folder;
}
