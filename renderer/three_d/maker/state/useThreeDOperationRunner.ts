import { type Dispatch, type SetStateAction, useEffect, useMemo, useRef, useState } from 'react';
import { failureMessage } from '../../../core/api/failureMessage';
import { createId } from '../../../core/ids';
import {
  GenerationEnded,
  GenerationResultUnconfirmed,
  GenerationUnanswered,
} from '../../../plugins/generation/generationErrors';
import type { ThreeDOperationResult } from '../../../plugins/threeD/threeDGeneration';
import { useScopedGeneration } from '../../../plugins/workspace-kit/useScopedGeneration';
import type { MediaHistoryEntry } from '../../../projects/model/mediaHistory';
import { useTranslation } from '../../../text';
import { modelsOf, parseThreeDMessageId } from '../model/modelRules';
import type { HistoryRefresh, ServerResults, ThreeDHistoryRepository } from '../model/threeDHistory';
import { useThreeDText } from './useThreeDText';

interface ThreeDJob {
  /** Shown while it runs, and as what the result was made from. */
  statusText: string;
  request(): Promise<ThreeDOperationResult>;
  /** false: what is shown stays. */
  resetView?: boolean;
}
export type RunJob = (job: ThreeDJob) => Promise<ThreeDOperationResult | null>;

interface RunnerOptions {
  historyRepository: ThreeDHistoryRepository;
  scopeKey: string;
  setEntries: Dispatch<SetStateAction<readonly MediaHistoryEntry[]>>;
  setServerResults: Dispatch<SetStateAction<ServerResults>>;
  /** Shows the newest model again. */
  resetView(): void;
}

const HISTORY_LATE = 'Completed, but the server history could not be refreshed.';
const RECORDED = 'Completed — recorded in the channel history.';
const NO_FILE = 'Completed, but the server returned no result file.';

/** What is said of a job that may have been done, and paid for, all the same. */
function unknownOutcome(error: unknown): 'media.resultUnconfirmed' | 'media.requestUnanswered' | null {
  if (error instanceof GenerationResultUnconfirmed) return 'media.resultUnconfirmed';
  return error instanceof GenerationUnanswered ? 'media.requestUnanswered' : null;
}

/** Runs one job at a time, shows it in the history meanwhile, and keeps the history in order. */
export function useThreeDOperationRunner({
  historyRepository: repository,
  scopeKey,
  setEntries,
  setServerResults,
  resetView,
}: RunnerOptions) {
  const text = useThreeDText();
  const { t } = useTranslation();
  const [status, setStatus] = useState<{ text: string; failed: boolean } | null>(null);
  const [historyError, setHistoryError] = useState<{ afterJob: boolean } | null>(null);
  const [historyFetching, setHistoryFetching] = useState(false);
  /** What only this screen knows: jobs that run or have failed, and results that the server doesn't list yet. */
  const pinned = useRef<readonly MediaHistoryEntry[]>([]);
  const reads = useRef(0);
  const scope = useRef<string | null>(null);
  useEffect(() => {
    scope.current = scopeKey;
    pinned.current = [];
    return () => {
      scope.current = null;
      reads.current += 1;
    };
  }, [scopeKey]);

  const history = useMemo(() => {
    /** The entries go, and this one comes first. */
    const pin = (entry: MediaHistoryEntry | null, ...gone: readonly string[]) => {
      const change = (list: readonly MediaHistoryEntry[]) => [
        ...(entry ? [entry] : []),
        ...list.filter(({ id }) => id !== entry?.id && !gone.includes(id)),
      ];
      pinned.current = change(pinned.current);
      setEntries(change);
    };
    const beginHistoryRead = () => {
      reads.current += 1;
      const [read, begunIn] = [reads.current, scope.current];
      return () => read === reads.current && begunIn === scope.current && begunIn !== null;
    };
    const applyHistory = ({ entries, serverResults }: HistoryRefresh) => {
      const ids = new Set(entries.map(({ id }) => id));
      const urls = new Set(entries.flatMap(modelsOf).map(({ url }) => url));
      pinned.current = pinned.current.filter(
        (entry) => !ids.has(entry.id) && !modelsOf(entry).some(({ url }) => urls.has(url)),
      );
      setEntries([...pinned.current, ...entries]);
      setServerResults(serverResults);
    };
    return { pin, beginHistoryRead, applyHistory };
  }, [setEntries, setServerResults]);

  /** Only the read that began last may say what is there. */
  const readHistory = async (afterJob = false): Promise<boolean> => {
    const isCurrent = history.beginHistoryRead();
    try {
      const refreshed = await repository.refresh();
      if (isCurrent()) {
        history.applyHistory(refreshed);
        if (!afterJob) setHistoryError(null);
      }
      return true;
    } catch (error) {
      console.warn('Could not refresh the 3D history.', error);
      if (isCurrent()) setHistoryError({ afterJob });
      return false;
    }
  };

  const generation = useScopedGeneration<ThreeDJob, ThreeDOperationResult, MediaHistoryEntry>({
    scope: scopeKey,
    before: ({ statusText }) => {
      const inputs = { prompt: statusText, referenceCount: 0, dropdowns: {}, curation: {} };
      const pending: MediaHistoryEntry = {
        ...{ id: createId('optimistic'), createdAt: new Date().toISOString(), status: 'pending' },
        ...{ inputs, outputs: [], creditCost: 0 },
      };
      history.pin(pending);
      setStatus({ text: statusText, failed: false });
      setHistoryError(null);
      return pending;
    },
    request: async ({ request, resetView: resets = true }, isCurrent) => {
      const result = await request();
      if (!isCurrent()) return result;
      const pendingIds = pinned.current.filter((entry) => entry.status === 'pending').map(({ id }) => id);
      history.pin(result.entry, ...pendingIds);
      const kept = await result.kept;
      if (!isCurrent()) return result;
      const isComplete = await readHistory(true);
      if (!isCurrent()) return result;
      if (resets) resetView();
      if (!kept.isKept) setStatus({ text: t('media.autoSaveFailed'), failed: true });
      else setStatus({ text: isComplete ? (result.resultUrl ? RECORDED : NO_FILE) : HISTORY_LATE, failed: false });
      return result;
    },
    failed: (error, _job, pending) => {
      const unknown = unknownOutcome(error);
      const message = unknown ? t(unknown) : failureMessage(error);
      if (pending) {
        // The server's history tells of the same failure, in one place with this.
        const messageId = error instanceof GenerationEnded ? error.messageId : null;
        const id = messageId === null ? pending.id : `msg_3d_${messageId}`;
        history.pin({ ...pending, id, status: 'failed', error: message }, pending.id);
      }
      setStatus({ text: message, failed: true });
      if (unknown) void readHistory();
    },
  });

  return {
    run: (async (job) => (await generation.generateAsync(job).catch(() => null)) ?? null) satisfies RunJob,
    busy: generation.isGenerating,
    statusText: status && text(status.text),
    statusFailed: status?.failed ?? false,
    /** Says why nothing was begun. */
    refuse: (reason: string) => setStatus({ text: reason, failed: true }),
    historyError,
    historyFetching,
    readHistory,
    retryHistory: async () => {
      if (historyFetching) return;
      setHistoryFetching(true);
      await readHistory();
      if (scope.current !== null) setHistoryFetching(false);
    },
    /** They were deleted. */
    forgetHistoryEntries: (ids: readonly string[]) => {
      if (scope.current === null) return;
      reads.current += 1;
      history.pin(null, ...ids);
      const messages = new Set(ids.map(parseThreeDMessageId));
      setServerResults((results) => new Map([...results].filter(([id]) => !messages.has(id))));
    },
  };
}
