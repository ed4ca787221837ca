import { ExplainedError } from '../../core/explainedError';
import { failureText } from '../../ui/failureText';
import type { OpenFile } from '../model/openFile';

/** Says which file could not be saved, for whoever saves several. */
export const failedSave =
  ({ name }: Pick<OpenFile, 'name'>) =>
  (failure: unknown): never => {
    throw new ExplainedError(`${name}: ${failureText(failure)}`, null, { cause: failure });
  };
