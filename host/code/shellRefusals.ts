// Clear messages for what shells can't do on Windows: its own say less, or the shell starts in another folder.

export const BASH_MISSING = 'Bash was not found. Install Git for Windows to use it.';

/** In a UNC path `cmd` would start in the folder of Windows instead. */
export function assertWorksIn(shell: string, folder: string, platform: NodeJS.Platform): void {
  if (platform === 'win32' && shell === 'cmd' && folder.startsWith('\\\\')) {
    throw new Error('cmd does not work in folders of the network. Use PowerShell here.');
  }
}
