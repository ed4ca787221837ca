import { mkdirSync } from 'node:fs';
import { tmpdir, userInfo } from 'node:os';
import { join } from 'node:path';

/** A home without shell profiles, for tests that open shells: people's own profile may take long, or never end. */
export function emptyHome() {
  const home = join(tmpdir(), `quorvel-home-${userInfo().username}`);
  mkdirSync(home, { recursive: true, mode: 0o700 });
  return home;
}
