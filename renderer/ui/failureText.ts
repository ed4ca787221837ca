import { errorMessage } from '../../shared/errorMessage';
import { failureMessage } from '../core/api/failureMessage';
import { getCurrentLanguage, translateUiText } from '../text';

/** What went wrong, for people: the application's own messages come in their language. */
export const failureText = (failure: unknown, withoutWords = errorMessage(failure)): string =>
  failure instanceof Error && failure.message ? translated(failureMessage(failure)) : withoutWords;

function translated(message: string): string {
  // What the system refuses comes as a sentence with the place, and the system's code, which is for the log.
  const [, sentence = message, place = ''] = /^([^:]+?)(: .*|\.) \([A-Z_]+\)$/s.exec(message) ?? [];
  return translateUiText(sentence, getCurrentLanguage()) + place;
}
