import type {
  AgentOutcome,
  AgentTurnInput,
  EarlierTurn,
  EditorListener,
  TurnListener,
  UnifiedAgent,
} from '../../agents/codeAgent/unifiedAgent';
import type { CurationMessage } from '../../agents/sessions/chatMessage';
import { type ChatContext, MessageNotKept } from '../../agents/sessions/chatSession';
import type { SessionSnapshot } from '../../projects/link/sessionSnapshot';
import type { SourceBundle } from '../model/sourceBundle';
import { AgentContextBuilder } from './agentContextBuilder';
import type { ChatHistory } from './chatHistory';
import {
  agentAnswers,
  failureMessage,
  outcomeToMessage,
  stoppedMessage,
  unknownMessage,
  unsentMessage,
  type Written,
} from './chatRecords';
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

/** The turn that goes on with the answers to the agent's questions. */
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
      // The agent may change a file that people have pasted lines of, without asking for it: it counts as given.
      const pasted = question.input.references.map(({ path }) => ({ queryId: path, path, startLine: 1 }));
      const reading = files.resolveCodeQueries(pasted).catch(() => []);
      const [codeGraph] = await Promise.all([files.buildCodeGraph(), reading]);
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
    // Meanwhile people may have stopped the turn, or the agent has ended it with answers that it had already.
    if (!running.has(turn)) return;
    const input = { type: 'curation_answers' as const, answers: agentAnswers(questions) };
    agent.continueInteraction({ sessionId, interactionId, messageId, input }, this.listenerOf(turn, files));
  }

  /**
   * Hears the agent until `leaveEditor`, and goes on with the turns that the application was closed in. Fails when it can't;
   * `onKnown` is called as soon as all turns are shown that are under way.
   */
  async listen(files: SourceBundle, onKnown: () => void): Promise<void> {
    const { projectId: localProjectId, pluginType, legacyWorkChannelId: legacyChannelId } = this.parts.context;
    const answered: [sessionId: string, questions: CurationMessage][] = [];
    await this.parts.agent.enterEditor(
      { localProjectId, pluginType, legacyChannelId },
      {
        resume: (earlier) => {
          const { turn, said } = this.find(earlier) ?? {};
          if (!turn) return null;
          const isAnswered = earlier.isWaiting && said?.kind === 'curation' && said.answers !== undefined;
          const next = isAnswered ? turnAfter(turn.sessionId, said) : turn;
          if (isAnswered) answered.push([turn.sessionId, said]);
          // People were told that a doubtful turn has failed: it goes on in the background, and they needn't wait for it.
          const isDoubtful = said?.kind === 'text';
          if (isAnswered || !(earlier.isWaiting || isDoubtful)) this.parts.running.show(next, { phase: 'waiting' });
          return { listener: this.listenerOf(next, files), isAnswered, isDoubtful };
        },
        onKnown: (known) => {
          this.findUnanswered(known);
          onKnown();
        },
      },
    );
    for (const answers of answered) void this.answer(...answers, files);
  }

  /** Finds orphaned questions, whose turn was never sent: each turn is written down before that. */
  private findUnanswered({ turns, isDamaged }: Parameters<EditorListener['onKnown']>[0]): void {
    const { history, running } = this.parts;
    for (const { id, messages } of history.state.getState().sessions) {
      const last = messages.at(-1);
      if (last?.role !== 'user' || running.of(id)?.questionId === last.id) continue;
      if (turns.some(({ sessionId, messageId = last.id }) => sessionId === id && messageId === last.id)) continue;
      const { answerId } = turnOf(id, last.id, '');
      history.put(id, isDamaged ? unknownMessage(answerId) : unsentMessage(answerId));
    }
  }

  stop(sessionId: string): void {
    const { agent, history, running } = this.parts;
    const turn = running.of(sessionId);
    if (turn?.phase === 'preparing' || turn?.phase === 'reading') {
      // The agent has heard nothing that it could continue: the message is offered again instead.
      history.put(sessionId, stoppedMessage(turn.answerId));
      running.hide(turn);
    }
    agent.cancel(sessionId);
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
    let latest: Written = { text: '' };
    return {
      sourceResolver: {
        resolveCodeQueries: (...query) => files.resolveCodeQueries(...query),
        resolveHistoryQueries: async (queries) =>
          contextBuilder.resolveHistory(queries, history.find(turn.sessionId)?.conversationBlocks ?? []),
      },
      onProgress: (text, patch) => {
        if (!text.trim() && !patch) return;
        latest = { text, patch };
        // Throttled: words come faster than they can be rendered.
        frame ??= setTimeout(() => {
          frame = undefined;
          running.show(turn, { phase: 'writing', ...latest });
        }, FRAME_MS);
      },
      onOutcome: (outcome) => {
        clearTimeout(frame);
        frame = undefined;
        return this.take(turn, outcome, latest);
      },
    };
  }

  /** Resolves once the outcome stands in the conversation as the project keeps it. */
  private async take(turn: Turn, outcome: AgentOutcome, written: Written): Promise<void> {
    const { history, running } = this.parts;
    const { sessionId, questionId, questionText, answerId } = turn;
    const { messages = [], conversationBlocks: blocks = [] } = history.find(sessionId) ?? {};
    const said = messages.find(({ id }) => id === answerId);
    const message = outcomeToMessage(answerId, outcome, questionText, written);
    running.hide(turn);
    // After a restart an outcome can be a duplicate, on which people have decided already; or the service has lost it.
    const isKept = blocks.some(({ assistantMessageId }) => assistantMessageId === answerId);
    const isNews = !said || (said.kind === 'text' && !isKept);
    if (isNews) history.put(sessionId, message);
    // What was stopped can be continued: the agent has to know of it.
    if (outcome.status === 'completed' || outcome.status === 'cancelled') {
      this.completed.add(sessionId, {
        userMessageId: questionId,
        userText: questionText,
        assistantMessageId: answerId,
        assistantText: isNews ? message.text : said.text,
        assistantSummary: outcome.status === 'completed' ? outcome.summary : '',
      });
    }
    await history.keep();
  }
}
