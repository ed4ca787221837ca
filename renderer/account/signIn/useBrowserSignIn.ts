import { useEffect, useRef, useState } from 'react';
import { useServices } from '../../core/services';
import { useTranslation } from '../../text';
import { failureText } from '../../ui';
import type { OAuthProvider } from '../auth/authService';

/**
 * A sign-in that the system's browser carries out. It ends by itself, or with the code that the browser shows; either
 * way the session changes and the screen goes away. What an attempt reports after it was given up is dropped.
 */
export function useBrowserSignIn() {
  const { auth } = useServices();
  const { t } = useTranslation();
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const [asksForCode, setAsksForCode] = useState(false);
  const attempt = useRef(0);

  useEffect(
    () => () => {
      attempt.current += 1;
      auth.cancelNativeSignIn?.().catch(() => {});
    },
    [auth],
  );

  const showFailure = (failure: unknown) => setError(failureText(failure, t('auth.signInFailed')));

  const run = async (action: (isCurrent: () => boolean) => Promise<unknown>) => {
    const own = attempt.current;
    const isCurrent = () => attempt.current === own;
    setBusy(true);
    setError(null);
    try {
      await action(isCurrent);
    } catch (failure) {
      if (isCurrent()) showFailure(failure);
    } finally {
      setBusy(false);
    }
  };

  return {
    busy,
    error,
    /** The browser's page is open: there may be a code to paste. */
    asksForCode,
    start(provider: OAuthProvider) {
      attempt.current += 1;
      return run(async (isCurrent) => {
        await auth.beginOAuthSignIn(provider, (message) => isCurrent() && showFailure(message));
        if (isCurrent()) setAsksForCode(true);
      });
    },
    complete: (code: string) => run(() => auth.completeNativeSignIn(code)),
    async reset() {
      attempt.current += 1;
      setAsksForCode(false);
      setError(null);
      await auth.cancelNativeSignIn?.();
    },
  };
}
