import { useState } from 'react';
import { useUiText } from '../../text';
import type { ChatMessage } from '../sessions/chatMessage';

interface AgentNewsProps {
  /** Of one conversation: give another one an element of its own. */
  messages: readonly ChatMessage[];
  /** The agent is at work. */
  busy: boolean;
}

/** What the agent has come to, in one sentence. `before` stood there when it began. */
function newsOf(messages: readonly ChatMessage[], before: readonly ChatMessage[]): string {
  // Not always the last one: people also approve what was proposed before it.
  const message = messages.findLast((each) => !before.includes(each));
  if (message?.role !== 'assistant') return '';
  if (message.kind === 'curation' || message.kind === 'choices') return 'The agent has a question.';
  if (message.kind === 'edits') return 'The changes were applied.';
  // An answer's changes come without; these were approved, and stand there again.
  if (message.kind === 'patchApproval') {
    if (message.changes.some(({ reason }) => reason)) return 'The changes could not be applied.';
    // People have taken their approval back.
    if (before.some(({ id, kind }) => id === message.id && kind === message.kind)) return '';
  }
  const { turnState } = message.kind === 'text' ? message : {};
  // People know what they have ended themselves.
  if (turnState === 'cancelled') return '';
  return turnState ? 'The agent could not answer.' : 'The agent has answered.';
}

/** Announces to screen readers that the agent's turn has ended. The answer itself is theirs to read. */
export function AgentNews({ messages, busy }: AgentNewsProps) {
  const text = useUiText();
  const [told, setTold] = useState({ busy, news: '', messages });
  if (told.busy !== busy) setTold({ busy, news: busy ? '' : newsOf(messages, told.messages), messages });
  return (
    <p role="status" className="sr-only">
      {text(told.news)}
    </p>
  );
}
