import { invokeCode } from '../desktopBridge';
import type { ProcessHandle, ProcessRunner, ProcessSpec } from './processRunner';

/** Starts the code workbench, the one program that the page may start. It runs on by itself: nobody waits for it. */
export class DesktopProcessRunner implements ProcessRunner {
  private readonly running = new Set<string>();

  async spawn({ processId, cwd, args }: ProcessSpec): Promise<ProcessHandle> {
    if (processId !== 'quorvel_code') throw new Error(`Process not allowlisted: ${processId}`);
    const { launched, pid, error } = await invokeCode('launchWorkbench', { root: cwd ?? args?.[0] ?? '' });
    if (!launched) throw new Error(error || 'Failed to launch QUORVEL Code workbench.');
    const handleId = `proc_${Date.now()}_${Math.random().toString(36).slice(2, 8)}`;
    this.running.add(handleId);
    return { handleId, pid: pid ?? 0 };
  }

  async wait(_handle: ProcessHandle): Promise<number> {
    return 0;
  }

  async kill({ handleId }: ProcessHandle): Promise<void> {
    this.running.delete(handleId);
  }

  async isRunning({ handleId }: ProcessHandle): Promise<boolean> {
    return this.running.has(handleId);
  }
}
