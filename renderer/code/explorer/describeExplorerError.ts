import { errorMessage } from '../../../shared/errorMessage';

const KEYS_BY_MESSAGE: readonly (readonly [RegExp, string])[] = [
  [/NAME_CONFLICT|EEXIST|already contains/, 'code.explorerNameConflict'],
  [/INVALID_NAME/, 'code.explorerInvalidName'],
  [/INVALID_DESTINATION|cannot be moved/, 'code.explorerInvalidDestination'],
  [/OPERATION_BUSY/, 'common.working'],
  [/directory not available/, 'code.folderGone'],
  [/EACCES|EPERM/, 'code.explorerPermission'],
  [/ENOENT/, 'code.explorerMissing'],
];

/** Says to people why something couldn't be done to a file or folder. */
export function describeExplorerError(error: unknown, t: (key: string) => string): string {
  const message = errorMessage(error);
  return knownReason(message, t) ?? `${t('code.explorerFailed')} ${message}`;
}

/** The same where the message alone says enough. */
export const describeFailure = (message: string, t: (key: string) => string): string =>
  knownReason(message, t) ?? message;

function knownReason(message: string, t: (key: string) => string): string | null {
  const key = KEYS_BY_MESSAGE.find(([pattern]) => pattern.test(message))?.[1];
  return key ? t(key) : null;
}
