// Finds the programs that the host starts but doesn't contain. They lie in the application's own runtime folders, never
// on the system's search path. Every question looks at the disk anew, so that a runtime installed meanwhile is found.
import { type Dirent, existsSync, readdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { Shell } from './shell/shell';

/** What the language servers' status reports; it is compared with nothing. */
export const EXPECTED_GODOT_VERSION = '4.x';

interface OmniSharpLaunchSpec {
  command: string;
  args: string[];
  serverRoot: string;
  /** Laid over the host's environment. */
  env: { DOTNET_ROOT: string };
}

export class RuntimePaths {
  private readonly application: Pick<Shell, 'packaged' | 'appDir' | 'resourcesDir'>;
  private readonly platform: NodeJS.Platform;

  constructor(
    application: Pick<Shell, 'packaged' | 'appDir' | 'resourcesDir'>,
    platform: NodeJS.Platform = process.platform,
  ) {
    this.application = application;
    this.platform = platform;
  }

  /** Searched in this order. */
  getRuntimeRoots(): string[] {
    const { packaged, appDir, resourcesDir } = this.application;
    return packaged ? [resourcesDir] : [join(appDir, 'resources'), appDir];
  }

  resolveCodeWorkbenchBinary(): string | null {
    const name = this.executable('quorvel-code');
    return this.findInRoots((root) =>
      firstExisting(join(root, 'resources', 'quorvel-code', name), join(root, 'quorvel-code', name)),
    );
  }

  resolveGodotBinary(): string | null {
    return this.findInRoots((root) =>
      findFile(join(root, 'godot-runtime', this.osFolder), (name) => isGodotBinary(name, this.platform)),
    );
  }

  resolveDotnetHost(): string | null {
    return this.findInRoots((root) =>
      firstExisting(join(root, 'language-servers', 'dotnet', this.osFolder, this.executable('dotnet'))),
    );
  }

  /** The .NET host, when an SDK with MSBuild lies beside it. */
  resolveDotnetSdkHost(): string | null {
    const host = this.resolveDotnetHost();
    if (!host) return null;
    const sdks = join(dirname(host), 'sdk');
    return entriesOf(sdks).some(({ name }) => existsSync(join(sdks, name, 'MSBuild.dll'))) ? host : null;
  }

  resolveOmniSharpLaunch(): OmniSharpLaunchSpec | null {
    const dotnet = this.resolveDotnetSdkHost();
    if (!dotnet) return null;
    return this.findInRoots((root) => {
      const serverRoot = join(root, 'language-servers', 'omnisharp', this.osFolder);
      const spec = (command: string, ...before: string[]): OmniSharpLaunchSpec => ({
        command,
        args: [...before, '-lsp', '-e', 'utf-8'],
        serverRoot,
        env: { DOTNET_ROOT: dirname(dotnet) },
      });
      const program = firstExisting(join(serverRoot, this.executable('OmniSharp')));
      if (program) return spec(program);
      const library = firstExisting(join(serverRoot, 'OmniSharp.dll'));
      return library ? spec(dotnet, library) : null;
    });
  }

  private get osFolder(): string {
    if (this.platform === 'win32') return 'win';
    return this.platform === 'darwin' ? 'mac' : 'linux';
  }

  private executable(name: string): string {
    return this.platform === 'win32' ? `${name}.exe` : name;
  }

  private findInRoots<Found>(find: (root: string) => Found | null): Found | null {
    for (const root of this.getRuntimeRoots()) {
      const found = find(root);
      if (found) return found;
    }
    return null;
  }
}

const isGodotBinary = (name: string, platform: NodeJS.Platform): boolean =>
  platform === 'win32' ? name.toLowerCase() === 'godot.exe' : name === 'Godot' || name === 'godot';

const firstExisting = (...paths: string[]): string | null => paths.find((path) => existsSync(path)) ?? null;

/** A missing or unreadable folder has no entries. */
function entriesOf(folder: string): Dirent[] {
  try {
    return readdirSync(folder, { withFileTypes: true });
  } catch {
    return [];
  }
}

/** Searches a whole folder tree. Links are not followed. */
function findFile(folder: string, accepts: (name: string) => boolean): string | null {
  const folders = [folder];
  for (let current = folders.pop(); current !== undefined; current = folders.pop()) {
    for (const entry of entriesOf(current)) {
      const path = join(current, entry.name);
      if (entry.isDirectory()) folders.push(path);
      else if (entry.isFile() && accepts(entry.name)) return path;
    }
  }
  return null;
}
