import { DesktopCodeWorkbench } from '../code/services/codeWorkbench';
import { CodeWorkspaceStateStore } from '../code/services/codeWorkspaceStateStore';
import { DesktopExplorerFileSystem } from '../code/services/desktopExplorerFileSystem';
import { DesktopTerminal } from '../code/services/desktopTerminal';
import { DesktopLanguageServerService } from '../code/services/languageServerService';
import { loadOnUse } from '../core/loadOnUse';
import type { AppServices } from '../core/services';
import type { WithoutHost } from '../withoutHost';

interface Parts extends Pick<AppServices, 'scopedFs' | 'projects'> {
  withoutHost: WithoutHost | null;
}

type CodeServices = Pick<
  AppServices,
  'codeWorkspaceState' | 'codeWorkbench' | 'languageServer' | 'codeGraph' | 'fileSystemForRoot' | 'terminalForRoot'
>;

/** What the code workbench needs of the machine. */
export function createCodeServices({ withoutHost, scopedFs, projects }: Parts): CodeServices {
  const fileSystemForRoot = oneForEach((root) =>
    withoutHost ? new withoutHost.MemoryExplorerFileSystem(root) : new DesktopExplorerFileSystem(root),
  );
  return {
    codeWorkspaceState: withoutHost
      ? new withoutHost.MemoryCodeWorkspaceState()
      : new CodeWorkspaceStateStore(scopedFs, projects),
    codeWorkbench: withoutHost ? new withoutHost.UnavailableCodeWorkbench() : new DesktopCodeWorkbench(),
    languageServer: withoutHost
      ? new withoutHost.UnavailableLanguageServerService()
      : new DesktopLanguageServerService(),
    codeGraph: loadOnUse(async () => {
      const { CodeGraphBuilder, CodeGraphCache } = await import('../code/graph');
      return new CodeGraphBuilder(fileSystemForRoot, new CodeGraphCache(scopedFs, projects));
    }, ['build', 'findChanged', 'invalidate']),
    fileSystemForRoot,
    terminalForRoot: oneForEach((root) =>
      withoutHost ? new withoutHost.SimulatedTerminal() : new DesktopTerminal(root),
    ),
  };
}

/** Caches one for each code folder. */
function oneForEach<T>(make: (root: string) => T): (root: string) => T {
  const made = new Map<string, T>();
  return (root) => {
    const known = made.get(root) ?? make(root);
    made.set(root, known);
    return known;
  };
}
