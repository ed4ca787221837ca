// The account pages, one for each account tab. Every page is loaded when it is first opened.
import { type ComponentType, lazy, Suspense } from 'react';
import type { AccountTab } from '../../core/appRoute';
import { useTranslation } from '../../text';
import { SkeletonList } from '../../ui';
import { AccountTabs } from './AccountTabs';

const PAGES: Record<AccountTab, ComponentType> = {
  settings: lazy(async () => ({ default: (await import('./settings/AccountSettingsPage')).AccountSettingsPage })),
  credits: lazy(async () => ({ default: (await import('./history/CreditUsagePage')).CreditUsagePage })),
  subscription: lazy(async () => ({ default: (await import('./billing/SubscriptionPage')).SubscriptionPage })),
  password: lazy(async () => ({ default: (await import('./settings/ChangePasswordPage')).ChangePasswordPage })),
  withdrawal: lazy(async () => ({ default: (await import('./settings/WithdrawalPage')).WithdrawalPage })),
  validation: lazy(async () => ({ default: (await import('./validation/ValidationPage')).ValidationPage })),
  pricing: lazy(async () => ({ default: (await import('./billing/PricingPage')).PricingPage })),
};

export function AccountScreen({ tab }: { tab: AccountTab }) {
  const { t } = useTranslation();
  const Page = PAGES[tab];
  const page = (
    <Suspense fallback={<SkeletonList label={t('common.loading')} kind="fields" />}>
      <Page />
    </Suspense>
  );
  // These bring their own frame.
  return tab === 'pricing' || tab === 'validation' ? page : <AccountTabs tab={tab}>{page}</AccountTabs>;
}
