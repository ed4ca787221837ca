import { useQuery } from '@tanstack/react-query';
import { useEffect } from 'react';
import type { AccountProfile, AuthSession } from '../account/auth/member';
import { useServices } from '../core/services';
import { SessionStore } from '../core/sessionStore';

export type SessionState =
  { phase: 'loading' | 'signedOut' | 'failed'; session: null } | { phase: 'signedIn'; session: AuthSession };

/** How long people wait, at most, once a service that was out of reach is there again. */
const ASK_AGAIN_MS = 5_000;

/**
 * Who is signed in. It is read again with every revision; meanwhile, and when that fails, what is known stays, or every
 * screen with its unsaved work would be closed.
 */
export function useDesktopSession(): SessionState & { refetch(): Promise<unknown> } {
  const { auth } = useServices();
  const epoch = SessionStore((state) => state.sessionEpoch);
  const { data, error, isFetching, refetch } = useQuery({
    queryKey: ['desktop-session', epoch],
    queryFn: () => auth.getSession(),
  });
  useEffect(
    () =>
      SessionStore.subscribe((next, previous) => {
        if (next.revision !== previous.revision) void refetch();
      }),
    [refetch],
  );

  const isUnanswered = data === undefined && error !== null && !isFetching;
  useEffect(() => {
    if (!isUnanswered) return;
    // Polls in the background, so that the message doesn't flicker. Once there is an answer, the query finds it.
    const ask = () =>
      auth.getSession().then(
        () => void refetch(),
        () => {},
      );
    const asking = setInterval(ask, ASK_AGAIN_MS);
    return () => clearInterval(asking);
  }, [isUnanswered, auth, refetch]);

  if (data) return { phase: 'signedIn', session: data, refetch };
  if (data === null) return { phase: 'signedOut', session: null, refetch };
  if (isUnanswered) return { phase: 'failed', session: null, refetch };
  return { phase: 'loading', session: null, refetch };
}

/** Asked for while somebody looks at it. */
export function useDesktopProfile(enabled: boolean): AccountProfile | null {
  const { auth } = useServices();
  const revision = SessionStore((state) => state.revision);
  const epoch = SessionStore((state) => state.sessionEpoch);
  const { data } = useQuery({
    queryKey: ['desktop-profile', revision, epoch],
    queryFn: () => auth.getAccountProfile(),
    enabled,
  });
  return data ?? null;
}
