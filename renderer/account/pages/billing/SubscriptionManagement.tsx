import { useState } from 'react';
import { useTranslation } from '../../../text';
import { classNames } from '../../../ui';
import type { BillingAction } from '../../billing/billingOperation';
import { isCancellationScheduled, isFreePlan } from '../../billing/planOffer';
import { QueryFailure } from '../QueryFailure';
import { BillingConfirmDialog } from './BillingConfirmDialog';
import { BillingProgress } from './BillingProgress';
import { SubscriptionControls } from './SubscriptionControls';
import { useBillingOperation } from './useBillingOperation';
import { useBillingSubscription } from './useBillingSubscription';

interface SubscriptionManagementProps {
  /** The panel already says that the subscription didn't load. */
  failureShown?: boolean;
}

/** The part of the subscription's panel that changes it. Draws nothing where there is nothing to manage. */
export function SubscriptionManagement({ failureShown = false }: SubscriptionManagementProps) {
  const { t } = useTranslation();
  // Where the panel shows the plan, nothing below it may go on saying that it didn't load.
  const query = useBillingSubscription({ asksAgain: !failureShown });
  const { operation, running, start } = useBillingOperation();
  const [asked, setAsked] = useState<BillingAction | null>(null);

  const subscription = query.data;
  const manageable =
    subscription !== undefined &&
    (Boolean(subscription.nextPlanType || subscription.cardNumber) ||
      isCancellationScheduled(subscription) ||
      !isFreePlan(subscription.planType));
  const hasContent = manageable || operation.phase !== 'idle';
  const disabled = !query.isSuccess || running;
  const failed = query.isError && !failureShown;
  if (!hasContent && asked === null && !failed) return null;

  return (
    <div className={classNames('flex flex-col gap-3', hasContent && 'border-t border-line-soft pt-4')}>
      {failed && <QueryFailure query={query} message={t('account.subscriptionLoadFailed')} />}
      {subscription && <SubscriptionControls subscription={subscription} disabled={disabled} onAction={setAsked} />}
      <BillingProgress operation={operation} />
      <BillingConfirmDialog
        action={asked}
        onCancel={() => setAsked(null)}
        onConfirm={(action) => {
          if (!disabled) start(action);
          setAsked(null);
        }}
      />
    </div>
  );
}
