import type { PtyShell } from '../../../shared/bridge';

// "Darwin" contains "win" as well.
const isWindows = () => /^win/i.test(navigator.platform);

interface ShellChoice {
  id: PtyShell;
  label: string;
}

const BASH: ShellChoice = { id: 'bash', label: 'Bash' };

/** The shells that this computer may have, its usual one first. */
export const SHELL_CHOICES: readonly [ShellChoice, ...ShellChoice[]] = isWindows()
  ? [{ id: 'powershell', label: 'PowerShell' }, { id: 'cmd', label: 'Command Prompt' }, BASH]
  : [BASH];

export const shellLabel = (shell: string): string => SHELL_CHOICES.find(({ id }) => id === shell)?.label ?? shell;

export function shellPrompt(shell: string, cwd: string): string {
  if (shell === 'powershell') return `PS ${cwd}>`;
  return cwd + (shell === 'cmd' ? '>' : '$');
}
