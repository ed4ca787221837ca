import { useTranslation } from '../../../text';
import { Button } from '../../../ui';
import type { BillingAction } from '../../billing/billingOperation';
import { isCancellationScheduled, isFreePlan } from '../../billing/planOffer';
import type { BillingSubscription } from '../../billing/subscription';

interface SubscriptionControlsProps {
  subscription: BillingSubscription;
  disabled: boolean;
  onAction: (action: BillingAction) => void;
}

/** What comes next for a subscription and which card pays for it; for a paid plan, the way to change both. */
export function SubscriptionControls({ subscription, disabled, onAction }: SubscriptionControlsProps) {
  const { t } = useTranslation();
  const { planType, nextPlanType, nextBillingCycle, cardCompany, cardNumber } = subscription;
  const cancelled = isCancellationScheduled(subscription);
  return (
    <>
      {nextPlanType && <p>{t('billing.nextPlan', { plan: nextPlanType, cycle: nextBillingCycle ?? '—' })}</p>}
      {cancelled && <p>{t('billing.cancelScheduled')}</p>}
      {cardNumber && <p className="tabular-nums">{[cardCompany, cardNumber].filter(Boolean).join(' ')}</p>}
      {!isFreePlan(planType) && (
        <div className="flex flex-wrap gap-2">
          <Button
            variant="subtle"
            disabled={disabled}
            onClick={() => onAction({ kind: 'checkout', selection: { kind: 'card' } })}
          >
            {t('billing.changeCard')}
          </Button>
          <Button variant="danger" disabled={disabled || cancelled} onClick={() => onAction({ kind: 'cancel' })}>
            {t('billing.cancelSubscription')}
          </Button>
        </div>
      )}
    </>
  );
}
