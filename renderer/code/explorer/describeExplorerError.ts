import { errorMessage } from '../../../shared/errorMessage';
import { failureText } from '../../ui';

const KEYS_BY_MESSAGE: readonly (readonly [RegExp, string])[] = [
  [/NAME_CONFLICT|EEXIST|already contains/, 'code.explorerNameConflict'],
  [/INVALID_NAME/, 'code.explorerInvalidName'],
  [/INVALID_DESTINATION|cannot be moved/, 'code.explorerInvalidDestination'],
  [/OPERATION_BUSY/, 'common.working'],
  [/directory not available/, 'code.folderGone'],
  [/EACCES|EPERM/, 'code.explorerPermission'],
  [/ENOENT/, 'code.explorerMissing'],
];

/** Why something couldn't be done to a file or folder. `lead` stands before reasons that are known to no table. */
export function describeExplorerError(
  error: unknown,
  t: (key: string) => string,
  lead = `${t('code.explorerFailed')} `,
): string {
  const key = KEYS_BY_MESSAGE.find(([pattern]) => pattern.test(errorMessage(error)))?.[1];
  return key ? t(key) : lead + failureText(error);
}
