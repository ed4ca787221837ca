import { create } from 'zustand';

interface Revision {
  revision: number;
  bump(): void;
}

/** Tells screens that something stored has changed: writers bump it, readers load again with every revision. */
const createRevisionStore = () =>
  create<Revision>()((set) => {
    const grow = () => set(({ revision }) => ({ revision: revision + 1 }));
    return { revision: 0, bump: () => (seriesRunning > 0 ? void held.add(grow) : grow()) };
  });

let seriesRunning = 0;
const held = new Set<() => void>();
const TELL_EVERY_MS = 10_000;

const tellHeld = () => {
  const due = [...held];
  held.clear();
  for (const grow of due) grow();
};

/**
 * Runs work that changes hundreds of records one after another. Screens hear of it now and then, and at the end: loading
 * again with each change would take them longer than the work.
 */
export async function changeInSeries<T>(work: () => Promise<T>): Promise<T> {
  seriesRunning += 1;
  const timer = setInterval(tellHeld, TELL_EVERY_MS);
  try {
    return await work();
  } finally {
    clearInterval(timer);
    seriesRunning -= 1;
    if (seriesRunning === 0) tellHeld();
  }
}

/** Projects, folders, work channels, covers and saved files. */
export const ProjectDataRevisionStore = createRevisionStore();

/** Jobs. */
export const queueRevisionStore = createRevisionStore();

/** The histories of project plugins. */
export const mediaHistoryRevisionStore = createRevisionStore();
