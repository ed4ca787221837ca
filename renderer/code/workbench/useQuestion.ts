import { useCallback, useEffect, useRef, useState } from 'react';

/** A dialog whose answer somebody waits for. A newer question, or leaving, answers an open one with `otherwise`. */
export function useQuestion<Subject, Answer>(otherwise: Answer) {
  const [subject, setSubject] = useState<Subject | null>(null);
  const waiting = useRef<((answer: Answer) => void) | null>(null);
  const fallback = useRef(otherwise);

  const answer = useCallback((given: Answer) => {
    waiting.current?.(given);
    waiting.current = null;
    setSubject(null);
  }, []);
  const isGone = useRef(false);
  const ask = useCallback((about: Subject) => {
    waiting.current?.(fallback.current);
    if (isGone.current) return Promise.resolve(fallback.current);
    setSubject(about);
    return new Promise<Answer>((resolve) => {
      waiting.current = resolve;
    });
  }, []);
  useEffect(() => {
    isGone.current = false;
    return () => {
      isGone.current = true;
      waiting.current?.(fallback.current);
    };
  }, []);
  return { subject, ask, answer };
}
