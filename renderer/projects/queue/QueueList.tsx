import type { ReactNode } from 'react';

/** Scrolls by itself where its place is too low for it. */
export function QueueList({ children }: { children: ReactNode }) {
  return (
    <ul className="flex min-h-0 flex-col gap-2 overflow-y-auto pb-8 overscroll-contain [scrollbar-width:none]">
      {children}
    </ul>
  );
}
