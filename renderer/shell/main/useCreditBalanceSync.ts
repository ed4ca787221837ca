import { useQueryClient } from '@tanstack/react-query';
import { useEffect } from 'react';
import { errorMessage } from '../../../shared/errorMessage';
import { CreditBalanceStore } from '../../account/credits/creditBalanceStore';
import { accountKeys } from '../../account/pages/accountQueries';
import { queryKeys } from '../../core/queryClient';
import { useServices } from '../../core/services';
import { SessionStore } from '../../core/sessionStore';
import { historyBindingsStore } from '../../plugins/historyBindingsStore';

/** Reads the balance again after everything that may have changed it: a payment, or the end of a generation. */
export function useCreditBalanceSync(enabled: boolean): void {
  const { credits } = useServices();
  const queries = useQueryClient();
  const sessionRevision = SessionStore((state) => state.revision);
  const historyRevision = historyBindingsStore((state) => state.revision);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the revisions say when to read again.
  useEffect(() => {
    if (!enabled) return;
    let superseded = false;
    const { setSyncing, setBalance, setError } = CreditBalanceStore.getState();
    setSyncing();
    credits.getBalance().then(
      (balance) => {
        if (superseded) return;
        setBalance(balance);
        queries.setQueryData(queryKeys.creditBalance, balance);
        // The overview has the parts of the balance.
        void queries.invalidateQueries({ queryKey: accountKeys.overview });
      },
      (error: unknown) => {
        if (!superseded) setError(errorMessage(error));
      },
    );
    return () => {
      superseded = true;
    };
  }, [enabled, credits, queries, sessionRevision, historyRevision]);
}
