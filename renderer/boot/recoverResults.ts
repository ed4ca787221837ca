import { lookAgain } from '../core/lookAgain';
import { isTerminalStreamStatus } from '../core/pluginStreamEvent';
import { NavigationStore } from '../core/routes/navigationStore';
import type { AppServices } from '../core/services';
import { SessionStore } from '../core/sessionStore';

const INTERVAL_MS = 60_000;

interface Services extends Pick<AppServices, 'mediaGeneration' | 'threeDGeneration' | 'pluginStream'> {
  resumeTurns?(): Promise<void>;
}

/**
 * Recovers the results of orphaned jobs, and the answers of orphaned planning turns: polls for them at the start, every minute,
 * and after each event that may bring them into reach. Events during a poll share the one that follows it.
 */
export function recoverResults({ mediaGeneration, threeDGeneration, resumeTurns, pluginStream }: Services): void {
  if (!threeDGeneration.recoverPendingOperations && !mediaGeneration.recoverPendingResults) return;
  let isPolling = false;
  let isPollDue = false;
  const recover = async () => {
    // Results belong to an account: signing in starts a poll of its own.
    if (SessionStore.getState().accountId === null) return;
    isPollDue = true;
    if (isPolling) return;
    isPolling = true;
    while (isPollDue) {
      isPollDue = false;
      // What fails now is retried by a later poll.
      await Promise.allSettled([
        threeDGeneration.recoverPendingOperations?.(),
        mediaGeneration.recoverPendingResults?.(),
        resumeTurns?.(),
      ]);
    }
    isPolling = false;
  };
  let lastEvent = 0;
  /** For what may just have ended: the service's list may have its result a little later. */
  const recoverUntilListed = () => {
    void recover();
    lastEvent += 1;
    const event = lastEvent;
    void lookAgain(async () => {
      if (event === lastEvent) await recover();
      return event !== lastEvent;
    });
  };
  pluginStream?.subscribeConnection(recover);
  pluginStream?.subscribe(({ status }) => {
    // It may be the end of a job that began before the last start.
    if (isTerminalStreamStatus(status)) recoverUntilListed();
  });
  window.addEventListener('online', recover);
  window.addEventListener('focus', recover);
  setInterval(recover, INTERVAL_MS);
  SessionStore.subscribe((next, previous) => {
    if (next.sessionEpoch !== previous.sessionEpoch) recoverUntilListed();
  });
  NavigationStore.subscribe(({ route }, { route: before }) => {
    if (route.name !== 'project' || (before.name === 'project' && before.projectId === route.projectId)) return;
    if (SessionStore.getState().accountId === null) return;
    void Promise.allSettled([
      threeDGeneration.recoverPendingOperations?.(route.projectId),
      mediaGeneration.recoverPendingResults?.(route.projectId),
    ]);
  });
  recoverUntilListed();
}
