import type { NoArgs, Op } from './op';

export interface AppUpdateInfo {
  currentVersion: string;
}

export interface AppUpdateOps {
  get: Op<NoArgs, AppUpdateInfo | null>;
  open: Op<NoArgs, void>;
}

export interface DesktopCapabilities {
  bridgeVersion: 1;
  appVersion: string;
  capabilities: string[];
}

export interface AppEnvironment {
  os: string;
  arch: string;
  app_version: string;
  desktop_shell: true;
  locale: string;
}
