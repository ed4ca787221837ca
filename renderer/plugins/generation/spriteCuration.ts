import type { ApiClient } from '../../core/api/apiClient';
import { ApiError } from '../../core/api/apiError';
import type { PluginStreamEvent } from '../../core/pluginStreamEvent';
import { awaitStream, isOf, outcomeInReply } from './awaitOutcome';
import { isOutcome } from './correlation';
import { type RequestIdentity, SpriteGenerationCancelled } from './generationErrors';
import type { MediaGenerateRequest } from './mediaGeneration';
import { newSpriteRequestId, SPRITE_SHEET_PATH } from './mediaRequests';
import { PluginRequestAccepted, SpriteCurationRequest } from './serviceReplies';
import type { StreamLog } from './streamLog';

interface SpriteRun {
  api: ApiClient;
  log: StreamLog;
  accepted: PluginRequestAccepted;
  /** For each wait anew: people take their time with the questions. */
  timeoutMs: number;
  recheck(identity: RequestIdentity): Promise<PluginStreamEvent | null>;
  onCuration: MediaGenerateRequest['onSpriteCuration'];
}

/** Answers the questions that the service asks until the sprite sheet ends, and gives the event that ends it. */
export async function runSpriteCuration(run: SpriteRun): Promise<PluginStreamEvent> {
  const { api, log, timeoutMs, recheck, onCuration } = run;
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
    const answers = await onCuration(request);
    const followUp = {
      action: answers ? 'continue' : 'cancel',
      requestId: newSpriteRequestId(),
      workChannelId: reply.workChannelId,
      workChannelMessageId,
      interactionId: request.interactionId,
      ...(answers && { input: { type: 'curation_answers', answers } }),
    };
    const next = await sendFollowUp(api, followUp);
    if (!answers) throw new SpriteGenerationCancelled();
    // The generation stays the same message where the reply names none.
    reply = { ...next, workChannelMessageId: next.workChannelMessageId ?? workChannelMessageId };
  }
}

/** In milliseconds. */
const SEND_AGAIN_AFTER = [1000, 3000, 10_000];

/** What was paid for isn't lost with one answer: the service takes an answer once, so it may be sent again. */
async function sendFollowUp(api: ApiClient, followUp: RequestIdentity): Promise<PluginRequestAccepted> {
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
