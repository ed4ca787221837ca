import { useCallback } from 'react';
import { failureMessage } from '../../../app/core/api/failureMessage';
import { useUiText } from '../../../text';

/** What went wrong, for people: the application's own messages come in their language. */
export function useFailureText(): (failure: unknown) => string {
  const text = useUiText();
  return useCallback((failure) => text(failureMessage(failure)), [text]);
}
