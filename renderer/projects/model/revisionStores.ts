import { create } from 'zustand';

interface Revision {
  revision: number;
  bump(): void;
}

/** Tells screens that something stored has changed: writers bump it, readers load again with every revision. */
const createRevisionStore = () =>
  create<Revision>()((set) => ({
    revision: 0,
    bump: () => set(({ revision }) => ({ revision: revision + 1 })),
  }));

/** Projects, folders, work channels, covers and saved files. */
export const ProjectDataRevisionStore = createRevisionStore();

/** Jobs. */
export const queueRevisionStore = createRevisionStore();

/** The histories of project plugins. */
export const mediaHistoryRevisionStore = createRevisionStore();
