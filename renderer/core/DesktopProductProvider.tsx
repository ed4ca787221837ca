import { useQueryClient } from '@tanstack/react-query';
import { type ReactNode, useMemo } from 'react';
import { useTranslation, useUiLanguage } from '../text';
import { type ProductPlatform, ProductProvider } from './product';
import { queryKeys } from './queryClient';
import { setRouteFromUrl } from './routes/navigateTo';
import { NavigationStore } from './routes/navigationStore';
import { useServices } from './services';
import { SessionStore } from './sessionStore';

/** Gives account and sign-in screens this application's services, session and routes. */
export function DesktopProductProvider({ children }: { children: ReactNode }) {
  const services = useServices();
  const accountId = SessionStore((state) => state.accountId);
  const sessionEpoch = SessionStore((state) => state.sessionEpoch);
  const navigate = NavigationStore((state) => state.openAccount);
  const queries = useQueryClient();
  const { t } = useTranslation();
  const language = useUiLanguage();

  const platform = useMemo<ProductPlatform>(
    () => ({
      ...services,
      accountId,
      sessionKey: String(sessionEpoch),
      isCurrentSession: () => {
        const current = SessionStore.getState();
        return current.sessionEpoch === sessionEpoch && current.accountId === accountId;
      },
      language,
      t,
      companySiteUrl: services.config.quorvelWebUrl.replace(/\/$/, ''),
      navigate,
      contact: () => setRouteFromUrl('/contact'),
      keys: {
        subscription: ['account', 'billingSubscription'],
        overview: ['account', 'subscription'],
        balance: queryKeys.creditBalance,
        creditUsage: (months) => queryKeys.creditUsage.period(accountId, months),
        payments: (startDate, endDate) => ['account', 'paymentOrders', startDate, endDate],
      },
      invalidateAccount: () => queries.invalidateQueries({ queryKey: queryKeys.account }),
    }),
    [services, accountId, sessionEpoch, language, t, navigate, queries],
  );
  return <ProductProvider platform={platform}>{children}</ProductProvider>;
}
