import type { ReactNode } from 'react';

interface FrameProps {
  /** The button that attaches files. */
  leading?: ReactNode;
  /** The text area. */
  children?: ReactNode;
  /** The button that sends. */
  trailing?: ReactNode;
}

const SURFACE = 'border border-line bg-surface-raised transition-colors focus-within:border-accent';

/** Everything in one row, which keeps its buttons at the bottom while the text grows. */
export function ComposerFrame({ leading, children, trailing }: FrameProps) {
  return (
    <div className={`flex items-end gap-2 rounded-2xl p-2 ${SURFACE}`}>
      {leading}
      <div className="min-w-0 flex-1">{children}</div>
      {trailing}
    </div>
  );
}

interface ComposerLayoutProps extends FrameProps {
  variant: 'planning' | 'code';
}

/** Beside code there is little width: the text gets all of it, and the buttons stand below. */
export function ComposerLayout({ variant, leading, children, trailing }: ComposerLayoutProps) {
  if (variant === 'planning') return <ComposerFrame {...{ leading, children, trailing }} />;
  return (
    <div className={`rounded-xl ${SURFACE}`}>
      <div className="p-2">{children}</div>
      <div className="flex items-center justify-between gap-2 border-t border-line-soft p-2">
        <div>{leading}</div>
        <div>{trailing}</div>
      </div>
    </div>
  );
}

/** The strip along the bottom of a `ChatViewport`'s box that holds the composer. */
export function ComposerOverlay({ children }: { children?: ReactNode }) {
  return (
    <div className="absolute inset-x-0 bottom-0 flex w-full flex-col items-center gap-2 bg-black/40 px-4 py-3 backdrop-blur-md">
      {children}
    </div>
  );
}

const COMPOSER_MAX_HEIGHT = 200;

/** Makes a text area as high as its text; a long text scrolls. */
export function fitComposerHeight(textArea: HTMLTextAreaElement): void {
  textArea.style.height = 'auto';
  textArea.style.height = `${Math.min(textArea.scrollHeight, COMPOSER_MAX_HEIGHT)}px`;
}
