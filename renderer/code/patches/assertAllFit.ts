import { PatchConflict } from '../model/sourceBundle';
import { UnifiedPatchError } from './unifiedPatchError';

/** Tries each change, and fails with the reasons of all that don't fit: people decide on the others. */
export async function assertAllFit<Change>(
  changes: readonly Change[],
  tryChange: (change: Change) => unknown,
): Promise<void> {
  const reasons = new Map<number, string>();
  for (const [place, change] of changes.entries()) {
    try {
      await tryChange(change);
    } catch (error) {
      if (!(error instanceof UnifiedPatchError)) throw error;
      reasons.set(place, error.message);
    }
  }
  if (reasons.size > 0) throw new PatchConflict(reasons);
}
