import type { AppServices } from '../../core/services';
import type { GenerationContext } from '../../projects/model/generationContext';
import type { MediaHistory, MediaHistoryEntry } from '../../projects/model/mediaHistory';
import { mediaHistoryRevisionStore, ProjectDataRevisionStore } from '../../projects/model/revisionStores';

interface Reading {
  version: string;
  entries: Promise<MediaHistoryEntry[]>;
}

const readings = new WeakMap<Pick<MediaHistory, 'listEntries'>, Map<string, Reading>>();

/**
 * What the project keeps of a plugin's results. Whoever asks before it has changed gets the same reading: long histories
 * take a while.
 */
export function readLocalHistory(
  { mediaHistory }: Pick<AppServices, 'mediaHistory'>,
  context: GenerationContext,
): Promise<readonly MediaHistoryEntry[]> {
  const { projectId, pluginType, legacyWorkChannelId = '' } = context;
  const key = [projectId, pluginType, legacyWorkChannelId].join(':');
  const version = `${mediaHistoryRevisionStore.getState().revision}:${ProjectDataRevisionStore.getState().revision}`;
  const known = readings.get(mediaHistory) ?? new Map<string, Reading>();
  readings.set(mediaHistory, known);
  const earlier = known.get(key);
  if (earlier?.version === version) return earlier.entries;
  const reading = { version, entries: mediaHistory.listEntries(context) };
  known.set(key, reading);
  reading.entries.catch(() => {
    if (known.get(key) === reading) known.delete(key);
  });
  return reading.entries;
}
