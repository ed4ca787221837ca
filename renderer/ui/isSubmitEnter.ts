import type { KeyboardEvent } from 'react';

/** Enter that sends: not Shift+Enter, and not the Enter that ends an input-method composition (Korean, Japanese). */
export function isSubmitEnter(event: KeyboardEvent): boolean {
  return event.key === 'Enter' && !event.shiftKey && !event.nativeEvent.isComposing;
}
