// A task of the code agent: from a person's message to the answer, with the questions that come up in between. Its events
// are counted over the whole task.
import { randomUUID } from 'node:crypto';
import { refuse } from '../../http';
import type { Manner } from '../../manner';
import type { Course } from '../steering';
import type { Continue, Given } from './requests';

type Kind = keyof Given;

/** The question that each kind of data answers. */
const questionTypes: Record<Kind, string> = {
  code_data: 'code_request',
  history_data: 'history_request',
  curation_answers: 'curation_request',
};

export class CodeTask {
  readonly id: string;
  readonly operationId = `op_${randomUUID()}`;
  private sequence = 0;
  private question: {
    interactionId: string;
    kind: Kind;
    tell(): Promise<void>;
    answer(given: Given[Kind]): void;
  } | null = null;
  /** Called when the task waits for an answer, or has ended. */
  private onRest = () => {};

  constructor(
    private readonly manner: Manner,
    private readonly operationType: 'agent' | 'summary',
    private requestId: string,
    private course: Course,
  ) {
    this.id = course.planned.taskId ?? `task_${randomUUID()}`;
  }

  /** A test has planned that the turn fails. */
  get fails(): boolean {
    return this.course.planned.failure !== undefined;
  }

  /** Does the work, or what a test has planned in its place, until the task waits or has ended. */
  begin(work: () => Promise<void>): Promise<void> {
    return this.untilRest(async () => {
      if (!(await this.sendPlanned())) await work();
      this.onRest();
    });
  }

  /** Refuses what nobody has asked for; else answers how to go on with it. */
  take({ requestId, interactionId, input }: Continue, course: Course): () => Promise<void> {
    const { question } = this;
    const isAsked = question?.interactionId === interactionId && question.kind === input.type;
    // A test that has planned the question plans the answer to it too.
    if (!isAsked && !course.planned.events) refuse(this.manner.staleAnswer, 'The agent no longer waits for this.');
    this.question = null;
    this.requestId = requestId;
    this.course = course;
    // The reply is still to come.
    if (input.type === 'curation_answers' && this.manner.codeQuestions === 'twice') question?.tell().catch(() => {});
    return () =>
      this.untilRest(async () => {
        if (await this.sendPlanned()) return this.onRest();
        // The resumed work calls `onRest` itself.
        question!.answer(input.type === 'curation_answers' ? input.answers : input.results);
      });
  }

  private untilRest(act: () => Promise<void>): Promise<void> {
    return new Promise((resolve) => {
      this.onRest = resolve;
      act().catch(async (error: Error) => {
        if (error.name !== 'AbortError') {
          console.error(error);
          await this.tell('failed', { message: 'Something went wrong on our side.' }).catch(() => {});
        } // else the service was reset
        this.onRest();
      });
    });
  }

  private async sendPlanned(): Promise<boolean> {
    const { events } = this.course.planned;
    for (const { type, data, ...event } of events ?? []) {
      await this.tell(String(type ?? 'delta'), (data ?? {}) as Record<string, unknown>, event);
    }
    return events !== undefined;
  }

  pause(ms: number): Promise<void> {
    return this.course.pause(ms);
  }

  say(text: string, tell = (word: string) => this.tell('delta', { text: word })): Promise<void> {
    return this.course.say(text, tell);
  }

  /** Asks the client, and waits for what it sends. */
  async ask<K extends Kind>(kind: K, data: Record<string, unknown>): Promise<Given[K]> {
    const interactionId = `interaction_${randomUUID()}`;
    const tell = () => this.tellItem({ responseType: questionTypes[kind], interactionId, data });
    const answer = new Promise<Given[K]>((resolve) => {
      this.question = { interactionId, kind, tell, answer: (given) => resolve(given as Given[K]) };
    });
    await tell();
    this.onRest();
    return answer;
  }

  /** A question, or the answer. */
  tellItem(item: Record<string, unknown>): Promise<void> {
    return this.tell('delta', { delta_type: 'response_item', item: this.named(item) });
  }

  /** The names of all fields as the service's manner has them. */
  private named(value: unknown): unknown {
    if (this.manner.agentFields === 'camelCase' || typeof value !== 'object' || value === null) return value;
    if (Array.isArray(value)) return value.map((entry) => this.named(entry));
    const inSnakeCase = (name: string) => name.replace(/[A-Z]/g, (capital) => `_${capital.toLowerCase()}`);
    return Object.fromEntries(Object.entries(value).map(([name, field]) => [inSnakeCase(name), this.named(field)]));
  }

  async end(data: Record<string, unknown>): Promise<void> {
    const { failure } = this.course.planned;
    if (failure === undefined) await this.tell('completed', data);
    else await this.tell('failed', { message: failure });
  }

  async tell(
    type: string,
    data: Record<string, unknown> = {},
    { id, ...planned }: { id?: string } = {},
  ): Promise<void> {
    this.sequence += 1;
    const envelope = {
      type,
      operationType: this.operationType,
      operationId: this.operationId,
      requestId: this.requestId,
      taskId: this.operationType === 'agent' ? this.id : undefined,
      sequence: this.sequence,
      status: type === 'completed' || type === 'failed' ? type : 'running',
      ...planned,
    };
    await this.course.send({
      ...(id !== undefined && { id }),
      data: { ...(this.named(envelope) as object), data },
    });
  }
}
