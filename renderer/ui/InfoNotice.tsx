/*
 * Centres a short message, with an optional badge above it as its title, in the whole space of the
 * panel around it; it has no actions and no state.
 */
import type { ReactNode } from 'react';
import { Badge } from './Badge';

interface InfoNoticeProps {
  title?: ReactNode;
  message: ReactNode;
}

/** What a panel says while it has nothing to show. */
export function InfoNotice({ title, message }: InfoNoticeProps) {
  return (
    <div className="flex size-full min-h-0 flex-col items-center justify-center gap-3 p-6 text-center">
      {title && (
        <Badge tone="info" className="max-w-56">
          {title}
        </Badge>
      )}
      <p className="max-w-prose text-balance text-muted">{message}</p>
    </div>
  );
}
