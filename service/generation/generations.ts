// The course of every generation: credits are taken, the reply names the ids, progress and the end go out on the
// account's stream, and the outcome stands in the history.
import { randomUUID } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import type { Context } from 'hono';
import { refuse, type ServiceEnv } from '../http';
import { languageOf } from '../language';
import { pluginOfKey } from '../pluginCatalog';
import type { Account, ChannelMessage } from '../records';
import type { ServiceState } from '../state';
import type { EventStreams } from '../streams';
import { openWorkChannel } from '../workChannels';
import { priceOf, takeCredits } from './credits';
import type { ResultFiles } from './resultFiles';
import type { Course, GenerationPlan, GenerationSteering } from './steering';

export type Content = Record<string, unknown>;
type Outcome = NonNullable<GenerationPlan['outcome']>;

/** Where an outcome is written: a message of its own, or a part of the one that the work began from. */
export interface HistoryEntry {
  messageId: number;
  write(status: string, content: Content): void;
}

/** What somebody has asked for, once the request is understood. */
export interface Order {
  pluginKey: string;
  projectId?: number | undefined;
  workChannelId?: number | undefined;
  /** One of the plugin's priced features. */
  feature?: string;
  /** How long it takes at the real pace. */
  seconds: number;
  /** Can be asked for by an id of its own while it runs. */
  isJob?: boolean;
  /** Absent: a new message, which tells this from the start. */
  entry?: HistoryEntry;
  content?: Content;
  /** What has to be settled before the work begins; `tell` sends data with a "streaming" event. */
  prepare?(tell: (data: unknown) => void, entry: HistoryEntry, plan: GenerationPlan): Promise<void>;
  /** Answers what the outcome adds to the content: `result` and the like. */
  make(): Promise<Content> | Content;
}

/** Ends a generation without a result, with a reason for whoever asked for it. */
export class GenerationEnded extends Error {
  constructor(
    readonly status: Exclude<Outcome, 'completed'>,
    message: string,
  ) {
    super(message);
  }
}

interface Job {
  email: string;
  workChannelId: number;
  workChannelMessageId: number;
  jobStatus: string;
  failureCode: string | null;
  failureStage: string | null;
}

/** A "streaming" event comes about so often. */
const BETWEEN_EVENTS_MS = 400;
const FEWEST_EVENTS = 3;
/** Events and replies come by different ways; after so long an event is there. */
const EVENTS_TRAVEL_MS = 50;

export class Generations {
  private readonly jobs = new Map<string, Job>();

  constructor(
    private readonly state: ServiceState,
    private readonly streams: EventStreams,
    private readonly results: ResultFiles,
    private readonly steering: GenerationSteering,
  ) {}

  /** Begins with an order and answers the request that brought it. */
  async begin(c: Context<ServiceEnv>, order: Order): Promise<Response> {
    const { account } = c.var;
    const plugin = pluginOfKey(order.pluginKey)!;
    const language = languageOf(c);
    const giveBack = takeCredits(account, plugin, priceOf(plugin, order.feature), language);
    const course = this.steering.begin();
    const { plan } = course;
    let workChannelId: number;
    try {
      workChannelId = openWorkChannel(this.state, account, order, plan.workChannelId);
    } catch (refusal) {
      giveBack();
      throw refusal;
    }
    const entry = order.entry ?? this.addMessage(account, workChannelId, order.content ?? {}, plan.messageId);
    const asyncJobId = order.isJob ? (plan.asyncJobId ?? randomUUID()) : undefined;
    const job: Job = {
      email: account.email,
      workChannelId,
      workChannelMessageId: entry.messageId,
      jobStatus: 'running',
      failureCode: null,
      failureStage: null,
    };
    if (asyncJobId) this.jobs.set(asyncJobId, job);
    order.entry?.write('running', {});

    const tell = (status: string, data?: unknown) => {
      const { workChannelId: channel = workChannelId, messageId = entry.messageId } = plan.events ?? {};
      this.streams.send('progress', {
        email: account.email,
        data: {
          event_id: randomUUID(),
          timestamp: new Date().toISOString(),
          plugin_type: plugin.pluginKey,
          plugin_name: plugin.title[language],
          status,
          work_channel_id: channel,
          ...(messageId !== null && { work_channel_message_id: messageId }),
          data,
        },
      });
    };
    const end = (outcome: Outcome, content: Content) => {
      if (outcome !== 'completed') giveBack();
      entry.write(outcome, content);
      Object.assign(job, { jobStatus: outcome, failureCode: outcome === 'failed' ? 'GENERATION_FAILED' : null });
      const { result, apng, error } = content;
      if (!plan.events?.lost) tell(outcome, plan.events?.withoutResult ? {} : { result, apng, error });
    };
    let ask = () => {};
    const hasAsked = new Promise<void>((resolve) => {
      ask = resolve;
    });
    const run = async () => {
      try {
        await order.prepare?.(
          (data) => {
            tell('streaming', data);
            ask();
          },
          entry,
          plan,
        );
        const made = await this.work(order, course, tell);
        const outcome = plan.outcome ?? 'completed';
        const content = outcome === 'completed' ? made : { error: `The generation ended as planned: ${outcome}.` };
        end(outcome, { ...content, ...plan.content });
      } catch (error) {
        if (error instanceof Error && error.name === 'AbortError') return; // the service has started afresh
        if (error instanceof GenerationEnded) return end(error.status, { error: error.message });
        console.error(error);
        end('failed', { error: 'Something went wrong on our side.' });
      }
    };

    if (plan.eventsFirst) {
      // A question can only be answered by somebody who knows the ids.
      await Promise.race([run(), hasAsked]);
      await wait(EVENTS_TRAVEL_MS);
    } else if (c.env.outgoing.destroyed)
      void run(); // who asked for it has left, and finds it in the history
    else c.env.outgoing.once('close', () => void run());
    return c.json({
      workChannelId,
      ...(!plan.anonymousReply && { workChannelMessageId: entry.messageId }),
      asyncJobId,
      status: 'pending',
    });
  }

  job(account: Account, asyncJobId: string) {
    const job = this.jobs.get(asyncJobId);
    if (job?.email !== account.email) return refuse(404, 'There is no such job.');
    const { email: _, ...known } = job;
    return { asyncJobId, ...known };
  }

  reset(): void {
    this.steering.reset();
    this.results.reset();
    this.jobs.clear();
  }

  private async work(
    order: Order,
    { plan, pause, finish }: Course,
    tell: (status: string, data?: unknown) => void,
  ): Promise<Content> {
    const making = Promise.resolve(order.make()).then(async (content) => {
      // At the real pace the file is there before anybody asks for it.
      if (this.steering.pace > 0) await this.results.prepare(content.result);
      return content;
    });
    making.catch(() => {}); // it is awaited below, after the events
    const usual = Math.max(FEWEST_EVENTS, Math.round((order.seconds * this.steering.pace * 1000) / BETWEEN_EVENTS_MS));
    const events = plan.progressEvents ?? usual;
    for (let sent = 0; sent < events; sent++) {
      await pause((order.seconds * 1000) / (events + 1));
      tell('streaming');
    }
    await pause((order.seconds * 1000) / (events + 1));
    const content = await making;
    await finish();
    return content;
  }

  private addMessage(
    account: Account,
    workChannelId: number,
    content: Content,
    id = this.state.nextId(),
  ): HistoryEntry {
    const message: ChannelMessage = {
      id,
      workChannelId,
      role: 'assistant',
      status: 'pending',
      createdAt: new Date().toISOString(),
      content,
    };
    account.messages.push(message);
    return {
      messageId: id,
      write: (status, added) => Object.assign(message, { status, content: { ...content, ...added } }),
    };
  }
}
