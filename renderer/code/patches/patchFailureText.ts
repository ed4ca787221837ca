import { failureText } from '../../ui';
import { UnifiedPatchError } from './unifiedPatchError';

/** Why a change of this file can't be made, in the user's language. In the table of texts its name is a placeholder. */
export function patchFailureText(failure: unknown, path: string): string {
  const misfit = failure instanceof UnifiedPatchError ? failure.message : failure;
  if (typeof misfit !== 'string' || path === '') return failureText(failure);
  return failureText(misfit.replace(path, '{{path}}')).replace('{{path}}', () => path);
}
