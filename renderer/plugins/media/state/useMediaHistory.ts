import { useEffect, useMemo, useRef, useState } from 'react';
import { useServices } from '../../../core/services';
import type { GenerationContext } from '../../../projects/model/generationContext';
import type { MediaHistoryEntry } from '../../../projects/model/mediaHistory';
import { deleteMediaHistoryEntry } from '../../history/historyEntries';
import type { HistoryReading } from '../../history/historyReading';
import { readLocalHistory } from '../../history/localHistory';
import { mergeHistoryEntries, newestFirst } from '../../history/mergeHistory';
import { useActiveGenerationJob } from '../../history/useActiveGenerationJob';
import { useHistoryBindingsRevision } from '../../history/useHistoryBindingsRevision';
import { useHistoryReload } from '../../history/useHistoryReload';

interface HistoryState {
  key: string;
  /** As it was read last. */
  stored: readonly MediaHistoryEntry[];
  /** What is being made, has just been made, or has failed, until a reading has it. */
  transient: readonly MediaHistoryEntry[];
  /** Why it could not be read. */
  failure: unknown;
}

const emptyHistory = (key: string): HistoryState => ({ key, stored: [], transient: [], failure: null });

const without = (entries: readonly MediaHistoryEntry[], ids: readonly string[]) => {
  const gone = new Set(ids);
  return entries.filter(({ id }) => !gone.has(id));
};

const isSameResult = (entry: MediaHistoryEntry, other: MediaHistoryEntry) =>
  entry.id === other.id || entry.outputs.some(({ url }) => url && other.outputs.some((output) => output.url === url));

/** The history of one plugin of a project, with what it is making now. It is read as soon as there is time. */
export function useMediaHistory(context: GenerationContext, hasTime = true) {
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
    try {
      const [local, server] = await Promise.all([
        readLocalHistory(services, context).catch(() => []),
        services.mediaGeneration.listHistory?.(context, { ...reading, signal }),
      ]);
      if (load !== loads.current) return;
      const stored = mergeHistoryEntries(server, local);
      const isStored = (entry: MediaHistoryEntry) => stored.some((other) => isSameResult(other, entry));
      change(({ transient }) => ({
        stored,
        transient: transient.filter((entry) => !isStored(entry)),
        failure: null,
      }));
    } catch (error) {
      if (signal?.aborted) return;
      console.warn('Failed to load history.', error);
      if (load === loads.current) change(() => ({ failure: error }));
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

  const history = useMemo(
    () => [...state.transient, ...state.stored].sort(newestFirst),
    [state.transient, state.stored],
  );

  return {
    history,
    historyFailure: state.failure,
    activeJob,
    refreshHistory,
    recordGenerated: (entry: MediaHistoryEntry) =>
      change(({ transient }) => ({ transient: [entry, ...without(transient, [entry.id])] })),
    removeTransient: (id: string) => change(({ transient }) => ({ transient: without(transient, [id]) })),
    /** Saves the files. Works for the plugin that made them, whatever is shown by then. */
    archiveGenerated: async (
      from: GenerationContext,
      entry: MediaHistoryEntry,
      files: readonly File[],
    ): Promise<MediaHistoryEntry> => {
      const archived = await services.mediaHistory.archiveEntry(from, entry, files);
      const [saved = archived] = archived.origin === 'server' ? mergeHistoryEntries([entry], [archived]) : [];
      change(({ transient }) => ({ transient: transient.map((other) => (other.id === saved.id ? saved : other)) }));
      return archived;
    },
    deleteHistoryEntry: async (...ids: string[]): Promise<void> => {
      await deleteMediaHistoryEntry(services, context, ...ids);
      change(({ stored, transient }) => ({ stored: without(stored, ids), transient: without(transient, ids) }));
      // A reading that began before still has them, and may have results that are new.
      void refreshHistory();
    },
  };
}
