import type { ChildProcess } from 'node:child_process';
import { startProgram } from './startProgram';

interface Options {
  signal?: 'SIGTERM' | 'SIGKILL';
  platform?: NodeJS.Platform;
  start?: typeof startProgram;
}

/** Ends a process and everything it started. Outside Windows it must have been started as the leader of a group. */
export function killProcessTree(
  child: Pick<ChildProcess, 'pid' | 'kill'>,
  { signal = 'SIGTERM', platform = process.platform, start = startProgram }: Options = {},
): void {
  if (child.pid === undefined) return;
  if (platform === 'win32') {
    const killer = start('taskkill', ['/pid', String(child.pid), '/T', '/F'], { stdio: 'ignore', windowsHide: true });
    // The fallback when `taskkill` fails: at least the process itself ends.
    killer.once('error', () => child.kill()).once('exit', (code) => code === 0 || child.kill());
    return;
  }
  try {
    process.kill(-child.pid, signal);
  } catch {
    child.kill(signal);
  }
}
