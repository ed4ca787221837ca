// Correlates the events of the progress stream with requests: the stream carries those of all the account's generations.
import type { PluginStreamEvent } from '../../core/pluginStreamEvent';
import type { RequestIdentity } from './generationErrors';

/** `unconfirmed`: it is of the request's channel, and nobody can say whether it is of the request. */
type Correlation = 'matched' | 'unmatched' | 'unconfirmed';

export function correlateStreamEvent(
  { workChannelId, workChannelMessageId: requested }: RequestIdentity,
  event: Pick<PluginStreamEvent, 'work_channel_id' | 'work_channel_message_id'>,
): Correlation {
  const message = event.work_channel_message_id;
  if (event.work_channel_id !== workChannelId) return 'unmatched';
  if (requested == null || message == null) return 'unconfirmed';
  if (message === requested) return 'matched';
  // A later message means that the request's own result may have been missed.
  return message < requested ? 'unmatched' : 'unconfirmed';
}

const OUTCOMES = ['completed', 'failed', 'timeout', 'cancelled'];

/** The statuses that end a generation. "error" isn't one: the service may still go on after it. */
export function isOutcome(status: string | null | undefined): status is string {
  return status != null && OUTCOMES.includes(status);
}
