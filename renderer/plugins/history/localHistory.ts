import { AccountPlaces } from '../../core/accountPlaces';
import type { AppServices } from '../../core/services';
import type { GenerationContext } from '../../projects/model/generationContext';
import type { MediaHistory, MediaHistoryEntry } from '../../projects/model/mediaHistory';
import { mediaHistoryRevisionStore, ProjectDataRevisionStore } from '../../projects/model/revisionStores';
import { MOST_PROJECTS } from './serverHistory';

interface Reading {
  version: string;
  entries: Promise<MediaHistoryEntry[]>;
}

type Place = Pick<GenerationContext, 'projectId' | 'pluginType' | 'legacyWorkChannelId'>;
type Readings = AccountPlaces<Place, { latest?: Reading }>;

const readings = new WeakMap<Pick<MediaHistory, 'listEntries'>, Readings>();

const createReadings = (): Readings =>
  new AccountPlaces(
    ({ projectId, pluginType, legacyWorkChannelId = '' }) => [projectId, pluginType, legacyWorkChannelId].join(':'),
    () => ({}),
    { groupOf: ({ projectId }) => projectId, most: MOST_PROJECTS },
  );

/** What the project keeps of a plugin's results, cached until it changes: long histories take a while to read. */
export function readLocalHistory(
  { mediaHistory }: Pick<AppServices, 'mediaHistory'>,
  context: GenerationContext,
): Promise<readonly MediaHistoryEntry[]> {
  const version = `${mediaHistoryRevisionStore.getState().revision}:${ProjectDataRevisionStore.getState().revision}`;
  const known = readings.get(mediaHistory) ?? createReadings();
  readings.set(mediaHistory, known);
  const place = known.at(context);
  if (place.latest?.version === version) return place.latest.entries;
  const reading = { version, entries: mediaHistory.listEntries(context) };
  place.latest = reading;
  reading.entries.catch(() => {
    if (place.latest === reading) place.latest = undefined;
  });
  return reading.entries;
}
