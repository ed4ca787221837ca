import { errorMessage } from '../../shared/errorMessage';
import { failureMessage } from '../core/api/failureMessage';
import { getCurrentLanguage, translateUiText } from '../text';

/** What went wrong, for people: the application's own messages come in their language. */
export const failureText = (failure: unknown, withoutWords = errorMessage(failure)): string =>
  failure instanceof Error && failure.message
    ? translateUiText(failureMessage(failure), getCurrentLanguage())
    : withoutWords;
