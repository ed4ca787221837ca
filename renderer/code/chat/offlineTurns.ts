/*
 * Sends one question to the code agent and shows the growing answer as a running turn. At the end
 * the finished messages go into the history, or else the text so far with a failure message.
 * Errors are handled here, so callers need not wait for the turn.
 */
import type { CodeAgent } from '../../agents/codeAgent/codeAgent';
import type { ChatContext, ChatSession } from '../../agents/sessions/chatSession';
import { engineProfileOf } from '../model/engineProfile';
import type { ChatHistory } from './chatHistory';
import { failureMessage, textMessage } from './chatRecords';
import type { RunningTurns, Turn } from './runningTurns';

/** Writes the file with which the offline agent begins. */
export type WriteAgentFile = (fileName: string, content: string) => unknown;

interface Parts {
  agent: CodeAgent;
  history: ChatHistory;
  running: RunningTurns;
  context: ChatContext;
  newId(): string;
}

/** Has questions answered where the agent of the service is out of reach. */
export class OfflineTurns {
  constructor(private readonly parts: Parts) {}

  /** `session` is as it was before the question. */
  async ask(turn: Turn, session: ChatSession, writeFile: WriteAgentFile): Promise<void> {
    const { agent, history, running, context, newId } = this.parts;
    // Declared outside the `try`, so that what has arrived survives a failure.
    let text = '';
    running.show(turn, { phase: 'waiting' });
    try {
      const { messages, scaffold, remoteWorkspaceId } = await agent.processTurn({
        sessionId: session.id,
        userText: turn.questionText,
        lang: engineProfileOf(context.pluginType),
        isFirstTurn: !session.messages.some(({ role }) => role === 'user'),
        modelId: agent.getModelOptions()[0]?.id ?? '',
        context,
        remoteWorkspaceId: session.remoteWorkspaceId,
        onChunk: (chunk) => {
          // Chunks are only pieces, so the whole text so far is shown each time: "ab" and "c" give
          // "abc".
          text += chunk;
          running.show(turn, { phase: 'writing', text });
        },
      });
      // Comes before the messages are stored: if writing fails, the turn ends as a failure.
      if (scaffold) await writeFile(scaffold.fileName, scaffold.content);
      history.put(session.id, ...messages);
      if (remoteWorkspaceId !== undefined) history.changeSession(session.id, (now) => ({ ...now, remoteWorkspaceId }));
    } catch (error) {
      const partial = text ? [textMessage(turn.answerId, text)] : [];
      history.put(session.id, ...partial, failureMessage(newId(), error));
    } finally {
      // Runs on success and failure alike; otherwise the session would go on counting as busy.
      running.hide(turn);
    }
  }
}
