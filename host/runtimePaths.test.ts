/*
 * Lays out runtime folders from empty files and asks `RuntimePaths` what it finds there. The
 * platform is passed in, so the Windows, Mac and Linux rules are all tested on one system. Files
 * are added step by step within a test, which works because every question searches the disk
 * again.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { RuntimePaths } from './runtimePaths';

let appDir: string;
beforeEach(() => {
  appDir = mkdtempSync(join(tmpdir(), 'quorvel-runtimes-'));
});
afterEach(() => rmSync(appDir, { recursive: true, force: true }));

/**
 * Empty files are enough: the search looks at names and kinds, never at contents.
 */
function put(path: string): string {
  const file = join(appDir, path);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, '');
  return file;
}
const paths = (platform: NodeJS.Platform = 'linux', packaged = false) =>
  new RuntimePaths({ packaged, appDir, resourcesDir: join(appDir, 'packaged') }, platform);

it('finds nothing where there are no runtime folders', () => {
  expect(paths().resolveCodeWorkbenchBinary()).toBeNull();
  expect(paths().resolveGodotBinary()).toBeNull();
  expect(paths().resolveOmniSharpLaunch()).toBeNull();
});

// The places go from last choice to first, so each new file must win over those already there. The
// roots are `resources`, then the application folder, and within a root its own `resources` comes
// first; that makes `resources/resources/…` the winner.
it('prefers the first place of the first root that holds the workbench', () => {
  for (const place of [
    'quorvel-code/quorvel-code',
    'resources/quorvel-code/quorvel-code',
    'resources/resources/quorvel-code/quorvel-code',
  ]) {
    const program = put(place);
    expect(paths().resolveCodeWorkbenchBinary()).toBe(program);
  }
  // A package searches only its resources folder, so the three programs above don't count.
  expect(paths('linux', true).resolveCodeWorkbenchBinary()).toBeNull();
  const packaged = put('packaged/quorvel-code/quorvel-code.exe');
  expect(paths('win32', true).resolveCodeWorkbenchBinary()).toBe(packaged);
});

it('finds the Godot editor at any depth, by the name that the system gives it', () => {
  const windows = put('godot-runtime/win/4.4/bin/GODOT.EXE');
  // Neither may be found on Linux: `GODOT` is the wrong spelling there, and the link has the right
  // name but is not a regular file.
  put('godot-runtime/linux/4.4/GODOT');
  symlinkSync(windows, join(appDir, 'godot-runtime/linux/godot'));
  expect(paths('win32').resolveGodotBinary()).toBe(windows);
  expect(paths('linux').resolveGodotBinary()).toBeNull();
  const linux = put('godot-runtime/linux/4.4/bin/Godot');
  expect(paths('linux').resolveGodotBinary()).toBe(linux);
});

it('starts OmniSharp only beside an SDK with MSBuild, its own program before the library', () => {
  const dotnet = put('language-servers/dotnet/mac/dotnet');
  const library = put('resources/language-servers/omnisharp/mac/OmniSharp.dll');
  // An SDK folder without MSBuild.dll: the host is found, but OmniSharp can't be launched with it.
  put('language-servers/dotnet/mac/sdk/8.0.1/other.dll');
  expect(paths('darwin').resolveDotnetHost()).toBe(dotnet);
  expect(paths('darwin').resolveOmniSharpLaunch()).toBeNull();

  put('language-servers/dotnet/mac/sdk/9.0.1/MSBuild.dll');
  const common = { serverRoot: dirname(library), env: { DOTNET_ROOT: dirname(dotnet) } };
  expect(paths('darwin').resolveOmniSharpLaunch()).toEqual({
    ...common,
    command: dotnet,
    args: [library, '-lsp', '-e', 'utf-8'],
  });
  // Now both exist, and the program is started directly, so the library drops out of the
  // arguments. `DOTNET_ROOT` still points to the same host.
  const program = put('resources/language-servers/omnisharp/mac/OmniSharp');
  expect(paths('darwin').resolveOmniSharpLaunch()).toEqual({
    ...common,
    command: program,
    args: ['-lsp', '-e', 'utf-8'],
  });
});
