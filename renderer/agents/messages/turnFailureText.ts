import { getCurrentLanguage, translateUiText } from '../../text';
import { failureText } from '../../ui';

/** What the conversation says of a turn that has failed. */
export function turnFailureText(error: unknown): string {
  const failed = translateUiText('Something went wrong with this turn', getCurrentLanguage());
  const reason = failureText(error, '');
  return reason ? `${failed}: ${reason}` : `${failed}.`;
}
