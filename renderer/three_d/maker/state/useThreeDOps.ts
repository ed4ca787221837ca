import { useEffect, useMemo, useState } from 'react';
import { useStore } from 'zustand';
import { useServices } from '../../../core/services';
import { explainUnsaved } from '../../../plugins/generation/explainUnsaved';
import { OutcomeUnknown } from '../../../plugins/generation/generationErrors';
import { useHistoryBindingsRevision } from '../../../plugins/history/useHistoryBindingsRevision';
import { useHistoryReload } from '../../../plugins/history/useHistoryReload';
import type { PluginWorkspaceProps } from '../../../plugins/workspaces/projectPluginContext';
import type { GenerationContext } from '../../../projects/model/generationContext';
import type { MediaHistoryEntry } from '../../../projects/model/mediaHistory';
import { ProjectDataRevisionStore } from '../../../projects/model/revisionStores';
import { useTranslation, useUiText } from '../../../text';
import { failureText } from '../../../ui';
import { findModel, type WantedFile } from '../model/threeDModel';
import type { ThreeDOperation } from '../model/threeDOperation';
import { type ThreeDWork, threeDWorkAt } from './threeDWork';

/** The models of a plugin, the one that people look at, and what is done with them. */
export function useThreeDOps({ channel, plugin }: PluginWorkspaceProps) {
  const { projectId, pluginType, category, legacyWorkChannelId } = channel;
  const context: GenerationContext = {
    projectId,
    pluginType,
    category,
    pluginName: plugin.displayName,
    ...(legacyWorkChannelId && { legacyWorkChannelId }),
  };
  const offer = { context, creditCost: plugin.manifest.creditCost?.base ?? 0 };
  const work = threeDWorkAt(useServices(), context);
  const readHistory = useHistoryReadings(work, context);
  useEffect(() => work.leave, [work]);

  const { run, entries: fresh, viewed } = useStore(work.state);
  const { entries: listed, contents, isReading, failure } = useStore(work.history.state);
  const entries = useMemo(() => {
    const known = new Set(fresh.map(({ id }) => id));
    return [...fresh, ...listed.filter(({ id }) => !known.has(id))];
  }, [fresh, listed]);

  const model = useMemo(() => findModel(entries, contents, viewed.entryId), [entries, contents, viewed]);
  const selectedAnimationId = model?.entry.id === viewed.entryId ? viewed.animationId : null;

  return {
    work,
    offer,
    entries,
    contents,
    model,
    selectedAnimationId,
    busy: run.phase === 'running',
    status: useWorkStatus(work, entries),
    historyError: failure === null ? null : { reason: failure, afterJob: run.phase === 'made' },
    historyFetching: isReading,
    retryHistory: readHistory,
    /** Whether it has succeeded. */
    start: async (operation: ThreeDOperation): Promise<boolean> => (await work.run(offer, operation)) !== null,
    resolveDownloadUrl: (wanted: WantedFile): Promise<string | null> => work.resolveDownloadUrl(offer, wanted),
    /** Keeps the model in view, whatever is made or listed meanwhile: only the result of work on it takes its place. */
    holdView: (isHeld: boolean) =>
      work.holdView(isHeld && model ? { entryId: model.entry.id, animationId: selectedAnimationId } : null),
    viewEntry: (entryId: string) => work.view({ entryId, animationId: null }),
    selectAnimation: (next: string | null) => work.view({ entryId: model?.entry.id ?? null, animationId: next }),
  };
}

export type ThreeDOps = ReturnType<typeof useThreeDOps>;

/** Reads the history when the screen opens, and after every change that somebody reports. */
function useHistoryReadings(work: ThreeDWork, context: GenerationContext): () => void {
  const { projectId, pluginType, legacyWorkChannelId } = context;
  const [since] = useState(() => performance.now());
  const bindings = useHistoryBindingsRevision(projectId, pluginType);
  const dataRevision = ProjectDataRevisionStore((state) => state.revision);
  const read = () => void work.history.read(context, { since });
  // biome-ignore lint/correctness/useExhaustiveDependencies: read again after every change.
  useEffect(read, [work, legacyWorkChannelId, bindings, dataRevision]);
  useHistoryReload(read);
  return read;
}

const HISTORY_LATE = 'Completed, but the server history could not be refreshed.';
const RECORDED = 'Completed — recorded in the channel history.';
const NO_FILE = 'Completed, but the server returned no result file.';

interface WorkStatus {
  text: string;
  isFailure?: boolean;
}

/** What runs, or how the last job has ended. */
function useWorkStatus(work: ThreeDWork, entries: readonly MediaHistoryEntry[]): WorkStatus | null {
  const { t } = useTranslation();
  const text = useUiText();
  const { run, unsaved, entries: fresh } = useStore(work.state);
  const isHistoryLate = useStore(work.history.state, ({ failure }) => failure !== null);
  if (run.phase === 'running') return { text: text(run.text) };
  if (run.phase === 'failed' && !(run.failure instanceof OutcomeUnknown)) {
    return { text: text(failureText(run.failure)), isFailure: true };
  }
  // Until it is found, also after a new start.
  const lost = fresh.find(({ status }) => status === 'error');
  if (lost?.error) return { text: lost.error, isFailure: true };
  const isSaved = entries.some(({ id, savedLocally }) => id === unsaved?.entryId && savedLocally);
  if (unsaved && !isSaved) return { text: explainUnsaved(unsaved), isFailure: true };
  if (run.phase !== 'made') {
    // Begun before the last start, or on another computer.
    return entries.some(({ status }) => status === 'pending') ? { text: t('media.generating') } : null;
  }
  return { text: text(isHistoryLate ? HISTORY_LATE : run.hasFile ? RECORDED : NO_FILE) };
}
