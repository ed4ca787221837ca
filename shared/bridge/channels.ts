// The names of all channels between page and host. The page's bridge script, its client and the host's dispatcher all
// read this table.

export const BRIDGE_CHANNELS = {
  appUpdate: 'quorvel:app_update',
  appEnvironment: 'quorvel:app_environment',
  fs: 'quorvel:fs',
  code: 'quorvel:code',
  codeTerminalEvent: 'quorvel:code_terminal_event',
  languageServer: 'quorvel:language_server',
  api: 'quorvel:api',
  apiEvent: 'quorvel:api_event',
  agentEvent: 'quorvel:agent_event',
  unifiedAgentEvent: 'quorvel:unified_agent_event',
} as const;

/** Channels on which the host speaks and the page listens. */
const BRIDGE_EVENT_CHANNELS: ReadonlySet<string> = new Set([
  BRIDGE_CHANNELS.apiEvent,
  BRIDGE_CHANNELS.agentEvent,
  BRIDGE_CHANNELS.unifiedAgentEvent,
  BRIDGE_CHANNELS.codeTerminalEvent,
]);

/** Reached only through `getCapabilities` of the bridge object. */
export const DESKTOP_CAPABILITIES_CHANNEL = 'quorvel:desktop_capabilities';
/** Reached only through `importDroppedFiles` of the bridge object. */
export const IMPORT_DROPPED_FILES_CHANNEL = 'quorvel:import_dropped_files';

/** What `invoke` of the bridge object lets through. */
export const ALLOWED_CHANNELS: readonly string[] = Object.values(BRIDGE_CHANNELS)
  .filter((channel) => !BRIDGE_EVENT_CHANNELS.has(channel))
  .sort();

/** What `on` of the bridge object lets through. */
export const ALLOWED_EVENT_CHANNELS: readonly string[] = [...BRIDGE_EVENT_CHANNELS];
