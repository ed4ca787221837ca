import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

/**
 * The environment for a shell on a terminal, which speaks UTF-8. Under a locale without it, or one that isn't installed,
 * shells drop what people type in other alphabets.
 */
export async function utf8Environment(env: NodeJS.ProcessEnv): Promise<NodeJS.ProcessEnv> {
  try {
    const { stdout } = await promisify(execFile)('locale', ['charmap'], { env, timeout: 2_000 });
    if (/^utf-?8$/i.test(stdout.trim())) return env;
  } catch {
    // `locale` is missing or has failed: the system's own settings stay.
    return env;
  }
  const { LC_ALL: _all, LC_CTYPE: _characters, ...rest } = env;
  return { ...rest, LC_CTYPE: process.platform === 'darwin' ? 'UTF-8' : 'C.UTF-8' };
}
