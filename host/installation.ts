import { existsSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

interface Installation {
  packaged: boolean;
  version: string;
  /** Holds dist/ and resources/. */
  appDir: string;
  resourcesDir: string;
}

/** What kind of build runs from `programDir`: only packaging puts `packaged.json` beside the program. */
export function findInstallation(programDir: string): Installation {
  const packagedFile = join(programDir, 'packaged.json');
  const packaged = existsSync(packagedFile);
  // A source checkout runs from build/host/.
  const appDir = packaged ? dirname(programDir) : dirname(dirname(programDir));
  const versionFile = packaged ? packagedFile : join(appDir, 'package.json');
  const { version }: { version: string } = JSON.parse(readFileSync(versionFile, 'utf8'));
  return { packaged, version, appDir, resourcesDir: join(appDir, 'resources') };
}
