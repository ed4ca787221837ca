import { create } from 'zustand';
import { SessionStore } from '../sessionStore';
import { guardedNavigate, hasUnsavedWork } from './guardedNavigate';

/** The service has ended the session while something was unsaved. `leave` asks about that, then goes to the sign-in. */
export const SessionEndStore = create<{ leave: (() => void) | null }>()(() => ({ leave: null }));

SessionStore.subscribe((next, previous) => {
  if (next.sessionEpoch !== previous.sessionEpoch) SessionEndStore.setState({ leave: null });
});

/**
 * Ends the session in the page, which closes every screen: unsaved work is asked about first. People are asked once; whoever
 * goes on editing is left alone until the work is saved, and can leave for the sign-in at any time.
 */
export function endSession(end: () => void): void {
  const leave = () => guardedNavigate(end);
  if (hasUnsavedWork()) {
    if (SessionEndStore.getState().leave) return;
    SessionEndStore.setState({ leave });
  }
  leave();
}
