import { useQueryClient } from '@tanstack/react-query';
import { useEffect } from 'react';
import { isTerminalStreamStatus } from '../../core/pluginStreamEvent';
import { queryKeys, refreshQueries } from '../../core/queryClient';
import { useServices } from '../../core/services';
import { historyBindingsStore } from '../../plugins/historyBindingsStore';

/**
 * Keeps the progress stream open while somebody is signed in, on whatever page, and has screens read again what it
 * reports as changed.
 */
export function useGenerationStream(enabled: boolean): void {
  const { pluginStream } = useServices();
  const queries = useQueryClient();
  useEffect(() => {
    if (!pluginStream || !enabled) return;
    const readAgain = (workChannelId?: number, messageId?: number | null) => {
      historyBindingsStore.getState().invalidate(workChannelId, messageId);
      void queries.invalidateQueries({ queryKey: queryKeys.plan.all });
      void refreshQueries(queries, [queryKeys.creditUsage.all]);
    };
    const endEvents = pluginStream.subscribe((event) => {
      if (isTerminalStreamStatus(event.status)) readAgain(event.work_channel_id, event.work_channel_message_id);
    });
    // Events without a connection are lost. At the start, too, something may have ended after everything was read.
    const endConnections = pluginStream.subscribeConnection(() => readAgain());
    pluginStream
      .ensureStarted()
      .catch((error: unknown) => console.warn('Could not start the generation stream.', error));
    return () => {
      endEvents();
      endConnections();
      pluginStream.stop().catch((error: unknown) => console.warn('Could not stop the generation stream.', error));
    };
  }, [pluginStream, enabled, queries]);
}
