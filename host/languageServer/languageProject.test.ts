import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join, parse, sep } from 'node:path';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import {
  detectLanguageProject,
  findGodotProjectRoot,
  findUnityProjectEntry,
  isPathInsideRoot,
} from './languageProject';

let root: string;
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'language-project-'));
});
afterEach(() => rmSync(root, { recursive: true }));

const files = (...names: string[]) => {
  for (const name of names) {
    mkdirSync(dirname(join(root, name)), { recursive: true });
    writeFileSync(join(root, name), '');
  }
};

describe('detectLanguageProject', () => {
  const godotAndCSharp = ['game/project.godot', 'game/Game.csproj'];
  const none = (reason: string) => ({ serverId: null, projectRoot: null, reason });

  it.each([
    { name: 'a script', has: godotAndCSharp, open: 'game/a/b/Main.GD', found: ['gdscript', 'game'] },
    {
      name: 'a class far below its project',
      has: godotAndCSharp,
      open: 'game/a/b/c/d/e/A.cs',
      found: ['csharp', 'game'],
    },
    {
      name: 'the nearest of two projects',
      has: ['A.sln', 'lib/B.csproj'],
      open: 'lib/src/B.cs',
      found: ['csharp', 'lib'],
    },
    { name: 'a marker in capitals', has: ['game/Project.Godot'], found: ['gdscript', 'game'] },
    { name: 'the only project, three levels down', has: ['a/b/c/project.godot'], found: ['gdscript', 'a/b/c'] },
    { name: 'an open file elsewhere', has: ['a/Game.sln'], open: '../elsewhere/x.ts', found: ['csharp', 'a'] },
  ])('finds the project: $name', async ({ has, open, found: [serverId, folder = ''] }) => {
    files(...has);
    const project = await detectLanguageProject(root, open && join(root, open));
    expect(project).toEqual({ serverId, projectRoot: join(root, folder) });
  });

  it.each([
    { name: 'checked by the editor', has: godotAndCSharp, open: 'game/view.TSX', reason: 'builtin' },
    { name: 'unknown language', has: godotAndCSharp, open: 'game/makefile', reason: 'unsupported-language' },
    { name: 'project beside the file', has: godotAndCSharp, open: 'other/main.gd', reason: 'missing-project' },
    { name: 'two projects in one folder', has: godotAndCSharp, reason: 'multiple-projects' },
    { name: 'too deep', has: ['a/b/c/d/project.godot'], reason: 'no-project' },
    {
      name: 'only in ignored folders',
      has: ['node_modules/a.sln', 'vendor/project.godot', 'Library/a.csproj', 'Temp/a.csproj', '.git/a.sln'],
      reason: 'no-project',
    },
  ])('says why there is none: $name', async ({ has, open, reason }) => {
    files(...has);
    expect(await detectLanguageProject(root, open && join(root, open))).toEqual(none(reason));
  });
});

describe('findGodotProjectRoot', () => {
  it('prefers the shallowest folder, then the first by name', async () => {
    files('a/deeper/project.godot', 'Beta/project.godot', 'alpha/project.godot');
    expect(await findGodotProjectRoot(root)).toBe(join(root, 'alpha'));
  });

  it('finds nothing under another name, four levels down or in a missing folder', async () => {
    files('Project.godot', 'a/b/c/d/project.godot');
    expect(await findGodotProjectRoot(root)).toBeNull();
    expect(await findGodotProjectRoot(join(root, 'missing'))).toBeNull();
  });
});

describe('findUnityProjectEntry', () => {
  it('lists each project file once and looks one level deeper below Assets', async () => {
    files('Game.SLN', 'Assets/Game.csproj', 'Assets/a/b/c/Deep.csproj', 'other/a/b/c/TooDeep.csproj');
    files('Library/Cache.csproj', '.hidden/Hidden.csproj');
    const { solutionPath, projectPaths } = await findUnityProjectEntry(root);
    expect(solutionPath).toBe(join(root, 'Game.SLN'));
    expect(projectPaths.toSorted()).toEqual(
      ['Assets/Game.csproj', 'Assets/a/b/c/Deep.csproj', 'Library/Cache.csproj'].map((name) => join(root, name)),
    );
  });
});

it('tells a folder from its neighbour of a longer name', () => {
  expect(isPathInsideRoot(`${root}${sep}`, root)).toBe(true);
  expect(isPathInsideRoot(root, join(root, 'a', '..', 'b'))).toBe(true);
  expect(isPathInsideRoot(root, `${root}-2`)).toBe(false);
  expect(isPathInsideRoot(parse(root).root, root)).toBe(true);
});
