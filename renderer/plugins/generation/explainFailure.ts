import { getCurrentLanguage, translateKey } from '../../text';
import { failureText } from '../../ui';
import { GenerationEnded, GenerationResultUnconfirmed, GenerationUnanswered } from './generationErrors';
import type { Kept } from './keepResult';

const text = (key: string) => translateKey(`media.${key}`, getCurrentLanguage());

/** Why nothing was made, for people: the service's own words where it has some. */
export function explainFailure(failure: unknown): string {
  if (failure instanceof GenerationResultUnconfirmed) return text('resultUnconfirmed');
  if (failure instanceof GenerationUnanswered) return text('requestUnanswered');
  if (failure instanceof GenerationEnded && failure.reason === null) return text('endedWithoutResult');
  return failureText(failure);
}

/** Whether something may have been made, and paid for, all the same: another try would be another generation. */
export const isOutcomeUnknown = (failure: unknown): boolean =>
  failure instanceof GenerationResultUnconfirmed || failure instanceof GenerationUnanswered;

export type Unsaved = Extract<Kept, { isKept: false }>;

/** Why a result isn't in its project. */
export function explainUnsaved({ failure, willRetry }: Unsaved): string {
  const reason = failure ? `${failureText(failure)} ` : '';
  return reason + text(willRetry ? 'autoSaveWaits' : 'autoSaveFailed');
}
