import { UnifiedPatchError } from './unifiedPatchError';

/** Checks that a path stays in the code folder, and gives it with "/" alone. "." segments stay: see `patchTarget`. */
export function normalizePatchPath(path: string): string {
  const slashed = path.trim().replaceAll('\\', '/');
  const segments = slashed.split('/');
  if (/^(?:$|\/|[a-z]:\/)/i.test(slashed) || segments.every((segment) => segment === '.')) {
    throw new UnifiedPatchError(`Patch path is not project-relative: ${path}`);
  }
  if (segments.some((segment) => segment === '' || segment === '..')) {
    throw new UnifiedPatchError(`Patch path escapes the project: ${path}`);
  }
  return slashed;
}

/** The file that a path leads to: the same text for "./a.gd" and "a.gd". */
export function patchTarget(path: string): string {
  return normalizePatchPath(path)
    .split('/')
    .filter((segment) => segment !== '.')
    .join('/');
}
