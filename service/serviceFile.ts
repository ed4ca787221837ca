import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

/** The sources and the built program lie at different depths. */
function findServiceFolder(): string {
  let folder = dirname(fileURLToPath(import.meta.url));
  while (!existsSync(join(folder, 'service/art')) && folder !== dirname(folder)) folder = dirname(folder);
  return join(folder, 'service');
}

const folder = findServiceFolder();

/** Where a file of this folder lies that is read while the service runs. */
export const serviceFile = (path: string): string => join(folder, path);
