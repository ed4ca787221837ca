import { z } from 'zod';

const PluginStreamEvent = z.object({
  plugin_type: z.string().optional(),
  plugin_name: z.string().optional(),
  status: z.string().min(1),
  work_channel_id: z.int(),
  work_channel_message_id: z.int().nullish(),
  data: z.unknown().optional(),
  event_id: z.string().nullish(),
  timestamp: z.string().nullish(),
});

/** One message of the progress stream that carries every generation of the signed-in user. */
export type PluginStreamEvent = z.infer<typeof PluginStreamEvent>;

export function parsePluginStreamEvent(text: string): PluginStreamEvent {
  return PluginStreamEvent.parse(JSON.parse(text));
}

const TERMINAL_STATUSES: ReadonlySet<string> = new Set(['completed', 'failed', 'timeout', 'cancelled', 'error']);

export function isTerminalStreamStatus(status: string): boolean {
  return TERMINAL_STATUSES.has(status);
}
