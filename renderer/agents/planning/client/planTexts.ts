import { getCurrentLanguage, translateSourceText } from '../../../text';

/** A text that the planning agent's client writes itself, in the user's language. */
export function planText(korean: string): string {
  return translateSourceText(korean, getCurrentLanguage());
}
