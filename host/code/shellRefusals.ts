// What Windows can't do with a shell, said in words that help: the system itself says less, or works somewhere else.

export const BASH_MISSING = 'Bash was not found. Install Git for Windows to use it.';

/** `cmd` would take the folder of Windows instead. */
export function assertWorksIn(shell: string, folder: string, platform: NodeJS.Platform): void {
  if (platform === 'win32' && shell === 'cmd' && folder.startsWith('\\\\')) {
    throw new Error('cmd does not work in folders of the network. Use PowerShell here.');
  }
}
