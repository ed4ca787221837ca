// The account pages, one for each account tab.
import type { ComponentType } from 'react';
import type { AccountTab } from '../../core/appRoute';
import { AccountTabs } from './AccountTabs';
import { PricingPage } from './billing/PricingPage';
import { SubscriptionPage } from './billing/SubscriptionPage';
import { CreditUsagePage } from './history/CreditUsagePage';
import { AccountSettingsPage } from './settings/AccountSettingsPage';
import { ChangePasswordPage } from './settings/ChangePasswordPage';
import { WithdrawalPage } from './settings/WithdrawalPage';
import { ValidationPage } from './validation/ValidationPage';

const PAGES: Record<AccountTab, ComponentType> = {
  settings: AccountSettingsPage,
  credits: CreditUsagePage,
  subscription: SubscriptionPage,
  password: ChangePasswordPage,
  withdrawal: WithdrawalPage,
  validation: ValidationPage,
  pricing: PricingPage,
};

export function AccountScreen({ tab }: { tab: AccountTab }) {
  const Page = PAGES[tab];
  // These bring their own frame.
  if (tab === 'pricing' || tab === 'validation') return <Page />;
  return (
    <AccountTabs tab={tab}>
      <Page />
    </AccountTabs>
  );
}
