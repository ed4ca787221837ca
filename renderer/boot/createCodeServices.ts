import { isAbsoluteCodeRoot } from '../code/model/codePaths';
import type { CodeGraph } from '../code/model/codeServices';
import { DesktopCodeWorkbench, UnavailableCodeWorkbench } from '../code/services/codeWorkbench';
import { CodeWorkspaceStateStore } from '../code/services/codeWorkspaceStateStore';
import { DesktopExplorerFileSystem } from '../code/services/desktopExplorerFileSystem';
import { DesktopTerminal } from '../code/services/desktopTerminal';
import { DesktopLanguageServerService, UnavailableLanguageServerService } from '../code/services/languageServerService';
import { MemoryCodeWorkspaceState } from '../code/services/memoryCodeWorkspaceState';
import { MemoryExplorerFileSystem } from '../code/services/memoryExplorerFileSystem';
import { SimulatedTerminal } from '../code/services/simulatedTerminal';
import type { AppServices } from '../core/services';

interface Parts extends Pick<AppServices, 'scopedFs' | 'projects'> {
  useDesktop: boolean;
}

type CodeServices = Pick<
  AppServices,
  'codeWorkspaceState' | 'codeWorkbench' | 'languageServer' | 'codeGraph' | 'fileSystemForRoot' | 'terminalForRoot'
>;

/** What the code workbench needs of the machine. */
export function createCodeServices({ useDesktop, scopedFs, projects }: Parts): CodeServices {
  const isOnDisk = (root: string) => useDesktop && isAbsoluteCodeRoot(root);
  const fileSystemForRoot = oneForEach((root) =>
    isOnDisk(root) ? new DesktopExplorerFileSystem(root) : new MemoryExplorerFileSystem(root),
  );
  return {
    codeWorkspaceState: useDesktop ? new CodeWorkspaceStateStore(scopedFs, projects) : new MemoryCodeWorkspaceState(),
    codeWorkbench: useDesktop ? new DesktopCodeWorkbench() : new UnavailableCodeWorkbench(),
    languageServer: useDesktop ? new DesktopLanguageServerService() : new UnavailableLanguageServerService(),
    codeGraph: loadedOnFirstUse(async () => {
      const { CodeGraphBuilder, CodeGraphCache } = await import('../code/graph');
      return new CodeGraphBuilder(fileSystemForRoot, new CodeGraphCache(scopedFs, projects));
    }),
    fileSystemForRoot,
    terminalForRoot: oneForEach((root) => (isOnDisk(root) ? new DesktopTerminal(root) : new SimulatedTerminal())),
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

/** Lazy: most people open no workbench before they have seen their projects. */
function loadedOnFirstUse(load: () => Promise<CodeGraph>): CodeGraph {
  let loading: Promise<CodeGraph> | undefined;
  const loaded = () => {
    loading ??= load();
    return loading;
  };
  return {
    build: async (folder) => (await loaded()).build(folder),
    findChanged: async (folder) => (await loaded()).findChanged(folder),
    invalidate: async (folder, paths) => (await loaded()).invalidate(folder, paths),
  };
}
