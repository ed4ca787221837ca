import { errorCode } from '../../shared/errorCode';

export { errorCode };

/** The code that a message consists of (`NAME_CONFLICT`), or that stands behind its sentence: "The disk is full. (ENOSPC)". */
export function codeIn(message: string): string | undefined {
  const [, whole, behind] = /^([A-Z][A-Z0-9_]+)$| \(([A-Z][A-Z0-9_]*)\)$/.exec(message) ?? [];
  return whole ?? behind;
}

/** Permanent failures. Others may pass: drives come back, people make room, and other programs let go of a file. */
const FINAL: ReadonlySet<string | undefined> = new Set(['REFUSED', 'ENAMETOOLONG', 'EINVAL', 'EFBIG']);

/** Whether a retry may succeed after the disk has refused something. */
export const mayPass = (failure: unknown): boolean => !FINAL.has(errorCode(failure));
