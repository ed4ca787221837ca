import { existsSync } from 'node:fs';
import { join } from 'node:path';

/** Git's bash on Windows, below the first of these folders that holds it. An unset variable names no folder. */
export const findGitBash = (programFolders: readonly (string | undefined)[]): string | undefined =>
  programFolders
    .flatMap((folder) => (folder ? join(folder, 'Git', 'bin', 'bash.exe') : []))
    .find((program) => existsSync(program));
