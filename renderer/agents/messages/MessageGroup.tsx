import { type CSSProperties, memo } from 'react';
import type { ChatMessage } from '../sessions/chatMessage';
import { ChatMessageView, type MessageActions } from './ChatMessageView';

export interface GroupedMessage {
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
  const isFar = items.every(({ far }) => far);
  return (
    // Attributes, and no selectors that count: each new message would have all others laid out again.
    <div
      className="quorvel-message-group"
      data-far={isFar || undefined}
      style={{ '--messages': items.length } as CSSProperties}
    >
      {items.map(({ key, message, growing, closed, far }) => (
        <div key={key} data-far={far || undefined}>
          <ChatMessageView message={message} growing={growing || undefined} closed={closed || undefined} {...actions} />
        </div>
      ))}
    </div>
  );
}, isSame);
