import { errorMessage } from '../../../shared/errorMessage';
import { codeIn, errorCode } from '../../core/errorCode';
import { ExplainedError } from '../../core/explainedError';
import { failureText } from '../../ui';

const KEYS_BY_CODE: Readonly<Record<string, string>> = {
  NAME_CONFLICT: 'code.explorerNameConflict',
  EEXIST: 'code.explorerNameConflict',
  INVALID_NAME: 'code.explorerInvalidName',
  INVALID_DESTINATION: 'code.explorerInvalidDestination',
  OPERATION_BUSY: 'common.working',
  EACCES: 'code.explorerPermission',
  EPERM: 'code.explorerPermission',
  ENOENT: 'code.explorerMissing',
};

/** Why something couldn't be done to a file or folder. `lead` stands before reasons that are known to no table. */
export function describeExplorerError(
  error: unknown,
  t: (key: string) => string,
  lead = `${t('code.explorerFailed')} `,
): string {
  const key = KEYS_BY_CODE[errorCode(error) ?? codeIn(errorMessage(error)) ?? ''];
  if (key) return t(key);
  return error instanceof ExplainedError ? failureText(error) : lead + failureText(error);
}
