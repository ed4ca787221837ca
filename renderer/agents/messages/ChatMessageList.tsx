// The messages of every conversation with an agent.
import './conversation.css';
import type { ChatMessage } from '../sessions/chatMessage';
import type { MessageActions } from './ChatMessageView';
import { GeneratingResponseBubble } from './GeneratingResponseBubble';
import { MessageGroup } from './MessageGroup';
import { SteadyList } from './SteadyList';
import { AT_A_TIME, useGradualList } from './useGradualList';
import { useMessageGroups } from './useMessageGroups';
import { useStableCallback } from './useStableCallback';

interface ChatMessageListProps extends MessageActions {
  messages: readonly ChatMessage[];
  /** The answer has not begun yet. */
  busy?: boolean;
  /** The last message is an answer that is still being written. */
  streaming?: boolean;
}

/** So many messages at the end have their true height at once, so that the end is where the scroll bar says. */
const TRUE_HEIGHTS = 16;

/** A text keeps its element when the finished answer, and then the service's copy of it, take its place. */
function messageKeys(messages: readonly ChatMessage[]): string[] {
  const taken = new Set<string>();
  return messages.map(({ id, role, kind, workChannelMessageId: turn }) => {
    const key = kind === 'text' && turn !== undefined ? `${role} ${turn}` : id;
    if (taken.has(key)) return id;
    taken.add(key);
    return key;
  });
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
  const keys = messageKeys(shown);
  // Nobody waits for answers while the agent is at work, nor once it has taken something that was said after its questions.
  const lastTaken = shown.findLastIndex(
    ({ role, workChannelMessageId: turn }) => role === 'user' && turn !== undefined,
  );
  const isClosed = ({ kind }: ChatMessage, index: number) =>
    kind === 'curation' && (busy || streaming || index < lastTaken);
  const groups = useMessageGroups(
    shown.map((message, index) => ({
      key: keys[index]!,
      message,
      growing: streaming && index === shown.length - 1,
      closed: isClosed(message, index),
      // Nor may those grow that have just come in above: the browser loses the place of somebody who scrolls meanwhile.
      far: shown.length - index > TRUE_HEIGHTS && index >= AT_A_TIME,
    })),
  );
  return (
    <SteadyList className="quorvel-messages" top={top}>
      {restHeight > 0 && <div aria-hidden style={{ height: restHeight }} />}
      {groups.map(({ key, items }) => (
        <MessageGroup key={key} items={items} {...actions} />
      ))}
      {busy && <GeneratingResponseBubble />}
    </SteadyList>
  );
}
