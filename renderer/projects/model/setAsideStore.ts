import { create } from 'zustand';

/** Entries of a stored list that could not be read. */
export interface SetAsideEntries {
  /** The list's name in its file. */
  list: 'projects' | 'jobs' | 'artifacts' | 'entries';
  path: string;
  /** The file as it was, with everything that is left out now. */
  copy: string;
}

interface SetAsideState {
  found: readonly SetAsideEntries[];
  add(entries: SetAsideEntries): void;
  /** People have read of it. */
  dismiss(copy: string): void;
}

/** What people must be told of: something of theirs is missing from a list, and where it is now. */
export const setAsideStore = create<SetAsideState>()((set) => ({
  found: [],
  add: (entries) =>
    set(({ found }) => (found.some(({ copy }) => copy === entries.copy) ? {} : { found: [...found, entries] })),
  dismiss: (copy) => set(({ found }) => ({ found: found.filter((entries) => entries.copy !== copy) })),
}));
