import { z } from 'zod';
import { optionalField } from './api/optionalField';

const PluginStreamEvent = z.object({
  plugin_type: optionalField(z.string()),
  plugin_name: optionalField(z.string()),
  status: z.string().min(1),
  work_channel_id: z.int(),
  work_channel_message_id: z.int().nullish(),
  data: z.unknown().optional(),
  event_id: optionalField(z.string()),
  timestamp: optionalField(z.string()),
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
