// Everything that page and host must agree on: channels, the arguments and the result of every operation, and the
// events. The host's dispatcher and the page's client are both checked against these lines.
import type { AgentRunStreamEvent, ApiOps, ApiStreamEvent, UnifiedAgentStreamEvent, UploadRegistration } from './api';
import type { AppEnvironment, AppUpdateOps, DesktopCapabilities } from './app';
import type { CodeOps, CodeTerminalEvent } from './code';
import type { DroppedFileImportResult, FsOps, UnsavedWorkOps } from './fs';
import type { LanguageServerOps } from './languageServer';

export * from './api';
export * from './app';
export * from './channels';
export * from './code';
export * from './fs';
export * from './languageServer';
export * from './op';

/** The request channels that carry an operation by name. */
export interface BridgeOps {
  'quorvel:app_update': AppUpdateOps;
  'quorvel:fs': FsOps & UnsavedWorkOps;
  'quorvel:code': CodeOps;
  'quorvel:language_server': LanguageServerOps;
  'quorvel:api': ApiOps;
}

/** The event channels and what one event carries. */
export interface BridgeEvents {
  'quorvel:api_event': ApiStreamEvent;
  'quorvel:agent_event': AgentRunStreamEvent;
  'quorvel:unified_agent_event': UnifiedAgentStreamEvent;
  'quorvel:code_terminal_event': CodeTerminalEvent;
}

/** `quorvelDesktop` in the page: the only way out of it. */
export interface QuorvelDesktopBridge {
  importDroppedFiles(files: readonly File[], directory: string, root: string): Promise<DroppedFileImportResult[]>;
  /** null for a file that has no path on disk. */
  registerUpload(file: File): Promise<UploadRegistration | null>;
  readonly isDesktopShell: true;
  getCapabilities(): Promise<DesktopCapabilities>;
  invoke(channel: 'quorvel:app_environment'): Promise<AppEnvironment>;
  invoke(channel: string, args?: unknown): Promise<unknown>;
  /** Returns the removal of exactly this subscription. */
  on(channel: string, listener: (payload: unknown) => void): () => void;
}
