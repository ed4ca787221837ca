import './composer.css';
import type { ReactNode, Ref } from 'react';

export type ComposerVariant = 'planning' | 'code';

interface FrameProps {
  /** The button that attaches files. */
  leading?: ReactNode;
  /** The text area. */
  children?: ReactNode;
  /** The button that sends. */
  trailing?: ReactNode;
}

interface ComposerLayoutProps extends FrameProps {
  variant: ComposerVariant;
}

/** Everything in one row, which keeps its buttons at the bottom while the text grows. */
function ComposerFrame({ leading, children, trailing }: FrameProps) {
  return (
    <div className="quorvel-composer" data-variant="planning">
      {leading}
      <div className="min-w-0 flex-1">{children}</div>
      {trailing}
    </div>
  );
}

/** Beside code there is little width: the text gets all of it, and the buttons stand below. */
export function ComposerLayout({ variant, leading, children, trailing }: ComposerLayoutProps) {
  if (variant === 'planning') return <ComposerFrame {...{ leading, children, trailing }} />;
  return (
    <div className="quorvel-composer" data-variant="code">
      {children}
      <footer>
        {leading}
        {trailing}
      </footer>
    </div>
  );
}

/** The strip along the bottom of a `ChatViewport`'s box that holds the composer. */
export function ComposerOverlay({ ref, children }: { ref?: Ref<HTMLDivElement>; children?: ReactNode }) {
  return (
    <div ref={ref} className="quorvel-composer-overlay">
      {children}
    </div>
  );
}
