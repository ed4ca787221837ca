// Paths keep the separator of the folder that they begin with, since projects move between computers as they are.
const separatorOf = (base: string) => (base.includes('\\') ? '\\' : '/');
const withoutEnd = (path: string) => path.replace(/[/\\]+$/, '');

/** Joins whole names. Separators inside a part stay as they are. */
export function joinStorePath(base: string, ...parts: string[]): string {
  const names = parts.map((part) => withoutEnd(part).replace(/^[/\\]+/, '')).filter((part) => part !== '');
  return [withoutEnd(base), ...names].join(separatorOf(base));
}

/** Joins relative paths, whichever separators they were written with. */
export function joinPath(base: string, ...parts: string[]): string {
  const names = parts.flatMap((part) => part.split(/[/\\]/)).map((name) => name.trim());
  return [withoutEnd(base), ...names.filter((name) => name !== '')].join(separatorOf(base));
}

export const fileNameOf = (path: string): string => path.split(/[/\\]/).at(-1) ?? path;

/** Where a path is after the folder `from` has become the folder `to`. Paths outside of it stay. */
export function movedPath(path: string, from: string, to: string): string {
  if (!isAtOrBelow(path, from)) return path;
  const { length } = withoutEnd(from).split(/[/\\]/);
  return joinStorePath(to, ...path.split(/[/\\]/).slice(length));
}

export function isAtOrBelow(path: string, folder: string): boolean {
  return `${comparablePath(path)}/`.startsWith(`${comparablePath(folder)}/`);
}

/** Equal for two ways to write the same place, on systems that ignore the case of letters or decompose an "é" too. */
export function comparablePath(path: string): string {
  return path.replaceAll('\\', '/').replace(/\/+$/, '').normalize().toLowerCase();
}
