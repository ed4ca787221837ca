import type { ProcessHandle, ProcessRunner, ProcessSpec } from '../core/ports/processRunner';

const RUN_TIME_MS = 1500;

let spawned = 0;

/** Programs that do nothing for a moment and end well. */
export class MockProcessRunner implements ProcessRunner {
  private readonly processes = new Map<string, { running: boolean; ended: Promise<void>; end(): void }>();

  async spawn(_spec: ProcessSpec): Promise<ProcessHandle> {
    spawned += 1;
    const handleId = `proc_${spawned}`;
    const process = { running: true, end() {}, ended: Promise.resolve() };
    process.ended = new Promise((resolve) => {
      process.end = () => {
        process.running = false;
        resolve();
      };
    });
    setTimeout(process.end, RUN_TIME_MS);
    this.processes.set(handleId, process);
    return { handleId, pid: 10_000 + spawned };
  }

  async wait({ handleId }: ProcessHandle): Promise<number> {
    const process = this.processes.get(handleId);
    if (!process) return 1;
    await process.ended;
    return 0;
  }

  async kill({ handleId }: ProcessHandle): Promise<void> {
    this.processes.get(handleId)?.end();
  }

  async isRunning({ handleId }: ProcessHandle): Promise<boolean> {
    return this.processes.get(handleId)?.running ?? false;
  }
}
