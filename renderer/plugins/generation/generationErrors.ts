/** The request that an event or a result is compared with. */
export interface RequestIdentity {
  workChannelId: number;
  workChannelMessageId?: number | null;
}

/** A result that nobody could tie to its request. It was paid for, and may stand in the history. */
export class GenerationResultUnconfirmed extends Error {
  override readonly name = 'GenerationResultUnconfirmed';

  constructor(readonly identity: RequestIdentity) {
    super(
      'The result could not be attributed to this request. Refresh history to check the server result; automatic saving is paused.',
    );
  }
}

/** People have ended the generation at one of its questions. */
export class SpriteGenerationCancelled extends Error {
  override readonly name = 'SpriteGenerationCancelled';

  constructor() {
    super('Sprite generation was cancelled.');
  }
}

/** What is said of a generation that the service has ended with another status than "completed". */
export function endedWithoutResult(status: string, workChannelId: number, operation = 'Generation'): string {
  return `${operation} ${status} (work channel ${workChannelId}).`;
}
