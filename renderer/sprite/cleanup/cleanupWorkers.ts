import type { CleanupTask } from './cleanup.worker';
import type { PixelBuffer } from './pixelBuffer';
import type { UpscaleGrid } from './upscaleGrid';

/** Up to so many pixels the page does it itself: quicker than asking a worker. */
export const MOST_PIXELS_AT_ONCE = 100_000;

const IDLE_MS = 10_000;
const idle: Worker[] = [];
const waiting: ((worker: Worker) => void)[] = [];
let started = 0;
let dismissal: ReturnType<typeof setTimeout> | undefined;

const mostWorkers = () => Math.max(1, Math.min(8, navigator.hardwareConcurrency || 4));

function takeWorker(): Promise<Worker> {
  clearTimeout(dismissal);
  const free = idle.pop();
  if (free) return Promise.resolve(free);
  if (started < mostWorkers()) {
    started += 1;
    return Promise.resolve(new Worker(new URL('./cleanup.worker.ts', import.meta.url), { type: 'module' }));
  }
  return new Promise((resolve) => waiting.push(resolve));
}

function giveBack(worker: Worker): void {
  const next = waiting.shift();
  if (next) {
    next(worker);
    return;
  }
  idle.push(worker);
  if (idle.length < started) return;
  dismissal = setTimeout(() => {
    for (const each of idle.splice(0)) each.terminate();
    started = 0;
  }, IDLE_MS);
}

/** The pixels are made when a worker is free, so that a long row of frames doesn't fill the memory. */
export async function askWorker(task: () => Extract<CleanupTask, { kind: 'clean' }>): Promise<PixelBuffer>;
export async function askWorker(task: () => Extract<CleanupTask, { kind: 'detect' }>): Promise<UpscaleGrid>;
export async function askWorker(makeTask: () => CleanupTask): Promise<unknown> {
  const worker = await takeWorker();
  try {
    return await new Promise((resolve, reject) => {
      worker.onmessage = ({ data }) => resolve(data);
      worker.onerror = ({ message }) => reject(new Error(message || 'The frame could not be cleaned up.'));
      const task = makeTask();
      worker.postMessage(task, [task.pixels.data.buffer]);
    });
  } finally {
    giveBack(worker);
  }
}
