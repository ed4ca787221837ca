import './conversation.css';
import { Sparkles } from 'lucide-react';
import type { ReactNode } from 'react';
import { useUiText } from '../../text';

interface ChatBubbleProps {
  author: 'user' | 'assistant';
  children?: ReactNode;
  /** What went with the message. */
  chips?: ReactNode;
  /** Files, questions and the like, below the bubble. */
  extra?: ReactNode;
}

/** The frame of one message, which says who speaks. There is no bubble when there is nothing to say. */
export function ChatBubble({ author, children, chips, extra }: ChatBubbleProps) {
  const text = useUiText();
  if (author === 'user') {
    return (
      <article aria-label={text('You')} className="quorvel-from-user">
        {chips}
        {children && <div className="quorvel-said">{children}</div>}
        {extra}
      </article>
    );
  }
  return (
    <article aria-label={text('Agent')} className="quorvel-from-agent">
      <span aria-hidden className="quorvel-face">
        <Sparkles />
      </span>
      <div className="flex min-w-0 flex-col items-start gap-3">
        {(chips || children) && (
          <div className="quorvel-said">
            {chips}
            {children}
          </div>
        )}
        {extra}
      </div>
    </article>
  );
}
