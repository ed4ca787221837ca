// The course of a planning turn: the reply names it, documents and text go out on the progress stream while they are
// written, and what remains stands in the conversation.

import { randomUUID } from 'node:crypto';
import { listLater } from '../../lateLists';
import { optional } from '../../manner';
import { pluginCatalog } from '../../pluginCatalog';
import type { Account } from '../../records';
import type { ServiceState } from '../../state';
import { payForWords } from '../credits';
import type { Course } from '../steering';
import type { Conversation, PlanDocument } from './conversation';
import type { PlanAnswer, WrittenDocument } from './planner';

export const PLAN_AGENT = 'PLAN_AGENT';
const THINKING_MS = 700;
/** The pause after a part that the last version has too. */
const KNOWN_PART_MS = 40;
const UNDERSTOOD = { en: 'Understood.', ko: '알겠습니다.', fr: 'Compris.' };

const plugin = pluginCatalog.find(({ pluginKey }) => pluginKey === PLAN_AGENT)!;

interface PlanTurn {
  account: Account;
  conversation: Conversation;
  id: number;
  course: Course;
  /** What the agent has to say, once the turns before have ended. */
  think(): PlanAnswer;
}

type Tell = (status: string, data: unknown, planned?: { id?: string }) => Promise<void>;

export class PlanTurns {
  constructor(private readonly state: ServiceState) {}

  /** Begins when the conversation's last turn has ended. */
  run(turn: PlanTurn): Promise<void> {
    const { conversation, course, id } = turn;
    const { manner } = this.state;
    const tell: Tell = (status, data, planned = {}) => {
      const { id: eventId, ...over } = planned;
      const envelope = {
        event_id: optional(manner, randomUUID()),
        timestamp: optional(manner, new Date().toISOString()),
        plugin_type: optional(manner, PLAN_AGENT),
        plugin_name: optional(manner, plugin.title[conversation.language]),
        work_channel_id: conversation.id,
        work_channel_message_id: id,
      };
      return course.send({ id: eventId, data: { ...envelope, status, data, ...over } });
    };
    conversation.lastTurn = conversation.lastTurn
      .then(() => this.play(turn, tell))
      .catch(async (error: Error) => {
        if (error.name === 'AbortError') return; // the service was reset
        console.error(error);
        await this.fail(turn, tell, 'Something went wrong on our side.').catch(() => {});
      });
    return conversation.lastTurn;
  }

  remember(
    { account, conversation, id: turnId }: Pick<PlanTurn, 'account' | 'conversation' | 'id'>,
    role: 'user' | 'assistant',
    content: Record<string, unknown>,
    status: 'completed' | 'failed' = 'completed',
  ): void {
    const { manner } = this.state;
    const said = account.messages.findLast((message) => message.turnId === turnId && message.role === 'user');
    const isFirst = !account.messages.some(({ id }) => id === turnId);
    const id = isFirst ? turnId : this.state.nextId();
    conversation.remember({ id, turnId, role, status, content });
    if (said && role === 'assistant' && manner.saidListed === 'after the answer') {
      account.messages = [...account.messages.filter((message) => message !== said), said];
    }
  }

  /** What people have said, before anybody has thought about it. */
  take(turn: PlanTurn, text: string): void {
    this.remember(turn, 'user', { text });
    const { furtherMessages } = this.state.manner;
    if (furtherMessages === 'a completed text')
      this.remember(turn, 'assistant', { text: UNDERSTOOD[turn.conversation.language] });
  }

  private async play(turn: PlanTurn, tell: Tell): Promise<void> {
    const { course, conversation } = turn;
    const { events, says, failure } = course.planned;
    if (events) {
      for (const { status = 'streaming', data = {}, ...event } of events) {
        this.rememberEnd(turn, status, data);
        await tell(String(status), data, event);
      }
      return;
    }
    await course.pause(THINKING_MS);
    const answer = says ? plannedAnswer(says) : turn.think();
    for (const [index, document] of answer.documents.entries()) await this.write(document, index, course, tell);
    await course.say(answer.text, (text) => tell('streaming', { type: 'text_delta', text }));

    if (failure !== undefined) return this.fail(turn, tell, failure);
    if (answer.questions) {
      const interactionId = randomUUID();
      const { text, ...request } = answer.questions;
      conversation.open = { interactionId, turnId: turn.id, questions: request.questions };
      const data = { type: 'curation_request', interaction_id: interactionId, ...request };
      this.remember(turn, 'assistant', this.state.manner.keptQuestions === 'as text' ? { text } : data);
      return tell('streaming', { ...data, text });
    }
    conversation.open = null;
    const texts = answer.documents.map((document) => this.keep(conversation, document));
    payForWords(turn.account, PLAN_AGENT, [answer.text, ...texts].join(' '));
    this.remember(turn, 'assistant', { text: answer.text });
    await tell('completed', { text: answer.text });
  }

  private fail(turn: PlanTurn, tell: Tell, message: string): Promise<void> {
    this.remember(turn, 'assistant', { error: message }, 'failed');
    return tell('failed', { error: message });
  }

  private async write(
    { id, name, version, pieces }: WrittenDocument,
    index: number,
    course: Course,
    tell: Tell,
  ): Promise<void> {
    const operation = { type: 'delta', delta_type: 'document', operation_index: index };
    await tell('streaming', {
      ...operation,
      document_event: 'operation_started',
      name,
      ...(id !== null && { document_id: id }),
      ...(version > 1 && { base_version: version - 1 }),
    });
    const add = (markdown: string) =>
      tell('streaming', { ...operation, document_event: 'markdown_delta', markdown_delta: markdown });
    for (const { text, known } of pieces) {
      if (!known) await course.say(text, add);
      else {
        await add(text);
        await course.pause(KNOWN_PART_MS);
      }
    }
  }

  /** Answers the new text of the document, for the bill. */
  private keep(conversation: Conversation, written: WrittenDocument): string {
    const createdAt = new Date().toISOString();
    const markdown = written.pieces.map(({ text }) => text).join('');
    const known = conversation.documents.find(({ id }) => id === written.id);
    const document: PlanDocument = known ?? {
      id: written.id ?? this.state.nextId(),
      name: written.name,
      updatedAt: createdAt,
      design: null,
      versions: [],
    };
    if (!known) conversation.documents.push(document);
    const { version } = written;
    Object.assign(document, { updatedAt: createdAt, design: written.design });
    const added = {
      version,
      fileName: `${document.name.replace(/\.md$/i, '').replace(/[^\p{L}\p{N} _-]/gu, '_')}_v${version}.md`,
      createdAt,
      downloadUrl: this.state.addUpload({
        type: 'text/markdown; charset=utf-8',
        bytes: new TextEncoder().encode(markdown),
      }),
      changeSummary: written.changeSummary || null,
    };
    document.versions.push(listLater(added, this.state.manner));
    return written.pieces.flatMap(({ text, known }) => (known ? [] : text)).join(' ');
  }

  /** Planned events that end a turn stand in the history like its own. */
  private rememberEnd(turn: PlanTurn, status: unknown, data: unknown): void {
    if (status !== 'completed' && status !== 'failed') return;
    this.remember(turn, 'assistant', { ...(data as Record<string, unknown>) }, status);
  }
}

const plannedAnswer = ({ text, documents }: NonNullable<Course['planned']['says']>): PlanAnswer => ({
  text,
  questions: null,
  documents: documents.map(({ documentId = null, markdown, ...document }) => ({
    ...document,
    id: documentId,
    design: null,
    pieces: [{ text: markdown, known: false }],
  })),
});
