import { endDrag } from './dragInProgress';

export interface UndoStep {
  /** As the Edit menu and the status line show it. */
  label: string;
  undo(): void;
  redo(): void;
}

const MOST_STEPS = 64;
const listeners = new Set<() => void>();
let done: UndoStep[] = [];
let undone: UndoStep[] = [];
let collected: UndoStep[] | null = null;

function notify(): void {
  for (const listener of [...listeners]) listener();
}

/** What was done to the open animation, and can be taken back: the last 64 steps. */
export const UndoHistory = {
  push(step: UndoStep): void {
    if (collected) {
      collected.push(step);
      return;
    }
    done = [...done, step].slice(-MOST_STEPS);
    undone = [];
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
    });
  },

  /** Adds to the newest step what it has to do besides. */
  amend(change: (step: UndoStep) => UndoStep): void {
    const newest = done.at(-1);
    if (newest) done = done.with(-1, change(newest));
  },

  /** The label of what was taken back. */
  undo(): string | undefined {
    endDrag();
    const step = done.at(-1);
    if (!step) return undefined;
    step.undo();
    done = done.slice(0, -1);
    undone = [...undone, step];
    notify();
    return step.label;
  },

  redo(): string | undefined {
    endDrag();
    const step = undone.at(-1);
    if (!step) return undefined;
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
