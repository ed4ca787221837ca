/** Why a diff can't be applied; the message is meant for the user. */
export class UnifiedPatchError extends Error {
  override readonly name = 'UnifiedPatchError';
  readonly code = 'INVALID_UNIFIED_PATCH';
}
