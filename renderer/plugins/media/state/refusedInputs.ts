import { SessionStore } from '../../../core/sessionStore';
import type { MediaHistoryInputs } from '../../../projects/model/mediaHistory';

interface RefusedInputs {
  /** Of the generation. */
  scope: string;
  accountId: string | null;
  inputs: MediaHistoryInputs;
  files: readonly File[];
}

let kept: RefusedInputs | null = null;

/** Keeps what was entered for a generation that was refused because the session had ended. */
export function keepRefusedInputs(refused: RefusedInputs): void {
  kept = refused;
}

/** Gives it back once, to the account that has entered it. */
export function takeRefusedInputs(scope: string): RefusedInputs | null {
  const { accountId } = SessionStore.getState();
  if (!kept || accountId === null || kept.accountId !== accountId || kept.scope !== scope) return null;
  const refused = kept;
  kept = null;
  return refused;
}
