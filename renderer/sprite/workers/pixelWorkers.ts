// Workers for what takes too long in the page, as many as there are processors.
import type { UpscaleGrid } from '../cleanup/upscaleGrid';
import type { FrameCanvas } from '../document/canvas';
import type { CleanedPart, PixelTask } from './pixels.worker';

type WithCurrentBitmap<Task> = Omit<Task, 'bitmap'> & { bitmap(): FrameCanvas | Promise<ImageBitmap> };
type Task<Kind extends PixelTask['kind']> = WithCurrentBitmap<Extract<PixelTask, { kind: Kind }>> & { kind: Kind };

/** Up to so many pixels the page does it itself: quicker than asking a worker. */
export const MOST_PIXELS_AT_ONCE = 100_000;

const IDLE_MS = 10_000;
const idle: Worker[] = [];
const waiting: ((worker: Worker) => void)[] = [];
/** Served first: copies of unsaved work don't wait until hundreds of frames are cleaned. */
const waitingToKeep: typeof waiting = [];
let started = 0;
let dismissal: ReturnType<typeof setTimeout> | undefined;

const mostWorkers = () => Math.max(1, Math.min(8, navigator.hardwareConcurrency || 4));

const startWorker = () => new Worker(new URL('./pixels.worker.ts', import.meta.url), { type: 'module' });

function takeWorker(kind: PixelTask['kind']): Promise<Worker> {
  clearTimeout(dismissal);
  const free = idle.pop();
  if (free) return Promise.resolve(free);
  if (started < mostWorkers()) {
    started += 1;
    return Promise.resolve(startWorker());
  }
  return new Promise((resolve) => (kind === 'encode' ? waitingToKeep : waiting).push(resolve));
}

function giveBack(worker: Worker): void {
  const next = waitingToKeep.shift() ?? waiting.shift();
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
export async function askWorker(task: Task<'clean'>): Promise<CleanedPart>;
export async function askWorker(task: Task<'preview'>): Promise<ImageBitmap>;
export async function askWorker(task: Task<'detect'>): Promise<UpscaleGrid>;
export async function askWorker(task: Task<'encode'>): Promise<Uint8Array[]>;
export async function askWorker({ bitmap: currentBitmap, ...task }: WithCurrentBitmap<PixelTask>): Promise<unknown> {
  let worker = await takeWorker(task.kind);
  try {
    // A snapshot, which the page itself doesn't have to copy.
    const source = await currentBitmap();
    const bitmap = source instanceof ImageBitmap ? source : await createImageBitmap(source);
    return await new Promise((resolve, reject) => {
      worker.onmessage = ({ data }) => resolve(data);
      worker.onerror = ({ message }) => reject(new Error(message || 'The frame could not be read.'));
      worker.postMessage({ ...task, bitmap }, [bitmap]);
    });
  } catch (error) {
    // Replaced: the worker may never have started, and would never answer.
    worker.terminate();
    worker = startWorker();
    throw error;
  } finally {
    giveBack(worker);
  }
}
