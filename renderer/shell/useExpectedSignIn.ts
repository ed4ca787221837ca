import { useEffect } from 'react';
import type { SessionState } from './useDesktopSession';

const STORAGE_KEY = 'quorvel_last_sign_in_v1';

/** Whether somebody is signed in; until that is known, as it was last: what depends on it keeps its room. */
export function useExpectedSignIn(phase: SessionState['phase']): boolean {
  useEffect(() => {
    if (phase !== 'signedIn' && phase !== 'signedOut') return;
    try {
      localStorage.setItem(STORAGE_KEY, phase);
    } catch {
      // With a full storage the next start may move things once.
    }
  }, [phase]);
  return (phase === 'loading' ? localStorage.getItem(STORAGE_KEY) : phase) === 'signedIn';
}
