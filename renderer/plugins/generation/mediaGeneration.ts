// The service that makes images, sprite sheets, icons and sounds, as screens see it. This folder holds what is behind it:
// each generation is a job of the queue (`generationJobs`), from its form (`mediaRequests`), which is sent once
// (`sentRequest`), over its end, which comes with the progress stream (`awaitOutcome`) or is looked up in the service's history
// (`channelHistory`), to its place in the project (`keepResult`). Jobs that nobody follows any more are found again, and end
// in the same place (`jobRecovery`).
import type { GenerationContext } from '../../projects/model/generationContext';
import type { MediaHistoryEntry, MediaHistoryInputs, MediaHistoryOutput } from '../../projects/model/mediaHistory';
import type { HistoryReading } from '../history/historyReading';
import type { CurationGroup, MediaInputConfig } from '../inputs/mediaInputConfig';
import type { Kept } from './keepResult';
import type { CurationAnswer, SpriteCurationRequest } from './serviceReplies';

export interface MediaGenerateRequest {
  context: GenerationContext;
  /** `creditCost` is what this generation costs; the history keeps it. */
  config: Pick<MediaInputConfig, 'outputKind' | 'creditCost'>;
  inputs: MediaHistoryInputs;
  /** In the order of their slots. */
  referenceFiles: readonly File[];
  /** The service has taken the request: its result will be the entry "msg_" and this number. */
  onAccepted?(messageId: number): void;
  /**
   * Answers the questions of a sprite sheet; null cancels the generation, on the service too. The signal tells that the
   * service doesn't wait for an answer any more.
   */
  onSpriteCuration?(request: SpriteCurationRequest, signal: AbortSignal): Promise<readonly CurationAnswer[] | null>;
}

export interface MediaGenerateResult {
  outputs: MediaHistoryOutput[];
  historyEntry: MediaHistoryEntry;
  /** Settles when the result is saved in its project, or can't be. */
  kept: Promise<Kept>;
}

export interface CurationQuestions {
  groups: CurationGroup[];
  /** The answers that the prompt already gives, by group. */
  defaults: Record<string, string[]>;
}

/**
 * Makes images, sprite sheets, icons and sounds. Each generation is a job of the queue from its request to its end.
 *
 * `generate` fails with a `GenerationResultUnconfirmed` when nobody can say what became of the request: its result may
 * still appear in the history. With a `SpriteGenerationCancelled` people have ended it themselves.
 */
export interface MediaGeneration {
  generate(request: MediaGenerateRequest): Promise<MediaGenerateResult>;

  // Only where there is a server:

  /** What to ask before a generation; null for plugins that analyse nothing. */
  analyzeCuration?(request: {
    prompt: string;
    pluginType: string;
    hasReference?: boolean;
  }): Promise<CurationQuestions | null>;
  /** What the server keeps of the plugin, newest first; null while it knows nothing of it. */
  listHistory?(context: GenerationContext, reading?: HistoryReading): Promise<MediaHistoryEntry[] | null>;
  deleteHistory?(context: GenerationContext, messageIds: readonly number[]): Promise<void>;
  /** Looks for the result of an unconfirmed job; whether it was found, and the job has succeeded. */
  recheckResult?(job: { projectId: string; id: string }): Promise<boolean>;
  /**
   * Looks for the results of all jobs that ended without one, as after a crash. Whoever asks meanwhile shares the run. What
   * could not be saved is tried again after a while, and at once in a project that people have just opened.
   */
  recoverPendingResults?(openedProjectId?: string): Promise<void>;
}
