import { failureMessage } from '../app/core/api/failureMessage';
import { getCurrentLanguage, translateUiText } from '../text';

/** What a failure says itself, or the given text where it says nothing. */
export const failureText = (error: unknown, fallback = ''): string =>
  error instanceof Error && error.message ? translateUiText(failureMessage(error), getCurrentLanguage()) : fallback;
