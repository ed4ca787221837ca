import { lookAgain } from '../core/lookAgain';
import { isTerminalStreamStatus } from '../core/pluginStreamEvent';
import { NavigationStore } from '../core/routes/navigationStore';
import type { AppServices } from '../core/services';
import { SessionStore } from '../core/sessionStore';

const INTERVAL_MS = 60_000;

interface Services extends Pick<AppServices, 'mediaGeneration' | 'threeDGeneration' | 'pluginStream'> {
  takeUpTurns?(): Promise<void>;
}

/**
 * Asks for the results of orphaned jobs, and the answers of orphaned turns, now and whenever an answer may have come
 * within reach. Many occasions at once cost two looks at most.
 */
export function recoverResults({ mediaGeneration, threeDGeneration, takeUpTurns, pluginStream }: Services): void {
  if (!threeDGeneration.recoverPendingOperations && !mediaGeneration.recoverPendingResults) return;
  let isLooking = false;
  let isOutdated = false;
  const recover = async () => {
    // Results belong to an account: signing in starts a look of its own.
    if (SessionStore.getState().accountId === null) return;
    isOutdated = true;
    if (isLooking) return;
    isLooking = true;
    // What happens during a look may have come too late for it, so another follows.
    while (isOutdated) {
      isOutdated = false;
      // What fails now is tried again by a later look.
      await Promise.allSettled([
        threeDGeneration.recoverPendingOperations?.(),
        mediaGeneration.recoverPendingResults?.(),
        takeUpTurns?.(),
      ]);
    }
    isLooking = false;
  };
  let occasions = 0;
  /** For what may just have ended: the list that has its result may be late. */
  const recoverUntilListed = () => {
    void recover();
    occasions += 1;
    const occasion = occasions;
    void lookAgain(async () => {
      if (occasion === occasions) await recover();
      return occasion !== occasions;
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
