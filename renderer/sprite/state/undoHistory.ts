import { settle } from './unfinishedWork';

export interface UndoStep {
  /** As the Edit menu and the status line show it. */
  label: string;
  undo(): void;
  redo(): void;
  /** The memory that its pixels take. */
  bytes?(): number;
  /** The frames that it changes. One that changes which frames there are goes to them itself. */
  frameIds?: readonly string[];
}

const MOST_STEPS = 64;
const MOST_BYTES = 2 ** 29;
const listeners = new Set<() => void>();
let done: UndoStep[] = [];
let undone: UndoStep[] = [];
let collected: UndoStep[] | null = null;
let goTo: (frameIds: readonly string[]) => void = () => {};

function notify(): void {
  for (const listener of [...listeners]) listener();
}

const bytesOf = (steps: readonly UndoStep[]) => steps.reduce((sum, { bytes }) => sum + (bytes?.() ?? 0), 0);

/** The last step stays, however large: people have just been told that they can take it back. */
function forgetOldest(): void {
  while (done.length > MOST_STEPS || (done.length > 1 && bytesOf(done) > MOST_BYTES)) done = done.slice(1);
}

/** What was done to the open animation, and can be taken back: the last 64 steps, as far as their pixels fit. */
export const UndoHistory = {
  /** With `goesOn` the step merges with the last one of its kind: both set whole lists of frames. */
  push(step: UndoStep, goesOn = false): void {
    if (collected) {
      collected.push(step);
      return;
    }
    // After an undo there is nothing to merge with.
    const last = goesOn && undone.length === 0 && done.at(-1)?.label === step.label ? done.at(-1) : undefined;
    done = last ? [...done.slice(0, -1), { ...step, undo: last.undo }] : [...done, step];
    undone = [];
    forgetOldest();
    notify();
  },

  /** Makes one step of all that are pushed meanwhile. */
  group(label: string, act: () => void): void {
    const outer = collected;
    const steps: UndoStep[] = [];
    collected = steps;
    try {
      act();
    } finally {
      collected = outer;
    }
    if (steps.length === 0) return;
    UndoHistory.push({
      label,
      undo: () => {
        for (const step of steps.toReversed()) step.undo();
      },
      redo: () => {
        for (const step of steps) step.redo();
      },
      bytes: () => bytesOf(steps),
      frameIds: steps.flatMap(({ frameIds = [] }) => frameIds),
    });
  },

  /** `go` shows the frames that a step changes before it runs: nobody may lose work on a frame out of view. */
  showFramesWith(go: typeof goTo): void {
    goTo = go;
  },

  /** The label of what was taken back. Pixels that float are put down first, so that it brings them home. */
  undo(): string | undefined {
    settle();
    const step = done.at(-1);
    if (!step) return undefined;
    goTo(step.frameIds ?? []);
    step.undo();
    done = done.slice(0, -1);
    undone = [...undone, step];
    notify();
    return step.label;
  },

  redo(): string | undefined {
    settle();
    const step = undone.at(-1);
    if (!step) return undefined;
    goTo(step.frameIds ?? []);
    step.redo();
    undone = undone.slice(0, -1);
    done = [...done, step];
    notify();
    return step.label;
  },

  clear(): void {
    done = [];
    undone = [];
    notify();
  },

  canUndo: () => done.length > 0,
  canRedo: () => undone.length > 0,
  undoLabel: () => done.at(-1)?.label,
  redoLabel: () => undone.at(-1)?.label,

  subscribe(listener: () => void): () => void {
    listeners.add(listener);
    return () => listeners.delete(listener);
  },
};
