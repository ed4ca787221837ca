import './workspaceKit.css';
import type { ReactNode } from 'react';

interface GenerationWorkspaceLayoutProps {
  input: ReactNode;
  preview: ReactNode;
  /** What was made before: beside the preview, or below where that gets too narrow. */
  history?: ReactNode;
  /** Above the input. */
  toolbar?: ReactNode;
  /** Inside a frame that brings its own spacing. */
  embedded?: boolean;
}

export function GenerationWorkspaceLayout({
  input,
  preview,
  history,
  toolbar,
  embedded = false,
}: GenerationWorkspaceLayoutProps) {
  return (
    <div className="relative min-h-0 flex-1">
      <div className="quorvel-generation" data-embedded={embedded || undefined}>
        <div className="quorvel-generation__columns">
          <div className="quorvel-generation__input">
            {toolbar && <div className="quorvel-generation__toolbar">{toolbar}</div>}
            {input}
          </div>
          {preview}
          {history && <div className="quorvel-generation__history">{history}</div>}
        </div>
      </div>
    </div>
  );
}
