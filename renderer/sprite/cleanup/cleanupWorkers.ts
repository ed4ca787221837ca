import type { FrameCanvas } from '../document/canvas';
import type { CleanedPart, CleanupTask } from './cleanup.worker';
import type { UpscaleGrid } from './upscaleGrid';

type WithCurrentBitmap<Task> = Omit<Task, 'bitmap'> & { bitmap(): FrameCanvas };
type CleanTask = WithCurrentBitmap<Exclude<CleanupTask, { kind: 'detect' }>>;
type DetectTask = WithCurrentBitmap<Extract<CleanupTask, { kind: 'detect' }>>;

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

/** The bitmap is taken when a worker is free, so that a long row of frames doesn't fill the memory. */
export async function askWorker(task: CleanTask & { kind: 'clean' }): Promise<CleanedPart>;
export async function askWorker(task: CleanTask & { kind: 'preview' }): Promise<ImageBitmap>;
export async function askWorker(task: DetectTask): Promise<UpscaleGrid>;
export async function askWorker({ bitmap: currentBitmap, ...task }: CleanTask | DetectTask): Promise<unknown> {
  const worker = await takeWorker();
  try {
    // Its pixels are those of this moment; the page itself doesn't have to copy them.
    const bitmap = await createImageBitmap(currentBitmap());
    return await new Promise((resolve, reject) => {
      worker.onmessage = ({ data }) => resolve(data);
      worker.onerror = ({ message }) => reject(new Error(message || 'The frame could not be cleaned up.'));
      worker.postMessage({ ...task, bitmap }, [bitmap]);
    });
  } finally {
    giveBack(worker);
  }
}
