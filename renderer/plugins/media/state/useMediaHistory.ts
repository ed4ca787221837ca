import { useEffect, useMemo, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { useServices } from '../../../core/services';
import type { GenerationContext } from '../../../projects/model/generationContext';
import type { MediaHistoryEntry } from '../../../projects/model/mediaHistory';
import { deleteMediaHistoryEntry } from '../../history/historyEntries';
import type { HistoryReading } from '../../history/historyReading';
import { mergeHistoryEntries, newestFirst } from '../../history/mergeHistory';
import { useActiveGenerationJob } from '../../history/useActiveGenerationJob';
import { useHistoryBindingsRevision } from '../../history/useHistoryBindingsRevision';
import { useHistoryReload } from '../../history/useHistoryReload';
import type { MediaWork } from './mediaWork';

interface HistoryState {
  key: string;
  /** As it was read last. */
  stored: readonly MediaHistoryEntry[];
  /** Why it could not be read. */
  failure: unknown;
}

const emptyHistory = (key: string): HistoryState => ({ key, stored: [], failure: null });

const without = (entries: readonly MediaHistoryEntry[], ids: readonly string[]) => {
  const gone = new Set(ids);
  return entries.filter(({ id }) => !gone.has(id));
};

const isSameResult = (entry: MediaHistoryEntry, other: MediaHistoryEntry) =>
  entry.id === other.id || entry.outputs.some(({ url }) => url && other.outputs.some((output) => output.url === url));

/** The history of one plugin of a project, with what it is making now. It is read as soon as there is time. */
export function useMediaHistory(context: GenerationContext, work: MediaWork, hasTime = true) {
  const services = useServices();
  const { projectId, pluginType, legacyWorkChannelId = '' } = context;
  const key = [projectId, pluginType, legacyWorkChannelId].join(':');
  const revision = useHistoryBindingsRevision(projectId, pluginType);
  const activeJob = useActiveGenerationJob(projectId, pluginType);

  const [state, setState] = useState(() => emptyHistory(key));
  if (state.key !== key) setState(emptyHistory(key));
  /** Applies only while the same plugin is shown. */
  const change = (next: (state: HistoryState) => Partial<HistoryState>) =>
    setState((now) => (now.key === key ? { ...now, ...next(now) } : now));

  /** Nobody waits for a history that isn't shown any more. */
  const leaving = useRef<AbortController | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another key is another history.
  useEffect(() => {
    const controller = new AbortController();
    leaving.current = controller;
    return () => controller.abort();
  }, [key]);

  const loads = useRef(0);
  const refreshHistory = async (reading?: HistoryReading) => {
    loads.current += 1;
    const load = loads.current;
    const signal = leaving.current?.signal;
    const localHistory = services.mediaHistory.listEntries(context);
    const localOrNone = localHistory.catch(() => []);
    try {
      const server = await services.mediaGeneration.listHistory?.(context, { ...reading, signal });
      // Where no server can be asked, it is all there is.
      const stored = mergeHistoryEntries(server, await (server ? localOrNone : localHistory));
      if (load !== loads.current) return;
      change(() => ({ stored, failure: null }));
      work.fresh.drop((entry) => stored.some((other) => isSameResult(other, entry)));
    } catch (failure) {
      if (signal?.aborted) return;
      console.warn('Failed to load history.', failure);
      const local = await localOrNone;
      if (load !== loads.current) return;
      // What was known before is better than what the folder holds, and that is better than nothing.
      change(({ stored }) => ({ stored: stored.length > 0 ? stored : mergeHistoryEntries(null, local), failure }));
    }
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: the key names the context.
  useEffect(() => {
    if (hasTime) void refreshHistory();
  }, [key, revision, hasTime]);
  useHistoryReload(() => {
    if (hasTime) void refreshHistory();
  });

  const hasJob = activeJob !== null;
  const hadJob = useRef({ key, hasJob });
  // biome-ignore lint/correctness/useExhaustiveDependencies: only the end of a job matters.
  useEffect(() => {
    const before = hadJob.current;
    hadJob.current = { key, hasJob };
    if (before.key !== key || !before.hasJob || hasJob) return;
    // The server may have been asked just before it had the result.
    void refreshHistory({ isDoubted: true });
  }, [key, hasJob]);

  const fresh = useStore(work.state, ({ entries }) => entries);
  const history = useMemo(() => {
    const others = without(
      state.stored,
      fresh.map(({ id }) => id),
    );
    return [...fresh, ...others].sort(newestFirst);
  }, [fresh, state.stored]);

  return {
    history,
    historyFailure: state.failure,
    activeJob,
    refreshHistory,
    deleteHistoryEntry: async (entryId: string): Promise<void> => {
      await deleteMediaHistoryEntry(services, context, entryId);
      work.fresh.drop(({ id }) => id === entryId);
      change(({ stored }) => ({ stored: without(stored, [entryId]) }));
      // A reading that began before still has them, and may have results that are new.
      void refreshHistory();
    },
  };
}
