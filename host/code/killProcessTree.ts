import { type ChildProcess, spawn } from 'node:child_process';

/** Ends a process and everything it started. Outside Windows it must have been started as the leader of a group. */
export function killProcessTree(
  child: Pick<ChildProcess, 'pid' | 'kill'>,
  { platform = process.platform, start = spawn }: { platform?: NodeJS.Platform; start?: typeof spawn } = {},
): void {
  if (child.pid === undefined) return;
  if (platform === 'win32') {
    const killer = start('taskkill', ['/pid', String(child.pid), '/T', '/F'], { stdio: 'ignore', windowsHide: true });
    killer.on('error', () => {});
    return;
  }
  try {
    process.kill(-child.pid, 'SIGTERM');
  } catch {
    child.kill('SIGTERM');
  }
}
