// One request to the planning agent, followed on the progress stream to its outcome.
import type { PluginStreamEvent } from '../../../core/pluginStreamEvent';
import { awaitStream } from '../../../plugins/generation/awaitOutcome';
import { isOutcome } from '../../../plugins/generation/correlation';
import { GenerationResultUnconfirmed } from '../../../plugins/generation/generationErrors';
import { PluginStreamEventData } from '../../../plugins/generation/serviceReplies';
import type { StreamLog } from '../../../plugins/generation/streamLog';
import { asFields, textOf } from '../../codeAgent/fields';
import { type PlanningState, PlanTurnFailed, type PlanTurnListener, type PlanTurnResult } from '../planningAgent';
import { interactionIn, type PlanTurnPlace } from './planHistory';
import { answerMessage, parseCurationRequest } from './planMessages';
import { PlanStreamReader } from './planStream';
import { planText } from './planTexts';

/** An agent that has said nothing for so long won't any more. */
export const PLAN_OUTCOME_TIMEOUT_MS = 600_000;

/** An agent at work tells its words faster than this. */
const NEXT_WORD_MS = 3000;

interface FollowedTurn {
  /** Begun before the request was sent. */
  log: StreamLog;
  accepted: PlanTurnPlace;
  listener: PlanTurnListener;
  timeoutMs?: number;
  /** Aborted when nobody waits any more. */
  signal?: AbortSignal;
  /** Looks the outcome up where the service keeps it; null while there is none. */
  lookUp(): Promise<PluginStreamEvent | null>;
  /** Gets a text that was looked up. It may only have been said on the way: the turn is followed on. Else it ends the turn. */
  onAnswer?(event: PluginStreamEvent): void;
}

/** Tells the listener everything since the request, once and in order, and gives the event that ends the turn. */
export async function awaitPlanOutcome({
  log,
  accepted,
  listener,
  timeoutMs = PLAN_OUTCOME_TIMEOUT_MS,
  signal,
  lookUp,
  onAnswer,
}: FollowedTurn): Promise<PluginStreamEvent> {
  const { workChannelId, workChannelMessageId, answered } = accepted;
  log.keepOnly(workChannelId);
  const reader = new PlanStreamReader(listener);
  let position = 0;
  let answer: PluginStreamEvent | null = null;
  const find = () => {
    while (position < log.events.length) {
      const event = log.events[position++]!;
      // Skips events of the turn before, and of the next one, which people can begin as soon as there is an answer.
      const turnId = event.work_channel_message_id ?? workChannelMessageId;
      if (turnId < workChannelMessageId || turnId > (answer?.work_channel_message_id ?? turnId)) continue;
      if (answered !== undefined && interactionIn(event.data) === answered) continue;
      reader.read(event);
      if (isOutcome(event.status) || isCurationRequestEvent(event)) return event;
    }
    return null;
  };
  const recheck = async (isInDoubt: boolean) => {
    const heard = log.events.length;
    const outcome = await lookUp();
    if (!outcome) return null;
    if (heard > 0) {
      await new Promise((next) => setTimeout(next, NEXT_WORD_MS));
      if (log.events.length > heard) return null;
    }
    if (!onAnswer || outcome.status !== 'completed' || isCurationRequestEvent(outcome)) return outcome;
    if (JSON.stringify(outcome) === JSON.stringify(answer)) return null;
    answer = outcome;
    onAnswer(outcome);
    if (isInDoubt) void log.reopenStream();
    return null;
  };
  try {
    return await awaitStream({ log, identity: accepted, timeoutMs, find, recheck, signal });
  } catch (error) {
    if (!(error instanceof GenerationResultUnconfirmed)) throw error;
    if (answer) return answer;
    throw new Error(planText('Plan 작업 결과를 기다리는 시간이 초과되었습니다.'));
  }
}

const isCurationRequestEvent = ({ data }: PluginStreamEvent) => asFields(data)?.type === 'curation_request';

/** What the turn has come to; fails when that is nothing. */
export function planTurnResult(
  event: PluginStreamEvent,
  { workChannelMessageId, answered }: PlanTurnPlace,
  { pendingCuration: _, ...state }: PlanningState,
): PlanTurnResult {
  const { status, data, work_channel_message_id } = event;
  const failed = () => new PlanTurnFailed(planText('Plan 작업을 완료하지 못했습니다.'));
  const messageId = work_channel_message_id ?? workChannelMessageId;
  // The place of an answer can be that of the questions: its own number comes with what follows it.
  const saidId = answered === undefined ? workChannelMessageId : messageId;
  const fields = asFields(data);
  const { text, documents } = PluginStreamEventData.safeParse(data).data ?? {};
  if (fields?.type === 'curation_request') {
    const interactionId = textOf(fields, 'interaction_id', 'interactionId');
    const questions = interactionId && parseCurationRequest(data, interactionId, messageId);
    if (questions) {
      const pendingCuration = { interactionId, workChannelMessageId: messageId };
      return { state: { ...state, pendingCuration }, messages: [questions], workChannelMessageId: saidId };
    }
    // Questions that can't be read can't be answered, and without an answer the agent goes no further.
    if (!text) throw failed();
  } else if (status !== 'completed') {
    throw failed();
  }
  return {
    state,
    messages: [answerMessage(text || planText('작업이 완료되었습니다.'), messageId)],
    ...(documents && { documents }),
    workChannelMessageId: saidId,
  };
}
