import { useEffect, useMemo, useState } from 'react';
import { useStore } from 'zustand';
import type { ComposerMessage } from '../../agents/composer/buildComposerMessage';
import type { ChatMessage } from '../../agents/sessions/chatMessage';
import type { ChatContext } from '../../agents/sessions/chatSession';
import { useServices } from '../../core/services';
import { withMessages } from './chatHistory';
import { textMessage } from './chatRecords';
import { type CodeChat, codeChats, type LentWorkbench } from './codeChat';
import type { PatchUnderWay } from './patchDecisions';
import type { RunningTurn, TurnState } from './runningTurns';
import { useAgentModelChoice } from './useAgentModelChoice';

const ACTIVITIES: Readonly<Record<TurnState['phase'], string>> = {
  preparing: 'Preparing workspace',
  reading: 'Reading project context',
  waiting: 'Waiting for response',
  writing: 'Writing response',
};

/** What the workbench shows of the code chat, and what people can do there. */
export function useCodeAgentChat(context: ChatContext, workbench: LentWorkbench) {
  const services = useServices();
  const [chat] = useState(() => codeChats.at({ context, services }));
  const { files } = workbench;
  const agent = files && services.unifiedCodeAgent;
  useEffect(() => chat.lend(workbench));
  useEffect(() => chat.open(), [chat]);
  useEffect(() => (files ? chat.listen(files) : undefined), [chat, files]);

  const { history } = chat;
  const { phase, sessions, activeId } = useStore(history.state);
  const turn = useStore(chat.turns.state, (turns) => turns[activeId]);
  const patches = useStore(chat.patches.underWay);
  const { model, effort, agentMode, models, ...choice } = useAgentModelChoice(agent, chat.choice);
  const isReady = useStore(chat.isReady) || !agent;
  const said = isReady ? sessions.find(({ id }) => id === activeId)?.messages : undefined;

  const sendInput = (input: ComposerMessage) => {
    chat.sent.set(activeId, input);
    return chat.send({ input, model, reasoningEffort: effort, mode: agentMode });
  };
  const sendPrompt = (prompt: string) => {
    const text = prompt.trim();
    if (text)
      void sendInput({ displayText: text, content: [{ type: 'text', text }], pendingFiles: [], references: [] });
  };
  return {
    ...choice,
    model,
    effort,
    agentMode,
    agentModels: agent ? models : undefined,
    messages: useMemo(() => shownMessages(said ?? [], turn, patches), [said, turn, patches]),
    sessions: useMemo(() => sessions.map(({ id, title }) => ({ id, title })).reverse(), [sessions]),
    activeSessionId: activeId,
    historyLoading: phase === 'reading' || !isReady,
    busy: turn !== undefined || Object.values(patches).some(({ sessionId }) => sessionId === activeId),
    streaming: turn?.phase === 'writing',
    activity: turn && ACTIVITIES[turn.phase],
    sendInput,
    sendPrompt,
    lastSent: () => chat.sent.get(activeId),
    chooseOption: (messageId: string, choiceId: string) => {
      const label = chat.choose(messageId, choiceId);
      if (label) sendPrompt(label);
    },
    submitCuration: (...answers: Parameters<CodeChat['answerQuestions']>) => chat.answerQuestions(...answers),
    decidePatchChange: (...decision: Parameters<CodeChat['decide']>) => chat.decide(...decision),
    newSession: () => history.newSession(),
    switchSession: (id: string) => history.change({ activeId: id }),
    renameSession: (id: string, title: string) => history.renameSession(id, title),
    deleteSession: (id: string) => chat.deleteSession(id),
    cancelTurn: () => chat.stop(activeId),
  };
}

/** With the answer that is being written, and the decisions that count once their patch is made. */
function shownMessages(
  said: readonly ChatMessage[],
  turn: RunningTurn | undefined,
  patches: Readonly<Record<string, PatchUnderWay>>,
): readonly ChatMessage[] {
  const messages = said.map((message) => {
    const changes = patches[message.id]?.changes;
    return message.kind === 'patchApproval' && changes ? { ...message, changes: [...changes] } : message;
  });
  if (turn?.phase !== 'writing') return messages;
  const { answerId, text, patch } = turn;
  return withMessages(messages, [{ ...textMessage(answerId, text), ...(patch && { streamingPatch: patch }) }]);
}
