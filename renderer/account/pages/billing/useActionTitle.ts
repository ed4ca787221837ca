import { formatCurrency, formatQuantity, useTranslation, useUiLanguage } from '../../../text';
import type { BillingAction } from '../../billing/billingOperation';
import { type BillingCycle, CREDIT_PACKS, PRICING_PLANS, type PricingPlan } from '../../billing/priceList';

/**
 * Names what is bought or changed, with its price. That of a plan is named in offers alone: the service charges its own, and
 * doesn't tell it.
 */
export function useActionTitle({ isOffer = false } = {}): (action: BillingAction) => string {
  const { t } = useTranslation();
  const language = useUiLanguage();
  const price = (amount: number) => formatCurrency(amount, 'KRW', language);
  const planTitle = (plan: PricingPlan | undefined, cycle: BillingCycle) => {
    if (!plan) return undefined;
    const [amount, name] =
      cycle === 'MONTHLY' ? [plan.monthly, t('billing.monthly')] : [plan.annual, t('billing.annual')];
    return [plan.label, ...(isOffer ? [price(amount)] : []), name].join(' · ');
  };

  return (action) => {
    if (action.kind === 'cancel') return t('billing.cancelSubscription');
    if (action.kind === 'change') {
      return (
        planTitle(
          PRICING_PLANS.find(({ type }) => type === action.planType),
          action.cycle,
        ) ?? action.planType
      );
    }
    const { selection } = action;
    if (selection.kind === 'card') return t('billing.changeCard');
    if (selection.kind === 'plan') {
      return (
        planTitle(
          PRICING_PLANS.find(({ id }) => id === selection.productId),
          selection.cycle,
        ) ?? ''
      );
    }
    const pack = CREDIT_PACKS.find(({ id }) => id === selection.productId);
    return pack ? `${formatQuantity(pack.credits, 'credit', language)} · ${price(pack.amount)}` : '';
  };
}
