import { getCurrentLanguage, translateKey } from '../../text';
import { failureText } from '../../ui';
import type { Kept } from './keepResult';

export type Unsaved = Extract<Kept, { isKept: false }>;

/** Why a result isn't in its project. */
export function explainUnsaved({ failure, willRetry }: Unsaved): string {
  const reason = failure ? ` ${failureText(failure)}` : '';
  return translateKey(`media.${willRetry ? 'autoSaveWaits' : 'autoSaveFailed'}`, getCurrentLanguage()) + reason;
}
