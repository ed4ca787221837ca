/** Why a diff can't be applied; the message is meant for the user. */
export class UnifiedPatchError extends Error {
  override readonly name = 'UnifiedPatchError';
  readonly code = 'INVALID_UNIFIED_PATCH';
}

/** Somebody else has written the file since. */
export class ChangedSinceError extends UnifiedPatchError {
  constructor() {
    super('The project changed after this patch was generated.');
  }
}
