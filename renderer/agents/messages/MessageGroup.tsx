import { memo } from 'react';
import type { ChatMessage } from '../sessions/chatMessage';
import { ChatMessageView, type MessageActions } from './ChatMessageView';

interface GroupedMessage {
  key: string;
  message: ChatMessage;
  /** More of its text is on its way. */
  growing: boolean;
  /** Its questions can't be answered. */
  closed: boolean;
  /** So far from the end that its height may be a guess until somebody comes near. */
  far: boolean;
}

interface MessageGroupProps extends MessageActions {
  items: readonly GroupedMessage[];
}

const isSameItem = (one: GroupedMessage, other: GroupedMessage | undefined) =>
  one.key === other?.key &&
  one.message === other.message &&
  one.growing === other.growing &&
  one.closed === other.closed &&
  one.far === other.far;

function isSame({ items, ...actions }: MessageGroupProps, { items: next, ...nextActions }: MessageGroupProps): boolean {
  const isSameAction = (name: keyof MessageActions) => actions[name] === nextActions[name];
  return (
    items.length === next.length &&
    items.every((item, index) => isSameItem(item, next[index])) &&
    (Object.keys(nextActions) as (keyof MessageActions)[]).every(isSameAction)
  );
}

/** Some messages that stand next to each other. */
export const MessageGroup = memo(({ items, ...actions }: MessageGroupProps) => {
  return (
    <div className="quorvel-message-group">
      {items.map(({ key, message, growing, closed, far }) => (
        // An attribute, and no selector that counts: each new message would have all others laid out again.
        <div key={key} data-far={far || undefined}>
          <ChatMessageView message={message} growing={growing || undefined} closed={closed || undefined} {...actions} />
        </div>
      ))}
    </div>
  );
}, isSame);
