import { errorCode } from '../../../shared/errorCode';
import { errorMessage } from '../../../shared/errorMessage';
import { ExplainedError } from '../../core/explainedError';
import { failureText } from '../../ui';

const KEYS: readonly (readonly [RegExp, string])[] = [
  [/NAME_CONFLICT|EEXIST|already contains/, 'code.explorerNameConflict'],
  [/INVALID_NAME/, 'code.explorerInvalidName'],
  [/INVALID_DESTINATION|cannot be moved/, 'code.explorerInvalidDestination'],
  [/OPERATION_BUSY/, 'common.working'],
  [/EACCES|EPERM/, 'code.explorerPermission'],
  [/ENOENT/, 'code.explorerMissing'],
];

const keyFor = (text: string) => KEYS.find(([pattern]) => pattern.test(text))?.[1];

/** Why something couldn't be done to a file or folder. `lead` stands before reasons that are known to no table. */
export function describeExplorerError(
  error: unknown,
  t: (key: string) => string,
  lead = `${t('code.explorerFailed')} `,
): string {
  const key = keyFor(errorCode(error) ?? '') ?? keyFor(errorMessage(error));
  if (key) return t(key);
  return error instanceof ExplainedError ? failureText(error) : lead + failureText(error);
}
