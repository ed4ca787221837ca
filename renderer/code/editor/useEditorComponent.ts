import { useCallback, useEffect, useState } from 'react';
import { loadEditorComponent, type Monaco } from './loadEditor';

type EditorComponent =
  { state: 'loading' } | { state: 'ready'; monaco: Monaco } | { state: 'failed'; failure: unknown; retry: () => void };

/** Loads the editor once it is needed. */
export function useEditorComponent(isNeeded: boolean): EditorComponent {
  const [attempt, setAttempt] = useState(0);
  const [result, setResult] = useState<{ monaco: Monaco } | { failure: unknown } | null>(null);
  const retry = useCallback(() => {
    setResult(null);
    setAttempt((count) => count + 1);
  }, []);

  const mustLoad = isNeeded && result === null;
  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt loads again.
  useEffect(() => {
    if (!mustLoad) return;
    let isShown = true;
    loadEditorComponent().then(
      (monaco) => isShown && setResult({ monaco }),
      (failure: unknown) => isShown && setResult({ failure }),
    );
    return () => {
      isShown = false;
    };
  }, [mustLoad, attempt]);

  if (result === null) return { state: 'loading' };
  return 'monaco' in result ? { state: 'ready', ...result } : { state: 'failed', ...result, retry };
}
