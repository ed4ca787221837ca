import { useState } from 'react';
import type { BillingAction } from '../../billing/billingOperation';
import { isCancellationScheduled, isFreePlan } from '../../billing/planOffer';
import { useBillingSubscription } from '../accountQueries';
import { BillingConfirmDialog } from './BillingConfirmDialog';
import { BillingProgress } from './BillingProgress';
import { SubscriptionControls } from './SubscriptionControls';
import { useBillingOperation } from './useBillingOperation';

/** The part of the subscription's panel that changes it. Draws nothing where there is nothing to manage. */
export function SubscriptionManagement() {
  const query = useBillingSubscription();
  const { operation, running, start } = useBillingOperation();
  const [asked, setAsked] = useState<BillingAction | null>(null);

  const subscription = query.data;
  const manageable =
    subscription !== undefined &&
    (Boolean(subscription.nextPlanType || subscription.cardNumber) ||
      isCancellationScheduled(subscription) ||
      !isFreePlan(subscription.planType));
  const disabled = !query.isSuccess || running;
  if (!manageable && operation.phase === 'idle' && asked === null) return null;

  return (
    <div className="flex flex-col gap-3 border-t border-line-soft pt-4">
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
