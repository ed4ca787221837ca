import { formatCredits, useTranslation, useUiLanguage } from '../../../text';
import { Badge, SkeletonList } from '../../../ui';
import { isFreePlan } from '../../billing/planOffer';
import type { SubscriptionOverview } from '../../billing/subscription';
import {
  useBillingSubscription,
  useCreditBalance,
  useRefreshAccount,
  useSubscriptionOverview,
} from '../accountQueries';
import { FactList } from '../FactList';
import { FormPanel } from '../FormPanel';
import { PaymentHistory } from '../history/PaymentHistory';
import { QueryFailure } from '../QueryFailure';
import { useDisplayDate } from '../useDisplayDate';
import { SubscriptionManagement } from './SubscriptionManagement';

const STATUS_KEYS: Readonly<Record<string, string>> = {
  ACTIVE: 'account.planActive',
  CANCELED: 'account.planCanceled',
  CANCELLED: 'account.planCanceled',
  EXPIRED: 'account.planExpired',
  PAST_DUE: 'account.planPastDue',
};

function subscriptionStatusKey({ planType, status }: SubscriptionOverview): string {
  if (isFreePlan(planType)) return 'account.planFree';
  if (status === 'CANCEL_SCHEDULED') return 'account.planCancelScheduled';
  return STATUS_KEYS[status?.toUpperCase() ?? ''] ?? 'account.planUnknown';
}

export function SubscriptionPage() {
  const { t } = useTranslation();
  const language = useUiLanguage();
  const refreshAccount = useRefreshAccount();
  const formatDisplayDate = useDisplayDate();
  const overview = useSubscriptionOverview();
  const balance = useCreditBalance();
  // The same subscription, as it can be changed: either both are there, or it couldn't be loaded.
  const billing = useBillingSubscription();
  const subscription = overview.data;
  const statusKey = subscription && subscriptionStatusKey(subscription);

  return (
    <div className="@container flex flex-col gap-4">
      <div className="grid gap-4 @3xl:grid-cols-2">
        <FormPanel title={t('account.subscription')}>
          <QueryFailure
            query={billing.isError ? billing : overview}
            message={t('account.subscriptionLoadFailed')}
            retry={refreshAccount}
          />
          {overview.isPending && <SkeletonList label={t('common.loading')} kind="table" columns={2} />}
          {subscription === null && !billing.isLoadingError && (
            <FactList items={[{ label: t('account.currentPlan'), value: t('account.planFree') }]} />
          )}
          {subscription && statusKey && !billing.isLoadingError && (
            <FactList
              items={[
                { label: t('account.currentPlan'), value: subscription.planType },
                {
                  label: t('account.subscriptionStatus'),
                  value: (
                    <Badge tone={statusKey === 'account.planActive' ? 'success' : 'neutral'}>{t(statusKey)}</Badge>
                  ),
                },
                { label: t('account.periodEnd'), value: formatDisplayDate(subscription.currentPeriodEnd) },
              ]}
            />
          )}
          <SubscriptionManagement />
        </FormPanel>
        <FormPanel title={t('account.creditBalance')}>
          <QueryFailure query={balance} message={t('account.balanceLoadFailed')} />
          {balance.isPending && <SkeletonList label={t('common.loading')} kind="number" />}
          {balance.data && (
            <p className="text-h1 font-bold tabular-nums">{formatCredits(balance.data.available_credits, language)}</p>
          )}
          {subscription && (
            <FactList
              items={[
                {
                  label: t('account.subscriptionCredits'),
                  value: formatCredits(subscription.subscriptionBalance, language),
                },
                {
                  label: t('account.purchasedCredits'),
                  value: formatCredits(subscription.permanentBalance, language),
                },
                { label: t('account.monthlyCredit'), value: formatCredits(subscription.monthlyCredit, language) },
              ]}
            />
          )}
        </FormPanel>
      </div>
      <PaymentHistory />
    </div>
  );
}
