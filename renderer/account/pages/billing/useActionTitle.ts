import { formatCurrency, formatQuantity, useTranslation, useUiLanguage } from '../../../text';
import type { BillingAction } from '../../billing/billingOperation';
import { CREDIT_PACKS, PAID_PLANS } from '../../billing/priceList';

/**
 * Names what is bought or changed. The price is part of an offer alone: what a plan has cost in the end is up to the
 * service, which doesn't tell it.
 */
export function useActionTitle(): (action: BillingAction, options?: { isOffer: boolean }) => string {
  const { t } = useTranslation();
  const language = useUiLanguage();

  return (action, { isOffer } = { isOffer: false }) => {
    const titled = (...parts: string[]) => parts.filter(Boolean).join(' · ');
    const price = (amount: number) => (isOffer ? formatCurrency(amount, 'KRW', language) : '');
    if (action.kind === 'cancel') return t('billing.cancelSubscription');
    const chosen = action.kind === 'change' ? action : action.selection;
    if (chosen.kind === 'card') return t('billing.changeCard');
    if (chosen.kind === 'credit') {
      const pack = CREDIT_PACKS.find(({ id }) => id === chosen.productId);
      return pack ? titled(formatQuantity(pack.credits, 'credit', language), price(pack.amount)) : '';
    }
    const plan = PAID_PLANS.find(({ id, type }) =>
      chosen.kind === 'plan' ? id === chosen.productId : type === chosen.planType,
    );
    if (!plan) return '';
    return chosen.cycle === 'MONTHLY'
      ? titled(plan.label, price(plan.monthly), t('billing.monthly'))
      : titled(plan.label, price(plan.annual), t('billing.annual'));
  };
}
