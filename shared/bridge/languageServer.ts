import type { NoArgs, Op } from './op';

export type LanguageServerId = 'gdscript' | 'csharp';
/** Why no server applies. */
export type NoLanguageServerReason =
  'builtin' | 'unsupported-language' | 'missing-project' | 'no-project' | 'multiple-projects';

export interface LanguageServerStartArgs {
  sessionKey: string;
  serverId: LanguageServerId | 'auto';
  rootPath: string;
  activeFilePath?: string;
  pluginType: string;
}
interface LanguageServerStopArgs {
  sessionKey: string;
}
export interface LanguageServerStartResult {
  started: boolean;
  websocketUrl: string | null;
  error: string | null;
  /** A server should run for the folder but can't be started. */
  degraded: boolean;
  serverId?: LanguageServerId | null;
  projectRoot?: string | null;
  reason?: NoLanguageServerReason;
  solutionPath?: string | null;
  projectCount?: number;
}
interface LanguageServerStopResult {
  stopped: boolean;
}
export interface LanguageServerStatus {
  godot: { available: boolean; binary: string | null; expected_version: string };
  csharp: { available: boolean; omnisharp_root: string | null };
}

export interface LanguageServerOps {
  status: Op<NoArgs, LanguageServerStatus>;
  start: Op<LanguageServerStartArgs, LanguageServerStartResult>;
  stop: Op<LanguageServerStopArgs, LanguageServerStopResult>;
  restart: Op<LanguageServerStartArgs, LanguageServerStartResult>;
}
