// Tells from marker files, and from the file open in the editor, which language server fits and for which folder.
// A folder that can't be read counts as empty, so that its siblings are still searched.
import type { Dirent } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { basename, dirname, extname, join, resolve, sep } from 'node:path';
import type { LanguageServerId, NoLanguageServerReason } from '../../shared/bridge';

export type LanguageProjectDetection =
  | { serverId: LanguageServerId; projectRoot: string }
  | { serverId: null; projectRoot: null; reason: NoLanguageServerReason };

interface UnityProjectEntry {
  solutionPath: string | null;
  projectPaths: string[];
}

/** Levels below the folder in which a search starts. */
const MAX_GODOT_SEARCH_DEPTH = 3;
const IGNORED_FOLDERS = new Set(['node_modules', 'vendor', 'Library', 'Temp']);
/** Files that the editor checks by itself. */
const BUILTIN_EXTENSIONS = new Set('.js .jsx .mjs .cjs .ts .tsx .json .jsonc .css .scss .less .html .htm'.split(' '));

/** Both are taken as they are written: letter case counts, links are not followed. */
export function isPathInsideRoot(root: string, target: string): boolean {
  const outer = resolve(root);
  const inner = resolve(target);
  return inner === outer || inner.startsWith(outer.endsWith(sep) ? outer : outer + sep);
}

export async function detectLanguageProject(
  workspaceRoot: string,
  activeFilePath?: string,
): Promise<LanguageProjectDetection> {
  const root = resolve(workspaceRoot);
  return activeFilePath && isPathInsideRoot(root, activeFilePath)
    ? projectOfFile(root, resolve(activeFilePath))
    : onlyProjectBelow(root);
}

/** The shallowest folder with a `project.godot`; in one folder the first by name. */
export async function findGodotProjectRoot(workspaceRoot: string): Promise<string | null> {
  for await (const { folder, entries } of foldersBelow(resolve(workspaceRoot), byName)) {
    if (entries.some((entry) => entry.isFile() && entry.name === 'project.godot')) return folder;
  }
  return null;
}

export async function findUnityProjectEntry(workspaceRoot: string): Promise<UnityProjectEntry> {
  const root = resolve(workspaceRoot);
  const solutions = new Set<string>();
  const projects = new Set<string>();

  const scan = async (folder: string, depth: number): Promise<void> => {
    for (const entry of await entriesOf(folder)) {
      const path = join(folder, entry.name);
      const name = entry.name.toLowerCase();
      if (entry.isFile() && name.endsWith('.sln')) solutions.add(path);
      else if (entry.isFile() && name.endsWith('.csproj')) projects.add(path);
      else if (entry.isDirectory() && !name.startsWith('.') && depth < MAX_GODOT_SEARCH_DEPTH) {
        await scan(path, depth + 1);
      }
    }
  };
  await scan(root, 0);
  // A Unity project keeps its scripts here, one level deeper than others do.
  await scan(join(root, 'Assets'), 0);

  const [solutionPath = null] = solutions;
  return { solutionPath, projectPaths: [...projects] };
}

/** The nearest project of the file's language, from the file's folder up to the root. */
async function projectOfFile(root: string, file: string): Promise<LanguageProjectDetection> {
  const extension = extname(file).toLowerCase();
  const wanted = serverForFile(file, extension);
  if (!wanted) return noProject(BUILTIN_EXTENSIONS.has(extension) ? 'builtin' : 'unsupported-language');
  for (let folder = dirname(file); isPathInsideRoot(root, folder); folder = dirname(folder)) {
    if (projectsIn(await entriesOf(folder)).includes(wanted)) return { serverId: wanted, projectRoot: folder };
    if (folder === root) break;
  }
  return noProject('missing-project');
}

async function onlyProjectBelow(root: string): Promise<LanguageProjectDetection> {
  const found: Array<{ serverId: LanguageServerId; projectRoot: string }> = [];
  for await (const { folder, entries } of foldersBelow(root)) {
    found.push(...projectsIn(entries).map((serverId) => ({ serverId, projectRoot: folder })));
  }
  const [project] = found;
  if (!project) return noProject('no-project');
  return found.length === 1 ? project : noProject('multiple-projects');
}

const noProject = (reason: NoLanguageServerReason): LanguageProjectDetection => ({
  serverId: null,
  projectRoot: null,
  reason,
});

function serverForFile(file: string, extension: string): LanguageServerId | null {
  if (extension === '.gd' || basename(file) === 'project.godot') return 'gdscript';
  return ['.cs', '.csproj', '.sln'].includes(extension) ? 'csharp' : null;
}

function projectsIn(entries: readonly Dirent[]): LanguageServerId[] {
  const names = entries.filter((entry) => entry.isFile()).map((entry) => entry.name.toLowerCase());
  const projects: LanguageServerId[] = [];
  if (names.includes('project.godot')) projects.push('gdscript');
  if (names.some((name) => name.endsWith('.csproj') || name.endsWith('.sln'))) projects.push('csharp');
  return projects;
}

/** Level by level, without the folders that hold no projects of the user's own. */
async function* foldersBelow(
  root: string,
  order?: (a: Dirent, b: Dirent) => number,
): AsyncGenerator<{ folder: string; entries: Dirent[] }> {
  let level = [root];
  for (let depth = 0; depth <= MAX_GODOT_SEARCH_DEPTH; depth += 1) {
    const next: string[] = [];
    for (const folder of level) {
      const entries = await entriesOf(folder);
      yield { folder, entries };
      const subfolders = entries.filter((entry) => entry.isDirectory() && !isIgnored(entry.name));
      if (order) subfolders.sort(order);
      next.push(...subfolders.map((entry) => join(folder, entry.name)));
    }
    level = next;
  }
}

const isIgnored = (name: string): boolean => name.startsWith('.') || IGNORED_FOLDERS.has(name);
const byName = (a: Dirent, b: Dirent): number => a.name.localeCompare(b.name);
const entriesOf = (folder: string): Promise<Dirent[]> => readdir(folder, { withFileTypes: true }).catch(() => []);
