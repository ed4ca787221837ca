import { useUiText } from '../../text';
import { ChatBubble } from './ChatBubble';

const DOT_DELAYS = ['-0.3s', '-0.15s', '0s'];

function TypingIndicator({ label }: { label: string }) {
  return (
    <span role="status" aria-label={label} className="flex h-5 items-center gap-1">
      {DOT_DELAYS.map((animationDelay) => (
        <span
          key={animationDelay}
          className="size-1.5 rounded-full bg-muted motion-safe:animate-bounce"
          style={{ animationDelay }}
        />
      ))}
    </span>
  );
}

/** Stands below the messages until the answer begins. */
export function GeneratingResponseBubble() {
  const text = useUiText();
  return (
    <ChatBubble author="assistant">
      <TypingIndicator label={text('Generating response')} />
    </ChatBubble>
  );
}
