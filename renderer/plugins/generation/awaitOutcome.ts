import { Backoff } from '../../../shared/backoff';
import { lookAgain } from '../../core/lookAgain';
import type { PluginStreamEvent } from '../../core/pluginStreamEvent';
import { correlateStreamEvent, isOutcome } from './correlation';
import { GenerationResultUnconfirmed, type RequestIdentity } from './generationErrors';
import type { PluginRequestAccepted } from './serviceReplies';
import type { StreamLog } from './streamLog';

/** Backoff after a poll that failed. */
const PAUSES = { firstMs: 500, longestMs: 15_000 };
/** A connection can die silently, as when the computer sleeps. So the service is also polled at this interval. */
const ASK_EVERY_MS = 30_000;

interface Wait<T> {
  log: StreamLog;
  identity: RequestIdentity;
  /** Absent for a wait that only the service ends. */
  timeoutMs?: number;
  /** Looks through the log, also after each new event; null when there is nothing yet. What it throws ends the wait. */
  find(): T | null;
  /**
   * Polls the service's history in place of the stream: after a gap in its events, at intervals, and at the timeout.
   * `isInDoubt`: the connection may be dead.
   */
  recheck?(isInDoubt: boolean): Promise<T | null>;
  /** Aborted when nobody waits any more. */
  signal?: AbortSignal;
}

/** A timeout is no failure: nobody knows what became of the request, and it may still be finished. */
export async function awaitStream<T>({ log, identity, timeoutMs, find, recheck, signal }: Wait<T>): Promise<T> {
  const found = find();
  if (found !== null) return found;

  const ends: (() => void)[] = [];
  let isOver = false;
  try {
    return await new Promise<T>((resolve, reject) => {
      // Settles once. Afterwards `find` must not run: it would skip events of the log that the next wait needs.
      const settle = (end: () => void) => {
        if (!isOver) end();
        isOver = true;
      };
      const look = () => {
        if (isOver) return;
        try {
          const now = find();
          if (now !== null) settle(() => resolve(now));
          else void closeGap();
        } catch (failure) {
          settle(() => reject(failure));
        }
      };
      let isChecking = false;
      let isInDoubt = false;
      let connections = 0;
      const closeGap = async () => {
        if (!recheck || isChecking) return;
        isChecking = true;
        const backoff = new Backoff(PAUSES);
        while (log.hasGap && !isOver) {
          log.hasGap = false;
          try {
            const missed = await recheck(isInDoubt);
            if (missed !== null) settle(() => resolve(missed));
            // The request had ended without an event: the connection is dead.
            if (missed !== null && isInDoubt) void log.reopenStream();
          } catch {
            log.hasGap = true;
            await backoff.wait();
          }
        }
        isChecking = false;
      };
      const giveUp = async () => {
        const last = (await recheck?.(isInDoubt).catch(() => null)) ?? null;
        settle(() => (last === null ? reject(new GenerationResultUnconfirmed(identity)) : resolve(last)));
      };

      // The log subscribed first, so it holds each event, and knows of each gap, before these are called.
      ends.push(
        log.stream.subscribe(look),
        log.stream.subscribeConnection(() => {
          isInDoubt = false;
          void closeGap();
          connections += 1;
          const connection = connections;
          // What ended while the connection was lost may not be listed yet.
          void lookAgain(async () => {
            if (isOver || connection !== connections) return true;
            log.hasGap = true;
            return closeGap().then(() => isOver);
          });
        }),
      );
      signal?.addEventListener('abort', () => settle(() => reject(signal.reason)));
      const timer = timeoutMs === undefined ? undefined : setTimeout(() => void giveUp(), timeoutMs);
      const doubt = setInterval(() => {
        isInDoubt = true;
        log.hasGap = true;
        void closeGap();
      }, ASK_EVERY_MS);
      ends.push(
        () => clearTimeout(timer),
        () => clearInterval(doubt),
      );
      void closeGap();
    });
  } finally {
    for (const end of ends) end();
  }
}

type OutcomeWait = Pick<Wait<PluginStreamEvent>, 'log' | 'timeoutMs' | 'recheck'>;

/** The event that ends the request, however it ended. */
export async function awaitGenerationOutcome(
  accepted: PluginRequestAccepted,
  { log, timeoutMs, recheck }: OutcomeWait,
): Promise<PluginStreamEvent> {
  const answered = outcomeInReply(accepted);
  if (answered) return answered;
  const find = () => log.events.find((event) => isOutcome(event.status) && isOf(accepted, event)) ?? null;
  return awaitStream({ log, identity: accepted, timeoutMs, find, recheck });
}

interface SharedWait extends Required<OutcomeWait> {
  /** Whether what an event brings is the request's; null where nobody can say. */
  isOwn(event: PluginStreamEvent): boolean | null;
}

/**
 * As `awaitGenerationOutcome`, for a request without a message id, whose events can't be told from those of others. Each
 * terminal event triggers a poll; unless it shows whose it is, only `recheck` knows the outcome.
 */
export async function awaitSharedOutcome(
  accepted: PluginRequestAccepted,
  { log, timeoutMs, recheck, isOwn }: SharedWait,
): Promise<PluginStreamEvent> {
  const answered = outcomeInReply(accepted);
  if (answered) return answered;
  let position = 0;
  let hasNews = false;
  const ends: PluginStreamEvent[] = [];
  const find = () => {
    for (const event of log.events.slice(position)) {
      const match = correlateStreamEvent(accepted, event);
      if (!isOutcome(event.status) || match === 'unmatched') continue;
      if (match === 'matched') ends.push(event);
      hasNews = true;
      log.hasGap = true;
    }
    position = log.events.length;
    return null;
  };
  const ask = async (isInDoubt: boolean) => {
    const own = (await recheck(isInDoubt)) ?? ends.find(isOwn) ?? null;
    if (!own && hasNews) throw new Error('Another request has ended, or the service is not up to date yet.');
    // Of several events that may be the request's, none can be trusted to bring its result.
    const [told, ...others] = ends.filter((event) => isOwn(event) !== false);
    return told && others.length === 0 && told.status === own?.status ? told : own;
  };
  return awaitStream({ log, identity: accepted, timeoutMs, find, recheck: ask });
}

/** A request that had nothing to wait for is answered with its result. */
export function outcomeInReply(reply: PluginRequestAccepted): PluginStreamEvent | null {
  const { status, workChannelId, workChannelMessageId, content } = reply;
  if (!isOutcome(status)) return null;
  return { status, work_channel_id: workChannelId, work_channel_message_id: workChannelMessageId, data: content };
}

/** Throws when nobody can say whose event it is, though it may be the request's. */
export function isOf(identity: RequestIdentity, event: PluginStreamEvent): boolean {
  const match = correlateStreamEvent(identity, event);
  if (match !== 'unconfirmed') return match === 'matched';
  const { workChannelId, workChannelMessageId } = identity;
  const resultMessageId = event.work_channel_message_id;
  console.info('[generation-correlation]', {
    workspaceId: workChannelId,
    requestMessageId: workChannelMessageId,
    resultMessageId,
    match,
  });
  throw new GenerationResultUnconfirmed({ workChannelId, workChannelMessageId });
}
