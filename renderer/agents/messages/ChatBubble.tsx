import { Sparkles } from 'lucide-react';
import type { ReactNode } from 'react';

interface ChatBubbleProps {
  author: 'user' | 'assistant';
  children?: ReactNode;
  /** What went with the message. */
  chips?: ReactNode;
  /** Files, questions and the like, below the bubble. */
  extra?: ReactNode;
}

/** The frame of one message. There is no bubble when there is nothing to say. */
export function ChatBubble({ author, children, chips, extra }: ChatBubbleProps) {
  if (author === 'user') {
    return (
      <div className="flex max-w-[min(80%,48rem)] min-w-0 flex-col items-end gap-2 self-end">
        {chips}
        {children && (
          <div className="max-w-full rounded-2xl rounded-br-md bg-accent-button px-4 py-2.5 text-white">{children}</div>
        )}
        {extra}
      </div>
    );
  }
  return (
    <div className="flex w-[min(90%,60rem)] items-start gap-3 self-start">
      <span aria-hidden className="grid size-8 flex-none place-items-center rounded-full bg-accent-soft">
        <Sparkles className="size-4 text-accent-strong" />
      </span>
      <div className="flex min-w-0 flex-1 flex-col items-start gap-3">
        {(chips || children) && (
          <div className="flex max-w-full flex-col gap-2 rounded-2xl rounded-tl-md border border-line-soft bg-surface px-4 py-2.5">
            {chips}
            {children}
          </div>
        )}
        {extra}
      </div>
    </div>
  );
}
