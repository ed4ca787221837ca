// The services of this room in the application's record. `boot` builds them.
import type {
  CodeGraph,
  CodeTerminal,
  CodeWorkbench,
  CodeWorkspaceStates,
  ExplorerFileSystem,
  LanguageServerService,
} from './model/codeServices';

declare module '../core/services' {
  interface AppServices {
    codeWorkspaceState: CodeWorkspaceStates;
    codeWorkbench: CodeWorkbench;
    languageServer: LanguageServerService;
    codeGraph: CodeGraph;
    /** Cached: each code folder has one file system, and one terminal. */
    fileSystemForRoot(rootPath: string): ExplorerFileSystem;
    terminalForRoot(rootPath: string): CodeTerminal;
  }
}
