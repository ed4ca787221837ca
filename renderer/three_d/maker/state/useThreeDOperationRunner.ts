import { useEffect, useMemo, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { explainUnsaved } from '../../../plugins/generation/explainUnsaved';
import { lacksCredits } from '../../../plugins/generation/generationErrors';
import type { GenerationContext } from '../../../projects/model/generationContext';
import type { MediaHistoryEntry } from '../../../projects/model/mediaHistory';
import { failureText } from '../../../ui';
import { modelsOf, parseThreeDMessageId } from '../model/modelRules';
import type { HistoryRefresh, ThreeDHistoryRepository } from '../model/threeDHistory';
import { threeDWorks } from './threeDWork';
import { useThreeDText } from './useThreeDText';

const HISTORY_LATE = 'Completed, but the server history could not be refreshed.';
const RECORDED = 'Completed — recorded in the channel history.';
const NO_FILE = 'Completed, but the server returned no result file.';

const NOTHING: HistoryRefresh = { entries: [], serverResults: new Map() };

/** What the plugin works on, how its last job has ended, and its history with both. */
export function useThreeDOperationRunner(context: GenerationContext, repository: ThreeDHistoryRepository) {
  const text = useThreeDText();
  const work = threeDWorks.at(context);
  const { run, entries: fresh, unsaved } = useStore(work.state);
  const [history, setHistory] = useState(NOTHING);
  const [historyError, setHistoryError] = useState<{ afterJob: boolean } | null>(null);
  const [historyFetching, setHistoryFetching] = useState(false);
  const reads = useRef(0);
  useEffect(
    () => () => {
      reads.current += 1;
    },
    [],
  );

  /** Only the read that began last may say what is there. */
  const readHistory = async (): Promise<void> => {
    reads.current += 1;
    const read = reads.current;
    try {
      const refreshed = await repository.refresh();
      if (read !== reads.current) return;
      setHistory(refreshed);
      setHistoryError(null);
      work.forget((entry) => refreshed.entries.some((listed) => tellsAll(listed, entry)));
    } catch (error) {
      console.warn('Could not refresh the 3D history.', error);
      if (read === reads.current) setHistoryError({ afterJob: work.state.getState().run.phase === 'made' });
    }
  };

  const entries = useMemo(() => {
    const known = new Set(fresh.map(({ id }) => id));
    return [...fresh, ...history.entries.filter(({ id }) => !known.has(id))];
  }, [fresh, history]);

  const tellStatus = (): { text: string; failed: boolean } | null => {
    if (run.phase === 'running') return { text: text(run.text), failed: false };
    if (run.phase === 'failed') return { text: failureText(run.failure), failed: true };
    const isSaved = entries.some(({ id, savedLocally }) => id === unsaved?.entryId && savedLocally);
    if (unsaved && !isSaved) return { text: explainUnsaved(unsaved), failed: true };
    if (run.phase === 'idle') return null;
    const ended = historyError?.afterJob ? HISTORY_LATE : run.hasFile ? RECORDED : NO_FILE;
    return { text: text(ended), failed: false };
  };
  const status = tellStatus();

  return {
    entries,
    serverResults: history.serverResults,
    run: (async (job) => {
      const result = await work.run(job);
      if (result) void readHistory();
      return result;
    }) satisfies typeof work.run,
    refuse: (reason: string) => work.refuse(reason),
    busy: run.phase === 'running',
    statusText: status?.text ?? null,
    statusFailed: status?.failed ?? false,
    lacksCredits: run.phase === 'failed' && lacksCredits(run.failure),
    historyError,
    historyFetching,
    readHistory,
    retryHistory: async () => {
      if (historyFetching) return;
      setHistoryFetching(true);
      await readHistory();
      setHistoryFetching(false);
    },
    /** They were deleted. */
    forgetHistoryEntries: (ids: readonly string[]) => {
      reads.current += 1;
      const isGone = ({ id }: MediaHistoryEntry) => ids.includes(id);
      const messages = new Set(ids.map(parseThreeDMessageId));
      work.forget(isGone);
      setHistory(({ entries: listed, serverResults }) => ({
        entries: listed.filter((entry) => !isGone(entry)),
        serverResults: new Map([...serverResults].filter(([id]) => !messages.has(id))),
      }));
    },
  };
}

/** Whether the history knows as much of a model as the job that made it. */
function tellsAll(listed: MediaHistoryEntry, entry: MediaHistoryEntry): boolean {
  const [model] = modelsOf(entry);
  const isSame = listed.id === entry.id || modelsOf(listed).some(({ url }) => url === model?.url);
  return isSame && (modelsOf(listed).length > 0 || !model);
}
