import { create } from 'zustand';

/** Lists trail reports by less. */
const LONGEST_DELAY_MS = 30_000;

interface Report {
  revision: number;
  workChannelId: number | undefined;
  /** Until then the server's lists may lack it, as `performance.now()` tells the time. */
  lateUntil: number;
}

interface HistoryBindings {
  /** Counts every change. */
  revision: number;
  /** Counts the changes of each work channel on the server. */
  workspaces: Readonly<Record<number, number>>;
  /** Counts the connections of the progress stream: what changed before one is unknown. */
  connectionRevision: number;
  /** How each message was reported last: work on a model is written into the message of the model. */
  messages: ReadonlyMap<number, Report>;
  /** The history of the work channel has changed; without an id any may have. */
  invalidate(workChannelId?: number, messageId?: number | null): void;
  /** A list has these messages as they were reported up to a revision. Others that are read from now on aren't late either. */
  noteListed(messageIds: ReadonlySet<number>, revision: number): void;
}

/** Tells screens which histories on the server to read again. */
export const historyBindingsStore = create<HistoryBindings>()((set) => ({
  revision: 0,
  workspaces: {},
  connectionRevision: 0,
  messages: new Map(),
  invalidate: (workChannelId, messageId) =>
    set(({ revision, workspaces, connectionRevision, messages }) => ({
      revision: revision + 1,
      ...(messageId != null && {
        messages: new Map(messages).set(messageId, {
          revision: revision + 1,
          workChannelId,
          lateUntil: performance.now() + LONGEST_DELAY_MS,
        }),
      }),
      ...(workChannelId === undefined
        ? { connectionRevision: connectionRevision + 1 }
        : { workspaces: { ...workspaces, [workChannelId]: (workspaces[workChannelId] ?? 0) + 1 } }),
    })),
  noteListed: (messageIds, revision) =>
    set(({ messages }) => ({
      messages: new Map(
        [...messages].map(([id, report]) => {
          const isListed = messageIds.has(id) && report.revision <= revision;
          return [id, isListed ? { ...report, lateUntil: 0 } : report];
        }),
      ),
    })),
}));

/** Grows whenever the history of one of the work channels may have changed. */
export function bindingsRevision(workspaces: readonly number[], state = historyBindingsStore.getState()): number {
  return workspaces.reduce((sum, id) => sum + (state.workspaces[id] ?? 0), state.connectionRevision);
}
