import { existsSync } from 'node:fs';
import { join } from 'node:path';

/** Git's bash on Windows, installed for everybody or for one person only. An unset variable names no folder. */
export function findGitBash({ ProgramFiles, LOCALAPPDATA, ...env }: NodeJS.ProcessEnv): string | undefined {
  const programFolders = [ProgramFiles, env['ProgramFiles(x86)'], LOCALAPPDATA && join(LOCALAPPDATA, 'Programs')];
  return programFolders
    .flatMap((folder) => (folder ? join(folder, 'Git', 'bin', 'bash.exe') : []))
    .find((program) => existsSync(program));
}
