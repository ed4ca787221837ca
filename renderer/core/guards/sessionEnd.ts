import { create } from 'zustand';
import { SessionStore } from '../sessionStore';
import { guardedLeave, hasUnsavedWork } from './guardedNavigate';
import { useCodeEditorGuard } from './useCodeEditorGuard';

/** The service has ended the session while something was unsaved. `leave` goes to the sign-in, after what it has to ask. */
export const SessionEndStore = create<{ leave: (() => void) | null }>()(() => ({ leave: null }));

SessionStore.subscribe((next, previous) => {
  if (next.sessionEpoch !== previous.sessionEpoch) SessionEndStore.setState({ leave: null });
});

/**
 * Ends the session in the page, which closes every screen. Whoever has unsaved work is left alone until it is saved, and can
 * leave for the sign-in at any time; about code files they are asked once.
 */
export function endSession(end: () => void): void {
  if (!hasUnsavedWork()) {
    end();
    return;
  }
  if (SessionEndStore.getState().leave) return;
  const leave = () => guardedLeave(end);
  SessionEndStore.setState({ leave });
  if (useCodeEditorGuard.getState().hasUnsaved()) leave();
}
