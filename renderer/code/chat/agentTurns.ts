import type {
  AgentOutcome,
  AgentTurnInput,
  EarlierTurn,
  TurnListener,
  UnifiedAgent,
} from '../../agents/codeAgent/unifiedAgent';
import type { CurationMessage, StreamingPatch } from '../../agents/sessions/chatMessage';
import { type ChatContext, MessageNotKept } from '../../agents/sessions/chatSession';
import type { SessionSnapshot } from '../../projects/link/sessionSnapshot';
import type { SourceBundle } from '../model/sourceBundle';
import { AgentContextBuilder } from './agentContextBuilder';
import type { ChatHistory } from './chatHistory';
import { agentAnswers, failureMessage, outcomeToMessage, unsentMessage } from './chatRecords';
import { CompletedTurns } from './completedTurns';
import { type RunningTurns, type Turn, turnOf } from './runningTurns';

export type AgentQuestion = Pick<AgentTurnInput, 'model' | 'reasoningEffort' | 'mode' | 'input'>;

interface Parts {
  agent: UnifiedAgent;
  history: ChatHistory;
  running: RunningTurns;
  context: ChatContext;
  newId(): string;
}

const FRAME_MS = 16;
const contextBuilder = new AgentContextBuilder();

/** What comes once the agent has the answers to its questions. */
const turnAfter = (sessionId: string, { id, park }: CurationMessage) => turnOf(sessionId, id, park.userQuery);

/** Has questions answered by the agent of the service, and brings each answer into its conversation. */
export class AgentTurns {
  private readonly completed: CompletedTurns;

  constructor(private readonly parts: Parts) {
    this.completed = new CompletedTurns({ ...parts, projectId: parts.context.projectId });
  }

  async ask(turn: Turn, question: AgentQuestion, files: SourceBundle, account: SessionSnapshot): Promise<void> {
    const { agent, history, running, context } = this.parts;
    const { sessionId, questionId } = turn;
    const { conversationBlocks: blocks = [], summary } = history.find(sessionId) ?? {};
    running.show(turn, { phase: 'preparing' });
    try {
      // The question is kept before anything is asked of the service for it.
      const [isKept] = await Promise.all([history.save(), files.prepareRoot()]);
      if (!running.has(turn)) return;
      if (!isKept) throw new MessageNotKept();
      running.show(turn, { phase: 'reading' });
      const codeGraph = await files.buildCodeGraph();
      if (!running.has(turn) || !account.isCurrent()) return;
      running.show(turn, { phase: 'waiting' });
      const { manifest, body } = contextBuilder.build({ codeGraph, blocks, summary });
      agent.runTurn(
        {
          ...question,
          sessionId,
          localProjectId: context.projectId,
          pluginType: context.pluginType,
          contextManifest: manifest,
          context: body,
          messageId: questionId,
        },
        this.listenerOf(turn, files),
      );
    } catch (error) {
      history.put(sessionId, failureMessage(turn.answerId, error, 'failed'));
      running.hide(turn);
    }
  }

  /** Sends what people have said to the agent's questions. */
  async answer(sessionId: string, questions: CurationMessage, files: SourceBundle): Promise<void> {
    const { agent, history, running } = this.parts;
    const { id: messageId, park } = questions;
    const { interactionId } = park;
    if (!interactionId) return;
    const turn = turnAfter(sessionId, questions);
    running.show(turn, { phase: 'waiting' });
    await history.save();
    // People may have stopped it; and the agent may have gone on with answers that it had already.
    if (!running.has(turn)) return;
    const input = { type: 'curation_answers' as const, answers: agentAnswers(questions) };
    agent.continueInteraction({ sessionId, interactionId, messageId, input }, this.listenerOf(turn, files));
  }

  /** Hears the agent until `leaveEditor`, and goes on with the turns that the application was closed in. */
  async listen(files: SourceBundle): Promise<void> {
    const { projectId: localProjectId, pluginType, legacyWorkChannelId: legacyChannelId } = this.parts.context;
    const answered: [sessionId: string, questions: CurationMessage][] = [];
    const known = await this.parts.agent.enterEditor({ localProjectId, pluginType, legacyChannelId }, (earlier) => {
      const { turn, said } = this.find(earlier) ?? {};
      if (!turn) return null;
      const isAnswered = earlier.isWaiting && said?.kind === 'curation' && said.answers !== undefined;
      if (isAnswered) answered.push([turn.sessionId, said]);
      else if (!earlier.isWaiting) this.parts.running.show(turn, { phase: 'waiting' });
      return { listener: this.listenerOf(isAnswered ? turnAfter(turn.sessionId, said) : turn, files), isAnswered };
    });
    for (const answers of answered) void this.answer(...answers, files);
    this.findUnsent(known);
  }

  /** Questions that nobody answers any more: a turn is written down before it is sent. */
  private findUnsent(known: ReadonlySet<string>): void {
    const { history, running } = this.parts;
    for (const { id, messages } of history.state.getState().sessions) {
      const last = messages.at(-1);
      const isUnsent = last?.role === 'user' && !running.of(id) && !known.has(id);
      if (isUnsent) history.put(id, unsentMessage(turnOf(id, last.id, '').answerId));
    }
  }

  stop(sessionId: string): void {
    const turn = this.parts.running.of(sessionId);
    if (turn?.phase === 'preparing' || turn?.phase === 'reading') {
      // The agent has heard nothing that it could continue: the message is offered again instead.
      void this.take(turn, { status: 'error', text: 'Cancelled.' });
    }
    this.parts.agent.cancel(sessionId);
  }

  private find({ sessionId, messageId }: EarlierTurn) {
    const { messages = [] } = this.parts.history.find(sessionId) ?? {};
    const question = messages.findLast(({ id, role }) => (messageId ? id === messageId : role === 'user'));
    if (!question) return null;
    const text = question.kind === 'curation' ? question.park.userQuery : question.text;
    const turn = turnOf(sessionId, question.id, text);
    return { turn, said: messages.find(({ id }) => id === turn.answerId) };
  }

  private listenerOf(turn: Turn, files: SourceBundle): TurnListener {
    const { history, running } = this.parts;
    let frame: ReturnType<typeof setTimeout> | undefined;
    let latest: { text: string; patch?: StreamingPatch } = { text: '' };
    return {
      sourceResolver: {
        resolveCodeQueries: (...query) => files.resolveCodeQueries(...query),
        resolveHistoryQueries: async (queries) =>
          contextBuilder.resolveHistory(queries, history.find(turn.sessionId)?.conversationBlocks ?? []),
      },
      onProgress: (text, patch) => {
        if (!text.trim() && !patch) return;
        latest = { text, patch };
        // Words come faster than they can be drawn.
        frame ??= setTimeout(() => {
          frame = undefined;
          running.show(turn, { phase: 'writing', ...latest });
        }, FRAME_MS);
      },
      onOutcome: (outcome) => {
        clearTimeout(frame);
        frame = undefined;
        return this.take(turn, outcome);
      },
    };
  }

  /** Resolves once the outcome stands in the conversation as the project keeps it. */
  private async take(turn: Turn, outcome: AgentOutcome): Promise<void> {
    const { history, running } = this.parts;
    const { sessionId, questionId, questionText, answerId } = turn;
    const said = history.find(sessionId)?.messages.find(({ id }) => id === answerId);
    const message = outcomeToMessage(answerId, outcome, questionText);
    running.hide(turn);
    // After a restart it can come again, when people have already decided on it.
    if (!said || said.kind === 'text') history.put(sessionId, message);
    if (outcome.status === 'completed') {
      this.completed.add(sessionId, {
        userMessageId: questionId,
        userText: questionText,
        assistantMessageId: answerId,
        assistantText: message.text,
        assistantSummary: outcome.summary,
      });
    }
    await history.keep();
  }
}
