import './conversation.css';
import type { CSSProperties, ReactNode, Ref, UIEventHandler } from 'react';

interface ChatViewportProps {
  children?: ReactNode;
  scrollRef?: Ref<HTMLDivElement>;
  onScroll?: UIEventHandler<HTMLDivElement>;
  style?: CSSProperties;
}

/** The column of messages. Its last message can be scrolled clear of the composer that lies over its end. */
export function ChatViewport({ children, scrollRef, onScroll, style }: ChatViewportProps) {
  return (
    <div ref={scrollRef} onScroll={onScroll} style={style} className="quorvel-chat-viewport">
      {children}
    </div>
  );
}
