import './workspaceKit.css';
import { type ReactNode, useEffect, useId, useRef } from 'react';

interface QuestionPanelProps {
  title: string;
  children: ReactNode;
  /** Stays in view while the questions scroll. */
  footer: ReactNode;
  /** People may be writing something else by then, and go on with it. */
  comesLate?: boolean;
  onCancel?(): void;
}

/**
 * Stands where the result will be, and asks before it is made. It takes the focus from the prompt and gives it back.
 * Escape cancels.
 */
export function QuestionPanel({ title, children, footer, comesLate = false, onCancel }: QuestionPanelProps) {
  const titleId = useId();
  const panel = useRef<HTMLElement>(null);
  useEffect(() => {
    const element = panel.current;
    const before = document.activeElement;
    if (!comesLate || before === document.body) element?.focus();
    return () => {
      const hadFocus = element?.contains(document.activeElement) || document.activeElement === document.body;
      if (hadFocus && before instanceof HTMLElement) before.focus();
    };
  }, [comesLate]);

  return (
    <section
      ref={panel}
      tabIndex={-1}
      aria-labelledby={titleId}
      className="quorvel-questions"
      onKeyDown={(event) => {
        if (event.key === 'Escape' && !event.defaultPrevented) onCancel?.();
      }}
    >
      <h2 id={titleId} className="flex-none text-h3">
        {title}
      </h2>
      <div className="quorvel-questions__list">{children}</div>
      <footer>{footer}</footer>
    </section>
  );
}
