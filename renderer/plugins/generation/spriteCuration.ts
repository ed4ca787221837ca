import type { ApiClient } from '../../core/api/apiClient';
import { ApiError } from '../../core/api/apiError';
import type { PluginStreamEvent } from '../../core/pluginStreamEvent';
import { awaitStream, isOf, outcomeInReply } from './awaitOutcome';
import { isOutcome } from './correlation';
import { GenerationResultUnconfirmed, type RequestIdentity, SpriteGenerationCancelled } from './generationErrors';
import type { MediaGenerateRequest } from './mediaGeneration';
import { newSpriteRequestId, SPRITE_SHEET_PATH } from './mediaRequests';
import { type CurationAnswer, PluginRequestAccepted, SpriteCurationRequest } from './serviceReplies';
import type { StreamLog } from './streamLog';

interface SpriteRun {
  api: ApiClient;
  log: StreamLog;
  accepted: PluginRequestAccepted;
  /** For each wait anew: people take their time with the questions. */
  timeoutMs: number;
  recheck(identity: RequestIdentity): Promise<PluginStreamEvent | null>;
  /** Keeps the question that waits for its answer; null once it has one. */
  keepQuestion(interactionId: string | null): Promise<void>;
  onCuration: MediaGenerateRequest['onSpriteCuration'];
}

/** Answers the questions that the service asks until the sprite sheet ends, and gives the event that ends it. */
export async function runSpriteCuration(run: SpriteRun): Promise<PluginStreamEvent> {
  const { api, log, timeoutMs, recheck, keepQuestion, onCuration } = run;
  let reply = run.accepted;
  let position = 0;
  for (;;) {
    const answered = outcomeInReply(reply);
    if (answered) return answered;

    const identity = reply;
    const find = () => {
      while (position < log.events.length) {
        const event = log.events[position++]!;
        if (isRelevant(event) && isOf(identity, event)) return event;
      }
      return null;
    };
    const event = await awaitStream({ log, identity, timeoutMs, find, recheck: () => recheck(identity) });
    if (event.status !== 'streaming') return event;

    const request = SpriteCurationRequest.parse(event.data);
    const workChannelMessageId = event.work_channel_message_id ?? reply.workChannelMessageId;
    if (!onCuration || workChannelMessageId == null) {
      throw new Error('Sprite curation requires a message ID and an answer handler.');
    }
    const { workChannelId } = reply;
    const { interactionId } = request;
    void keepQuestion(interactionId);
    const answers = await onCuration(request);
    if (!answers) {
      await cancelQuestion(api, { workChannelId, workChannelMessageId }, interactionId).catch((failure: unknown) => {
        console.warn('Could not cancel a sprite sheet; it will be tried again.', failure);
        throw new GenerationResultUnconfirmed({ workChannelId, workChannelMessageId });
      });
      throw new SpriteGenerationCancelled();
    }
    // Before the answer leaves: what is answered must not be cancelled any more.
    await keepQuestion(null);
    const next = await sendFollowUp(api, {
      action: 'continue',
      requestId: newSpriteRequestId(),
      workChannelId,
      workChannelMessageId,
      interactionId,
      input: { type: 'curation_answers', answers },
    }).catch(async (failure: unknown) => {
      if (!(failure instanceof ApiError && failure.status === 401)) throw failure;
      // The session has ended, and the service still asks: it is given up as soon as its owner is back.
      await keepQuestion(interactionId);
      throw new GenerationResultUnconfirmed({ workChannelId, workChannelMessageId });
    });
    // The generation stays the same message where the reply names none.
    reply = { ...next, workChannelMessageId: next.workChannelMessageId ?? workChannelMessageId };
  }
}

/** Ends a generation whose question nobody will answer. It costs nothing then. */
export async function cancelQuestion(api: ApiClient, ids: RequestIdentity, interactionId: string): Promise<void> {
  await sendFollowUp(api, { action: 'cancel', requestId: newSpriteRequestId(), ...ids, interactionId });
}

interface FollowUp extends RequestIdentity {
  action: 'continue' | 'cancel';
  requestId: string;
  interactionId: string;
  input?: { type: 'curation_answers'; answers: readonly CurationAnswer[] };
}

/** In milliseconds. */
const SEND_AGAIN_AFTER = [1000, 3000, 10_000];

/** What was paid for isn't lost with one answer: the service takes an answer once, so it may be sent again. */
async function sendFollowUp(api: ApiClient, followUp: FollowUp): Promise<PluginRequestAccepted> {
  for (let attempt = 0; ; attempt += 1) {
    try {
      return await api.post(SPRITE_SHEET_PATH, followUp, PluginRequestAccepted);
    } catch (failure) {
      const status = failure instanceof ApiError ? failure.status : 0;
      // An earlier one has arrived after all.
      if (attempt > 0 && status === 409) return { workChannelId: followUp.workChannelId };
      const pause = SEND_AGAIN_AFTER[attempt];
      if (pause === undefined || (status >= 400 && status < 500)) throw failure;
      await new Promise((next) => setTimeout(next, pause));
    }
  }
}

/** Progress needs no answer. */
function isRelevant({ status, data }: PluginStreamEvent): boolean {
  return isOutcome(status) || (status === 'streaming' && SpriteCurationRequest.safeParse(data).success);
}
