import { create } from 'zustand';

interface HistoryBindings {
  /** Counts every change. */
  revision: number;
  /** Counts the changes of each work channel on the server. */
  workspaces: Readonly<Record<number, number>>;
  /** Counts the connections of the progress stream: what changed before one is unknown. */
  connectionRevision: number;
  /** The history of the work channel has changed; without an id any may have. */
  invalidate(workChannelId?: number): void;
}

/** Tells screens which histories on the server to read again. */
export const historyBindingsStore = create<HistoryBindings>()((set) => ({
  revision: 0,
  workspaces: {},
  connectionRevision: 0,
  invalidate: (workChannelId) =>
    set(({ revision, workspaces, connectionRevision }) => ({
      revision: revision + 1,
      ...(workChannelId === undefined
        ? { connectionRevision: connectionRevision + 1 }
        : { workspaces: { ...workspaces, [workChannelId]: (workspaces[workChannelId] ?? 0) + 1 } }),
    })),
}));

/** Grows whenever the history of one of the work channels may have changed. */
export function bindingsRevision(workspaces: readonly number[], state = historyBindingsStore.getState()): number {
  return workspaces.reduce((sum, id) => sum + (state.workspaces[id] ?? 0), state.connectionRevision);
}
