import { Backoff } from '../../../shared/backoff';
import type { ApiClient } from '../../core/api/apiClient';
import { ApiError } from '../../core/api/apiError';
import { outcomeOfRequest } from '../../core/api/requestOutcome';
import type { PluginStreamEvent } from '../../core/pluginStreamEvent';
import { awaitStream, isOf, outcomeInReply } from './awaitOutcome';
import { holdsQuestion } from './channelHistory';
import { correlateStreamEvent, isOutcome } from './correlation';
import { GenerationResultUnconfirmed, type RequestIdentity, SpriteGenerationCancelled } from './generationErrors';
import type { MediaGenerateRequest } from './mediaGeneration';
import { newSpriteRequestId, SPRITE_SHEET_PATH } from './mediaRequests';
import { PluginRequestAccepted, type QuestionReply, SpriteCurationRequest } from './serviceReplies';
import type { StreamLog } from './streamLog';

interface SpriteRun {
  api: ApiClient;
  log: StreamLog;
  accepted: PluginRequestAccepted;
  /** For each wait anew: people take their time with the questions. */
  timeoutMs: number;
  /** The end of the request, or the question that it waits with. */
  recheck(identity: RequestIdentity): Promise<PluginStreamEvent | null>;
  /** Nobody else may answer. */
  isOwnerHere(): boolean;
  /** Keeps what the next start has to tell the service; null once it knows, with the message that it goes on in. */
  keepReply(reply: QuestionReply | null, messageId: number): Promise<void>;
  onCuration: MediaGenerateRequest['onSpriteCuration'];
}

/** Answers the questions that the service asks until the sprite sheet ends, and gives the event that ends it. */
export async function runSpriteCuration(run: SpriteRun): Promise<PluginStreamEvent> {
  const { api, log, timeoutMs, isOwnerHere, keepReply, onCuration } = run;
  let reply = run.accepted;
  let position = 0;
  /** The service may tell a question twice, and its history keeps it. */
  const asked = new Set<string>();
  const isNews = (event: PluginStreamEvent): boolean => {
    const question = questionIn(event);
    return question ? !asked.has(question.interactionId) : isOutcome(event.status);
  };

  for (;;) {
    const answered = outcomeInReply(reply);
    if (answered) return answered;

    const identity = reply;
    const recheck = async () => {
      const event = await run.recheck(identity);
      return event && isNews(event) ? event : null;
    };
    const wait = { log, identity, recheck };
    const find = () => {
      while (position < log.events.length) {
        const event = log.events[position++]!;
        if (isNews(event) && isOf(identity, event)) return event;
      }
      return null;
    };
    const event = await awaitStream({ ...wait, timeoutMs, find });
    const request = questionIn(event);
    if (!request) return event;

    const workChannelMessageId = event.work_channel_message_id ?? reply.workChannelMessageId;
    if (!onCuration || workChannelMessageId == null) {
      throw new Error('Sprite curation requires a message ID and an answer handler.');
    }
    const ids = { workChannelId: reply.workChannelId, workChannelMessageId };
    const { interactionId } = request;
    asked.add(interactionId);
    // Nobody will answer a question that the application was closed with.
    const cancellation = cancellationOf(ids, interactionId);
    void keepReply(cancellation, workChannelMessageId);

    /** Resolves when the stream brings the next question or the outcome of the sheet. */
    const hear = (signal: AbortSignal) => {
      const isOwn = (later: PluginStreamEvent) => correlateStreamEvent(ids, later) === 'matched';
      const next = () => log.events.slice(position).find((later) => isNews(later) && isOwn(later)) ?? null;
      const heard = awaitStream({ ...wait, find: next, signal }).then(() => 'heard' as const);
      return heard.catch(() => new Promise<never>(() => {}));
    };

    // The service may time out first.
    const asking = new AbortController();
    const answers = await Promise.race([onCuration(request, asking.signal), hear(asking.signal)]);
    asking.abort();
    // What came while the connection was away is looked for too.
    log.hasGap = true;
    if (answers === 'heard') continue;

    if (!answers) {
      await replyOnce(api, cancellation).catch((failure: unknown) => {
        console.warn('Could not cancel a sprite sheet; it will be tried again.', failure);
        throw new GenerationResultUnconfirmed(ids);
      });
      throw new SpriteGenerationCancelled();
    }
    const answer: QuestionReply = {
      ...cancellation,
      action: 'continue',
      input: { type: 'curation_answers', answers: [...answers] },
    };
    // Before it leaves: whatever happens now, the service gets it.
    await keepReply(answer, workChannelMessageId);
    const sending = new AbortController();
    const taken = replyUntilTaken(api, answer, isOwnerHere).catch((failure: unknown) => {
      if (isOwnerHere() && !(failure instanceof ApiError && failure.status === 401)) throw failure;
      throw new GenerationResultUnconfirmed(ids);
    });
    // The service takes its time, and may go on before it has answered.
    const next = await Promise.race([taken, hear(sending.signal)]);
    taken.catch(() => {});
    sending.abort();
    // The generation stays the same message where the reply names none.
    reply = { ...ids, ...(next !== 'heard' && next), workChannelId: ids.workChannelId };
    reply.workChannelMessageId ??= workChannelMessageId;
    void keepReply(null, reply.workChannelMessageId);
    log.hasGap = true;
  }
}

export const cancellationOf = (
  { workChannelId, workChannelMessageId }: Pick<QuestionReply, 'workChannelId' | 'workChannelMessageId'>,
  interactionId: string,
): QuestionReply => ({
  action: 'cancel',
  requestId: newSpriteRequestId(),
  workChannelId,
  workChannelMessageId,
  interactionId,
});

const LONGEST_PAUSE_MS = 10_000;

/** An expired session refuses everything, and says nothing of the answer. */
const isRefusal = (failure: unknown): failure is ApiError =>
  failure instanceof ApiError && failure.status !== 401 && outcomeOfRequest(failure) === 'refused';

/** null when the service has taken it, and nobody can read what it says. */
const post = (api: ApiClient, reply: QuestionReply): Promise<PluginRequestAccepted | null> =>
  api.post(SPRITE_SHEET_PATH, reply, PluginRequestAccepted).catch((failure: unknown) => {
    if (outcomeOfRequest(failure) === 'taken') return null;
    throw failure;
  });

/**
 * For what may wait: when it doesn't get through now, it is sent again later. null when the service doesn't want it: an
 * earlier try has reached it, or the question is over.
 */
export async function replyOnce(api: ApiClient, reply: QuestionReply): Promise<PluginRequestAccepted | null> {
  return post(api, reply).catch((failure: unknown) => {
    if (isRefusal(failure)) return null;
    throw failure;
  });
}

/**
 * Retries until there is an answer: what was paid for isn't lost with a connection, and the request is idempotent. When
 * a retry is refused, that says nothing: the service may have taken an earlier try.
 */
async function replyUntilTaken(
  api: ApiClient,
  reply: QuestionReply,
  mayTryAgain: () => boolean,
): Promise<PluginRequestAccepted | null> {
  const backoff = new Backoff({ longestMs: LONGEST_PAUSE_MS });
  for (let isRepeat = false; ; isRepeat = true) {
    try {
      return await post(api, reply);
    } catch (failure) {
      if (isRefusal(failure) && (isRepeat || failure.status === 409)) return null;
      if (isRefusal(failure) || (failure instanceof ApiError && failure.status === 401)) throw failure;
      await backoff.wait();
      if (!mayTryAgain()) throw failure;
    }
  }
}

/** Progress needs no answer. */
export function questionIn({ status, data }: PluginStreamEvent): SpriteCurationRequest | null {
  const mayAsk = status === 'streaming' || (status === 'completed' && holdsQuestion({ content: data }));
  return (mayAsk && SpriteCurationRequest.safeParse(data).data) || null;
}
