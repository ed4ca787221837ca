import type { SourceReference } from './sourceAnalysis';

/** Resolves "." and ".." in a path from the code folder; nothing leads out of it. */
export function normalizeSourcePath(path: string): string {
  const segments: string[] = [];
  for (const segment of path.replaceAll('\\', '/').split('/')) {
    if (segment === '..') segments.pop();
    else if (segment !== '' && segment !== '.') segments.push(segment);
  }
  return segments.join('/');
}

const SUFFIXES = ['.ts', '.tsx', '.js', '.jsx', '.mjs', '.cjs', '.py', '.lua', '.luau', '.gd', '.cs'];
const ENDINGS = [
  '',
  ...SUFFIXES,
  ...SUFFIXES.map((suffix) => `/index${suffix}`),
  '/__init__.py',
  '/init.lua',
  '/init.luau',
];

const folderOf = (path: string) => path.slice(0, Math.max(0, path.lastIndexOf('/')));

/** Finds the file that a path or a module's name leads to, among the paths of the code folder. */
export function findReferenced(
  from: string,
  { target, resolution }: Pick<SourceReference, 'target' | 'resolution'>,
  paths: { has(path: string): boolean },
): string | null {
  const base = resolution === 'module' ? moduleBase(from, target) : pathBase(from, target);
  for (const ending of ENDINGS) {
    const path = base === '' ? ending.slice(1) : base + ending;
    if (paths.has(path)) return path;
  }
  return null;
}

function pathBase(from: string, target: string): string {
  const path = target.replace(/^res:\/\//, '');
  return normalizeSourcePath(path.startsWith('.') ? `${folderOf(from)}/${path}` : path);
}

function moduleBase(from: string, target: string): string {
  // Python counts the folders up with dots: one is the file's own.
  const [, dots, module] = /^(\.+)([\p{L}_].*)$/u.exec(target) ?? [];
  if (dots && module)
    return normalizeSourcePath(`${folderOf(from)}/${'../'.repeat(dots.length - 1)}${withSlashes(module)}`);
  return pathBase(from, target.startsWith('.') ? target : withSlashes(target));
}

const withSlashes = (module: string) => module.replaceAll('.', '/');
