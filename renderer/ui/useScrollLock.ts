import { useLayoutEffect } from 'react';

interface ScrollLock {
  count: number;
  body: string;
  root: string;
}

/** One record a document, shared by every dialog that is open in it. */
const locks = new Map<Document, ScrollLock>();

/** Keeps the page from scrolling while the caller is mounted and `enabled`. */
export function useScrollLock(enabled = true): void {
  useLayoutEffect(() => {
    if (!enabled) return;
    const { body, documentElement: root } = document;
    const lock = locks.get(document) ?? { count: 0, body: body.style.overflow, root: root.style.overflow };
    locks.set(document, lock);
    lock.count += 1;
    body.style.overflow = 'hidden';
    root.style.overflow = 'hidden';

    return () => {
      lock.count -= 1;
      if (lock.count > 0) return;
      body.style.overflow = lock.body;
      root.style.overflow = lock.root;
      locks.delete(document);
    };
  }, [enabled]);
}
