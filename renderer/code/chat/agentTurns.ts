import type {
  AgentOutcome,
  AgentTurnInput,
  EarlierTurn,
  TurnListener,
  UnifiedAgent,
} from '../../agents/codeAgent/unifiedAgent';
import type { CurationMessage, StreamingPatch } from '../../agents/sessions/chatMessage';
import type { ChatContext } from '../../agents/sessions/chatSession';
import type { SessionSnapshot } from '../../projects/link/sessionSnapshot';
import type { SourceBundle } from '../model/sourceBundle';
import { AgentContextBuilder } from './agentContextBuilder';
import type { ChatHistory } from './chatHistory';
import { agentAnswers, failureMessage, outcomeToMessage } from './chatRecords';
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
      await Promise.all([files.prepareRoot(), history.save()]);
      if (!running.has(turn)) return;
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
    const turn = turnOf(sessionId, messageId, park.userQuery);
    running.show(turn, { phase: 'waiting' });
    await history.save();
    const input = { type: 'curation_answers' as const, answers: agentAnswers(questions) };
    agent.continueInteraction({ sessionId, interactionId, messageId, input }, this.listenerOf(turn, files));
  }

  /** Hears the agent until `leaveEditor`, and goes on with the turns that the application was closed in. */
  async listen(files: SourceBundle): Promise<void> {
    const { projectId: localProjectId, pluginType, legacyWorkChannelId: legacyChannelId } = this.parts.context;
    const unsent: [sessionId: string, questions: CurationMessage][] = [];
    await this.parts.agent.enterEditor({ localProjectId, pluginType, legacyChannelId }, (earlier) => {
      const { turn, said } = this.find(earlier) ?? {};
      if (!turn) return null;
      if (!earlier.isWaiting) this.parts.running.show(turn, { phase: 'waiting' });
      // The application may have ended before they had left.
      else if (said?.kind === 'curation' && said.answers) unsent.push([turn.sessionId, said]);
      return this.listenerOf(turn, files);
    });
    for (const [sessionId, questions] of unsent) void this.answer(sessionId, questions, files);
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
        return this.take(turn, outcome, files);
      },
    };
  }

  /** Resolves once the outcome stands in the conversation as the project keeps it. */
  private async take(turn: Turn, outcome: AgentOutcome, files?: SourceBundle): Promise<void> {
    const { history, running } = this.parts;
    const { sessionId, questionId, questionText, answerId } = turn;
    const said = history.find(sessionId)?.messages.find(({ id }) => id === answerId);
    const message = outcomeToMessage(answerId, outcome, questionText);
    running.hide(turn);
    // After a restart it can come again, when people have already answered it or decided on it.
    if (!said || said.kind === 'text') history.put(sessionId, message);
    else if (said.kind === 'curation' && said.answers && files) void this.answer(sessionId, said, files);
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
