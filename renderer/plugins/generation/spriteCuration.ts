import type { ApiClient } from '../../core/api/apiClient';
import { ApiError } from '../../core/api/apiError';
import type { PluginStreamEvent } from '../../core/pluginStreamEvent';
import { awaitStream, isOf, outcomeInReply } from './awaitOutcome';
import { isOutcome } from './correlation';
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
  recheck(identity: RequestIdentity): Promise<PluginStreamEvent | null>;
  /** Nobody else may answer. */
  isOwnerHere(): boolean;
  /** Keeps what the next start has to tell the service; null once it knows. */
  keepReply(reply: QuestionReply | null): Promise<void>;
  onCuration: MediaGenerateRequest['onSpriteCuration'];
}

/** Answers the questions that the service asks until the sprite sheet ends, and gives the event that ends it. */
export async function runSpriteCuration(run: SpriteRun): Promise<PluginStreamEvent> {
  const { api, log, timeoutMs, recheck, isOwnerHere, keepReply, onCuration } = run;
  let reply = run.accepted;
  let position = 0;
  for (;;) {
    const answered = outcomeInReply(reply);
    if (answered) return answered;

    const identity = reply;
    const wait = { log, identity, timeoutMs, recheck: () => recheck(identity) };
    const find = () => {
      while (position < log.events.length) {
        const event = log.events[position++]!;
        if (isRelevant(event) && isOf(identity, event)) return event;
      }
      return null;
    };
    const event = await awaitStream({ ...wait, find });
    if (event.status !== 'streaming') return event;

    const request = SpriteCurationRequest.parse(event.data);
    const workChannelMessageId = event.work_channel_message_id ?? reply.workChannelMessageId;
    if (!onCuration || workChannelMessageId == null) {
      throw new Error('Sprite curation requires a message ID and an answer handler.');
    }
    const ids = { workChannelId: reply.workChannelId, workChannelMessageId };
    const { interactionId } = request;
    const about = { requestId: newSpriteRequestId(), ...ids, interactionId };
    // Nobody will answer a question that the application was closed with.
    const cancellation: QuestionReply = { action: 'cancel', ...about };
    void keepReply(cancellation);

    // The service may lose its patience first.
    const asking = new AbortController();
    const findEnd = () =>
      log.events.slice(position).find((later) => isOutcome(later.status) && isOf(ids, later)) ?? null;
    const ended = awaitStream({ ...wait, find: findEnd, signal: asking.signal }).then(() => 'ended' as const);
    const answers = await Promise.race([
      onCuration(request, asking.signal),
      ended.catch(() => new Promise<never>(() => {})),
    ]);
    asking.abort();
    if (answers === 'ended') {
      log.hasGap = true;
      continue;
    }

    if (!answers) {
      await replyLate(api, cancellation).catch((failure: unknown) => {
        console.warn('Could not cancel a sprite sheet; it will be tried again.', failure);
        throw new GenerationResultUnconfirmed(ids);
      });
      throw new SpriteGenerationCancelled();
    }
    const answer: QuestionReply = {
      action: 'continue',
      ...about,
      input: { type: 'curation_answers', answers: [...answers] },
    };
    // Before it leaves: whatever happens now, the service gets it.
    await keepReply(answer);
    const next = await sendUntilTaken(api, answer, isOwnerHere).catch((failure: unknown) => {
      if (isOwnerHere() && !(failure instanceof ApiError && failure.status === 401)) throw failure;
      throw new GenerationResultUnconfirmed(ids);
    });
    void keepReply(null);
    // The generation stays the same message where the reply names none.
    reply = { ...next, workChannelMessageId: next.workChannelMessageId ?? workChannelMessageId };
    // While the connection was away, the end may have come too.
    log.hasGap = true;
  }
}

/** For what may wait: when it doesn't get through now, a later start tries again. */
export async function replyLate(api: ApiClient, reply: QuestionReply): Promise<void> {
  let tries = 0;
  await sendUntilTaken(api, reply, () => tries++ < MOST_LATE_TRIES);
}

const MOST_LATE_TRIES = 4;
const FIRST_PAUSE_MS = 1000;
const LONGEST_PAUSE_MS = 10_000;
/** It is answered at once, or the connection has gone. */
const TIMEOUT_MS = 30_000;

/**
 * The same request again until there is an answer to it: what was paid for isn't lost with a connection, and the service takes
 * it once. A question that isn't open any more has been answered by an earlier try, or is over.
 */
async function sendUntilTaken(
  api: ApiClient,
  reply: QuestionReply,
  mayTryAgain: () => boolean,
): Promise<PluginRequestAccepted> {
  for (let pause = FIRST_PAUSE_MS; ; pause = Math.min(pause * 2, LONGEST_PAUSE_MS)) {
    try {
      return await api.post(SPRITE_SHEET_PATH, reply, PluginRequestAccepted, { timeoutMs: TIMEOUT_MS });
    } catch (failure) {
      const status = failure instanceof ApiError ? failure.status : 0;
      if (status === 409) return { workChannelId: reply.workChannelId };
      if (status >= 400 && status < 500) throw failure;
      await new Promise((next) => setTimeout(next, pause));
      if (!mayTryAgain()) throw failure;
    }
  }
}

/** Progress needs no answer. */
function isRelevant({ status, data }: PluginStreamEvent): boolean {
  return isOutcome(status) || (status === 'streaming' && SpriteCurationRequest.safeParse(data).success);
}
