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
    /** The same file system for the same code folder, and so with the terminals. */
    fileSystemForRoot(rootPath: string): ExplorerFileSystem;
    terminalForRoot(rootPath: string): CodeTerminal;
  }
}
