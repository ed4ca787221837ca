import { errorCode } from '../../shared/errorCode';

/** The code that a message consists of (`NAME_CONFLICT`) or begins with: "ENOSPC: no space left on device". */
export function codeIn(message: string): string | undefined {
  // Any other 4xx would come again.
  if (/^Download failed \(4(?!08|29)/.test(message)) return 'REFUSED';
  return /^[A-Z][A-Z0-9_]+(?=$|: )/.exec(message)?.[0];
}

/** Permanent failures. Others may pass: drives come back, people make room, and other programs let go of a file. */
const FINAL: ReadonlySet<string | undefined> = new Set(['REFUSED', 'ENAMETOOLONG', 'EINVAL', 'EFBIG']);

/** Whether a retry may succeed after the disk has refused something. */
export const mayPass = (failure: unknown): boolean => !FINAL.has(errorCode(failure));
