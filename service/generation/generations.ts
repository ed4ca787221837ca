// The course of every generation: credits are taken, the reply names the ids, progress and the end go out on the
// account's stream, and the outcome stands in the history.

import { randomUUID } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response';
import type { Context } from 'hono';
import { afterReply, refuse, type ServiceEnv } from '../http';
import { languageOf } from '../language';
import { listLater } from '../lateLists';
import { optional } from '../manner';
import type { Pace, Waits } from '../pace';
import { pluginOfKey } from '../pluginCatalog';
import type { Account, ChannelMessage } from '../records';
import type { ServiceState } from '../state';
import type { EventStreams } from '../streams';
import { openWorkChannel } from '../workChannels';
import type { GenerationPlan } from './generationPlan';
import { payFor } from './price';
import type { ResultFiles } from './resultFiles';

export type Content = Record<string, unknown>;
type Outcome = NonNullable<GenerationPlan['outcome']>;

/**
 * Where an outcome is written: a message of its own, which can get another id on the way, or a part of the one that the
 * work began from.
 */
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

/** What is known of a generation that can be asked for by an id of its own. */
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
/** Events and replies travel on different connections: after this time an event has arrived. */
const EVENTS_TRAVEL_MS = 50;

export class Generations {
  readonly jobs = new Map<string, Job>();
  private plans: GenerationPlan[] = [];
  /** Alternates where a reply names only one of the two: whether the last one named its job, not its message. */
  private namesJob = false;
  private readonly running = new Set<Promise<void>>();

  constructor(
    private readonly state: ServiceState,
    private readonly streams: EventStreams,
    readonly results: ResultFiles,
    private readonly pace: Pace,
  ) {}

  plan(next: GenerationPlan): void {
    this.plans.push(next);
  }

  /** Begins with an order and answers the request that brought it. */
  async begin(c: Context<ServiceEnv>, order: Order): Promise<Response> {
    const { account } = c.var;
    const language = languageOf(c);
    const plugin = pluginOfKey(order.pluginKey)!;
    const giveBack = payFor(account, plugin, order.feature, language);
    const plan = this.plans.shift() ?? {};
    let workChannelId: number;
    try {
      workChannelId = openWorkChannel(this.state, account, order, plan.workChannelId);
    } catch (refusal) {
      giveBack();
      throw refusal;
    }
    const entry = order.entry ?? this.addMessage(account, workChannelId, order.content ?? {}, plan.messageId);
    const { furtherMessages } = this.state.manner;
    if (furtherMessages === 'a completed text' && !order.entry)
      this.keepWords(account, entry, 'assistant', 'Understood.');
    const job: Job = {
      email: account.email,
      workChannelId,
      workChannelMessageId: entry.messageId,
      jobStatus: 'running',
      failureCode: null,
      failureStage: null,
    };
    const named = this.namedInReply(order);
    const asyncJobId = named.job ? (plan.asyncJobId ?? randomUUID()) : undefined;
    if (asyncJobId) this.jobs.set(asyncJobId, job);
    if (this.state.manner.runningWork === 'listed') order.entry?.write('running', {});
    const name = { plugin_type: plugin.pluginKey, plugin_name: plugin.title[language] };
    const work: Work = { order, plan, waits: this.pace.begin(), entry, job, name, giveBack };

    if (plan.eventsFirst) {
      // Not beyond the first question: it can only be answered once the reply has named the ids.
      await new Promise<void>((ask) => void this.follow({ ...work, ask }).then(ask));
      await wait(EVENTS_TRAVEL_MS);
    } else afterReply(c, () => void this.follow(work));
    if (plan.lostReply) {
      c.env.outgoing.destroy();
      return RESPONSE_ALREADY_SENT;
    }
    return c.json({
      workChannelId,
      workChannelMessageId: named.message && !plan.anonymousReply ? entry.messageId : undefined,
      asyncJobId,
      predictionId: undefined,
      status: optional(this.state.manner, 'pending'),
      content: undefined,
    });
  }

  private namedInReply({ isJob = false }: Order): { message: boolean; job: boolean } {
    if (!isJob || this.state.manner.modelReplies === 'message and job') return { message: true, job: isJob };
    this.namesJob = !this.namesJob;
    return { message: !this.namesJob, job: this.namesJob };
  }

  /** Lists what was said under the id of the work, beside its result. */
  keepWords({ messages }: Account, { messageId: turnId }: HistoryEntry, role: string, text: string): void {
    const { workChannelId } = messages.find(({ id }) => id === turnId)!;
    const said = { role, status: 'completed', createdAt: new Date().toISOString(), content: { text } };
    messages.push({ id: this.state.nextId(), workChannelId, turnId, ...said });
  }

  job(account: Account, asyncJobId: string) {
    const job = this.jobs.get(asyncJobId);
    if (job?.email !== account.email) return refuse(404, 'There is no such job.');
    const { email: _, ...known } = job;
    return { asyncJobId, ...known };
  }

  /** Waits for those that run. */
  async settled(): Promise<void> {
    await Promise.all(this.running);
  }

  reset(): void {
    this.plans = [];
    this.results.reset();
    this.jobs.clear();
  }

  private follow(work: Work): Promise<void> {
    const run = this.run(work).finally(() => this.running.delete(run));
    this.running.add(run);
    return run;
  }

  private async run(work: Work): Promise<void> {
    const { order, plan, entry } = work;
    try {
      await order.prepare?.(
        (data) => {
          this.tell(work, 'streaming', data);
          work.ask?.();
        },
        entry,
        plan,
      );
      const made = await this.make(work);
      const { outcome = 'completed' } = plan;
      const content = outcome === 'completed' ? made : { error: `The generation ended as planned: ${outcome}.` };
      this.end(work, outcome, { ...content, ...plan.content });
    } catch (error) {
      if (error instanceof Error && error.name === 'AbortError') return; // the service was reset
      if (error instanceof GenerationEnded) return this.end(work, error.status, { error: error.message });
      console.error(error);
      this.end(work, 'failed', { error: 'Something went wrong on our side.' });
    }
  }

  private async make(work: Work): Promise<Content> {
    const { order, plan, waits } = work;
    const making = Promise.resolve(order.make()).then(async (content) => {
      // Made ahead at the real pace, before anybody asks for the file.
      if (this.pace.factor > 0) await this.results.prepare(content.result);
      return content;
    });
    making.catch(() => {}); // it is awaited below, after the events
    const milliseconds = order.seconds * 1000;
    const usual = Math.max(FEWEST_EVENTS, Math.round((milliseconds * this.pace.factor) / BETWEEN_EVENTS_MS));
    const events = plan.progressEvents ?? usual;
    for (let sent = 0; sent < events; sent++) {
      await waits.pause(milliseconds / (events + 1));
      this.tell(work, 'streaming');
    }
    await waits.pause(milliseconds / (events + 1));
    const content = await making;
    if (plan.hold) await waits.hold();
    return content;
  }

  private end(work: Work, outcome: Outcome, content: Content): void {
    const { order, plan, entry, job, giveBack } = work;
    if (outcome !== 'completed') giveBack();
    const status = outcome === 'timeout' ? 'failed' : outcome;
    entry.write(status, content);
    const { prompt } = order.content ?? {};
    if (this.state.manner.saidListed === 'after the answer' && typeof prompt === 'string') {
      this.keepWords(this.state.account(job.email)!, entry, 'user', prompt);
    }
    Object.assign(job, { jobStatus: status, failureCode: status === 'failed' ? 'GENERATION_FAILED' : null });
    const { result, apng, error } = content;
    if (!plan.events?.lost) this.tell(work, outcome, plan.events?.withoutResult ? {} : { result, apng, error });
  }

  private tell({ plan, job, entry, name }: Work, status: string, data?: unknown): void {
    const { workChannelId = job.workChannelId, messageId = entry.messageId } = plan.events ?? {};
    const { manner } = this.state;
    this.streams.send('progress', {
      email: job.email,
      data: {
        event_id: optional(manner, randomUUID()),
        timestamp: optional(manner, new Date().toISOString()),
        plugin_type: optional(manner, name.plugin_type),
        plugin_name: optional(manner, name.plugin_name),
        status,
        work_channel_id: workChannelId,
        ...(messageId !== null && { work_channel_message_id: messageId }),
        data,
      },
    });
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
    const { manner } = this.state;
    const { runningWork } = manner;
    return {
      get messageId() {
        return message.id;
      },
      set messageId(id) {
        message.id = id;
      },
      write(status, added) {
        Object.assign(listLater(message, manner), { status, content: { ...content, ...added } });
        if (runningWork === 'listed') return;
        // What wasn't listed before is the newest now.
        account.messages = [...account.messages.filter((other) => other !== message), message];
      },
    };
  }
}

/** One generation on its way. */
interface Work {
  order: Order;
  plan: GenerationPlan;
  waits: Waits;
  entry: HistoryEntry;
  job: Job;
  /** What the events call the plugin. */
  name: { plugin_type: string; plugin_name: string };
  giveBack(): void;
  /** Called with the first question. */
  ask?(): void;
}
