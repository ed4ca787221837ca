import { errorCode } from '../../../shared/errorCode';
import { mayPass } from '../../core/diskFailure';
import { lookAgain } from '../../core/lookAgain';
import type { GenerationContext } from '../../projects/model/generationContext';
import type { MediaHistory, MediaHistoryEntry, MediaHistoryOutput } from '../../projects/model/mediaHistory';

/** What a job leaves in its project. */
export type Made =
  /** A new entry of the history, with its files. */
  | { kind: 'entry'; entry: MediaHistoryEntry; references?: readonly File[] }
  /** A further file of an entry, which the project may not have yet. */
  | { kind: 'file'; entryId: string; output: MediaHistoryOutput; entry?: MediaHistoryEntry }
  /** Only the service's history shows it. */
  | { kind: 'nothing' };

/** Where a result is once its saving has ended. */
export type Kept =
  | { isKept: true; entry?: MediaHistoryEntry }
  /** `willRetry`: the failure may be temporary, and the result is saved as soon as it passes. */
  | { isKept: false; entry?: MediaHistoryEntry; failure: unknown; willRetry: boolean };

/** What is being saved, or was since the start, by the addresses of the files. */
const arrivals = new Map<string, Promise<Kept>>();

export function noteArrival(made: Made, kept: Promise<Kept>): void {
  const outputs = made.kind === 'entry' ? made.entry.outputs : made.kind === 'file' ? [made.output] : [];
  for (const { url } of outputs) if (url) arrivals.set(url, kept);
}

/** Where the project has a file, once it has arrived there. People may go on with a result before it is saved. */
export async function savedPath({
  url = '',
  localPath,
}: Pick<MediaHistoryOutput, 'url' | 'localPath'>): Promise<string | undefined> {
  const kept = await arrivals.get(url);
  return kept?.entry?.outputs.find((output) => output.url === url)?.localPath ?? localPath;
}

export type ResultPlace = Pick<MediaHistory, 'archiveEntry' | 'appendOutput'>;

/** The one place where results are saved: all of them come here, followed to their end or found again. Never fails. */
export async function keepResult(place: ResultPlace, context: GenerationContext, made: Made): Promise<Kept> {
  const kept = await save(place, context, made);
  if (kept.isKept || errorCode(kept.failure) !== 'REFUSED') return kept;
  // The file may come later than the news of it. The references are saved by now.
  const rest = made.kind === 'entry' ? { ...made, references: undefined } : made;
  const later = await lookAgain(async () => {
    const again = await save(place, context, rest);
    return again.isKept ? again : null;
  });
  return later ?? kept;
}

async function save(place: ResultPlace, context: GenerationContext, made: Made): Promise<Kept> {
  if (made.kind === 'nothing') return { isKept: true };
  try {
    if (made.kind === 'file') {
      const { saveFailure } = await place.appendOutput(context, made.entryId, made.output, made.entry);
      return saveFailure ? unsaved(saveFailure) : { isKept: true };
    }
    const entry = await place.archiveEntry(context, made.entry, made.references);
    const failed = entry.outputs.find(({ saveFailure }) => saveFailure);
    return failed ? { ...unsaved(failed.saveFailure), entry } : { isKept: true, entry };
  } catch (failure) {
    console.warn('Could not save a result in its project.', failure);
    return unsaved(failure);
  }
}

const unsaved = (failure: unknown) => ({ isKept: false, failure, willRetry: mayPass(failure) }) as const;
