import { sentinelToken } from './commandOutput';
import { findGitBash } from './gitBash';

interface CommandInvocation {
  program: string;
  args: string[];
  /** On Windows: the arguments are passed on as they are, without quoting. */
  verbatim: boolean;
}

interface CommandSystem {
  platform: NodeJS.Platform;
  env: NodeJS.ProcessEnv;
}

/**
 * How a shell runs one command and then reports, on a line of its own, the exit code and the folder it ended in. The
 * line feed after the command keeps a trailing `&`, `;` or comment from reaching into the report.
 */
export function buildInvocation(
  shellType: string,
  command: string,
  nonce: string,
  { platform, env }: CommandSystem,
): CommandInvocation {
  const token = sentinelToken(nonce);
  const windows = platform === 'win32';
  if (windows && shellType === 'cmd') {
    const line = `"chcp 65001>nul & ${command} & echo ${token}!errorlevel!:!cd!"`;
    return { program: 'cmd.exe', args: ['/d', '/s', '/v:on', '/c', line], verbatim: true };
  }
  if (shellType === 'powershell' || (windows && shellType !== 'bash')) {
    const script =
      `[Console]::OutputEncoding=[System.Text.Encoding]::UTF8; $__e0 = $Error.Count; & { ${command}\n }; ` +
      '$__ok = $?; $__c = if ($LASTEXITCODE -ne $null) { $LASTEXITCODE } ' +
      'elseif (-not $__ok -or $Error.Count -gt $__e0) { 1 } else { 0 }; ' +
      `Write-Output ("${token}" + $__c + ":" + (Get-Location).Path)`;
    const options = ['-NoLogo', '-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass'];
    return { program: 'powershell.exe', args: [...options, '-Command', script], verbatim: false };
  }
  const script = `${command}\n__c=$?; printf '${token}%s:%s\\n' "$__c" "$(pwd -W 2>/dev/null || pwd)"`;
  return { program: (windows && findGitBash(env)) || 'bash', args: ['-lc', script], verbatim: false };
}
