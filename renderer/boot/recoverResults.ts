import { isTerminalStreamStatus } from '../core/pluginStreamEvent';
import type { AppServices } from '../core/services';
import { SessionStore } from '../core/sessionStore';

const INTERVAL_MS = 60_000;

type Services = Pick<AppServices, 'mediaGeneration' | 'threeDGeneration' | 'pluginStream'>;

/**
 * Asks for the results of jobs that nobody follows any more, now and whenever an answer may have come within reach. Asking
 * often costs nothing: the services share a look that is under way.
 */
export function recoverResults({ mediaGeneration, threeDGeneration, pluginStream }: Services): void {
  if (!threeDGeneration.recoverPendingOperations && !mediaGeneration.recoverPendingResults) return;
  const recover = () => {
    // The next look may reach what this one can't.
    threeDGeneration.recoverPendingOperations?.().catch(() => {});
    mediaGeneration.recoverPendingResults?.().catch(() => {});
  };
  pluginStream?.subscribeConnection(recover);
  pluginStream?.subscribe(({ status }) => {
    // It may be the end of a job that began before the last start.
    if (isTerminalStreamStatus(status)) recover();
  });
  window.addEventListener('online', recover);
  window.addEventListener('focus', recover);
  setInterval(recover, INTERVAL_MS);
  SessionStore.subscribe((next, previous) => {
    if (next.sessionEpoch !== previous.sessionEpoch) recover();
  });
  recover();
}
