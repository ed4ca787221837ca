/** Paths of the code folder: on the disk with the system's separator, inside the folder always with "/". */

/** Anything else is a folder that lives in the page only. */
export const isAbsoluteCodeRoot = (path: string): boolean => /^(?:[a-z]:[\\/]|\\\\|\/(?!\/))/i.test(path);

export const separatorOf = (path: string): '\\' | '/' => (path.includes('\\') ? '\\' : '/');

export const childPathOf = (parent: string, name: string): string =>
  `${parent.replace(/[\\/]+$/, '')}${separatorOf(parent)}${name}`;

/** On the disk, for a path from the code folder. */
export const codeFilePath = (root: string, path: string): string =>
  childPathOf(root, path.replaceAll('/', separatorOf(root)));

export const pathBaseName = (path: string): string =>
  path
    .replace(/[\\/]+$/, '')
    .split(/[\\/]/)
    .at(-1) || path;

/** From the code folder, with "/"; null for a path outside it. */
export function relativeCodePath(root: string, path: string): string | null {
  const base = `${root.replaceAll('\\', '/').replace(/\/+$/, '')}/`;
  const slashed = path.replaceAll('\\', '/');
  return slashed.startsWith(base) ? slashed.slice(base.length) : null;
}

/** Folders that are never entered, at any depth. */
export const SKIPPED_PROJECT_DIRS: ReadonlySet<string> = new Set([
  'node_modules',
  '.git',
  '.svn',
  '.quorvel',
  'dist',
  'build',
  '.cache',
  'Library',
  'Temp',
  'obj',
  'bin',
  '.godot',
  '.import',
]);

/** Left out in the code folder itself. */
export const SKIPPED_ROOT_FILES: ReadonlySet<string> = new Set(['quorvel.project.json']);

const DEVICE_NAME = /^(?:con|prn|aux|nul|com[1-9]|lpt[1-9])(?:\.|$)/i;

/** A name that every system takes; the host checks again. */
export function assertExplorerEntryName(name: string): void {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: no file system takes them.
  const refused = /^\.{0,2}$|[<>:"/\\|?*\u0000-\u001f]|[. ]$/;
  if (refused.test(name) || DEVICE_NAME.test(name)) throw new Error('INVALID_NAME');
}
