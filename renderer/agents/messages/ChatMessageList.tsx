// The messages of every conversation with an agent.
import './conversation.css';
import type { ChatMessage } from '../sessions/chatMessage';
import { ChatMessageView, type MessageActions } from './ChatMessageView';
import { GeneratingResponseBubble } from './GeneratingResponseBubble';
import { SteadyList } from './SteadyList';
import { useGradualList } from './useGradualList';
import { useStableCallback } from './useStableCallback';

interface ChatMessageListProps extends MessageActions {
  messages: readonly ChatMessage[];
  /** The answer has not begun yet. */
  busy?: boolean;
  /** The last message is an answer that is still being written. */
  streaming?: boolean;
}

export function ChatMessageList({ messages, busy = false, streaming = false, ...given }: ChatMessageListProps) {
  const actions: MessageActions = {
    onDownloadFile: useStableCallback(given.onDownloadFile),
    onChoose: useStableCallback(given.onChoose),
    onOpenFile: useStableCallback(given.onOpenFile),
    onCurationSubmit: useStableCallback(given.onCurationSubmit),
    onPatchDecision: useStableCallback(given.onPatchDecision),
    onPatchChangeDecision: useStableCallback(given.onPatchChangeDecision),
    onReviewPatch: useStableCallback(given.onReviewPatch),
  };
  const { shown, restHeight, top } = useGradualList(messages);
  return (
    <SteadyList className="quorvel-messages" top={top}>
      {restHeight > 0 && <div aria-hidden style={{ height: restHeight }} />}
      {shown.map((message, index) => (
        <ChatMessageView
          key={message.id}
          message={message}
          growing={(streaming && index === shown.length - 1) || undefined}
          {...actions}
        />
      ))}
      {busy && <GeneratingResponseBubble />}
    </SteadyList>
  );
}
