import { useState } from 'react';
import { useProduct } from '../../../core/product';
import { classNames } from '../../../ui';
import { QueryFailure } from '../QueryFailure';
import { BillingConfirmDialog } from './BillingConfirmDialog';
import { BillingProgress } from './BillingProgress';
import { isCancellationScheduled, isFreePlan } from './planOffer';
import { SubscriptionControls } from './SubscriptionControls';
import { type BillingAction, useBillingMutation } from './useBillingMutation';
import { useBillingSubscription } from './useBillingSubscription';

interface SubscriptionManagementProps {
  /** The panel already says that the subscription didn't load. */
  failureShown?: boolean;
}

/** The part of the subscription's panel that changes it. Draws nothing where there is nothing to manage. */
export function SubscriptionManagement({ failureShown = false }: SubscriptionManagementProps) {
  const { t } = useProduct();
  const query = useBillingSubscription();
  const { mutation, message } = useBillingMutation();
  const [asked, setAsked] = useState<BillingAction | null>(null);

  const subscription = query.data;
  const manageable =
    subscription !== undefined &&
    (Boolean(subscription.nextPlanType || subscription.cardNumber) ||
      isCancellationScheduled(subscription) ||
      !isFreePlan(subscription.planType));
  const hasContent = manageable || message !== null;
  const disabled = !query.isSuccess || mutation.isPending;
  const failed = query.isError && !failureShown;
  if (!hasContent && asked === null && !failed) return null;

  return (
    <div className={classNames('flex flex-col gap-3', hasContent && 'border-t border-line-soft pt-4')}>
      {failed && <QueryFailure query={query} message={t('account.subscriptionLoadFailed')} />}
      {subscription && <SubscriptionControls subscription={subscription} disabled={disabled} onAction={setAsked} />}
      <BillingProgress mutation={mutation} message={message} />
      <BillingConfirmDialog
        action={asked}
        onCancel={() => setAsked(null)}
        onConfirm={(action) => {
          if (!disabled) mutation.mutate(action);
          setAsked(null);
        }}
      />
    </div>
  );
}
