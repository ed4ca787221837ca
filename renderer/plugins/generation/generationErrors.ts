import { z } from 'zod';
import { ApiError } from '../../core/api/apiError';
import { ExplainedError } from '../../core/explainedError';
import type { PluginStreamEvent } from '../../core/pluginStreamEvent';

/** The request that an event or a result is compared with. */
export interface RequestIdentity {
  workChannelId: number;
  workChannelMessageId?: number | null;
}

/**
 * Nobody knows yet what has become of a request. Something may have been made, and paid for: a retry would make a
 * duplicate.
 */
export class OutcomeUnknown extends ExplainedError {
  /** The job that it is looked for under. */
  jobId?: string;
}

/** A result that couldn't be matched to its request. It was paid for, and may stand in the history. */
export class GenerationResultUnconfirmed extends OutcomeUnknown {
  override readonly name = 'GenerationResultUnconfirmed';

  constructor(readonly identity: RequestIdentity) {
    super(
      'The result could not be attributed to this request. Refresh history to check the server result; automatic saving is paused.',
      'media.resultUnconfirmed',
    );
  }
}

/** No answer came, or none that can be read. The request may have arrived all the same, and be paid for. */
export class GenerationUnanswered extends OutcomeUnknown {
  override readonly name = 'GenerationUnanswered';

  constructor(cause: unknown) {
    super(
      'No answer came. The request may have arrived all the same: check history before you generate again.',
      'media.requestUnanswered',
      { cause },
    );
  }
}

/** For the histories of projects and channels: one that was deleted, or is another account's, has nothing to tell. */
export function unlessClosed(failure: unknown): null {
  if (failure instanceof ApiError && [403, 404].includes(failure.status)) return null;
  throw failure;
}

/** People have ended the generation at one of its questions. */
export class SpriteGenerationCancelled extends Error {
  override readonly name = 'SpriteGenerationCancelled';

  constructor() {
    super('Sprite generation was cancelled.');
  }
}

/** What the service says of a generation that it has ended without a result. */
const Explained = z.object({
  error: z
    .union([z.string(), z.object({ message: z.string() }).transform(({ message }) => message)])
    .pipe(z.string().min(1)),
});

/** The service has ended a generation with another status than "completed". */
export class GenerationEnded extends ExplainedError {
  override readonly name = 'GenerationEnded';
  /** In the person's language; null when the service gives none. */
  readonly reason: string | null;
  readonly isCancelled: boolean;

  constructor(
    { status, work_channel_id, data }: PluginStreamEvent,
    operation = 'Generation',
    /** The message that tells of the failure as well, and of nothing else. */
    readonly messageId: number | null = null,
  ) {
    const reason = Explained.safeParse(data).data?.error ?? null;
    super(
      reason ?? `${operation} ${status} (work channel ${work_channel_id}).`,
      reason === null ? 'media.endedWithoutResult' : null,
    );
    this.reason = reason;
    this.isCancelled = status === 'cancelled';
  }
}
