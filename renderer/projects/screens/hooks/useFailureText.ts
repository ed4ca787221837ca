import { useCallback } from 'react';
import { useUiText } from '../../../text';

/** What went wrong, for people: the application's own messages come in their language. */
export function useFailureText(): (failure: unknown) => string {
  const text = useUiText();
  return useCallback((failure) => text(failure instanceof Error ? failure.message : String(failure)), [text]);
}
