import type { ReactNode } from 'react';
import { formatCurrency, formatQuantity, useSourceText, useTranslation, useUiLanguage, useUiText } from '../../../text';
import { Badge, Button } from '../../../ui';
import type { BillingAction } from '../../billing/billingOperation';
import { planOffer } from '../../billing/planOffer';
import type { BillingCycle, PricingPlan } from '../../billing/priceList';
import type { BillingSubscription } from '../../billing/subscription';
import { groupCount } from '../groupCount';
import { ProductCard } from './ProductCard';
import { benefitCreditCost, PLAN_BENEFIT_GROUPS, type PricedPlugin } from './planBenefitGroups';
import '../../account.css';

interface PlanCardProps {
  plan: PricingPlan;
  cycle: BillingCycle;
  subscription: BillingSubscription | undefined;
  /** The catalogue that the benefits are priced by; empty until it is read. */
  plugins: readonly PricedPlugin[];
  disabled: boolean;
  onAction: (action: BillingAction) => void;
}

export function PlanCard({ plan, cycle, subscription, plugins, disabled, onAction }: PlanCardProps) {
  const { t } = useTranslation();
  const language = useUiLanguage();
  const say = useSourceText();
  const sayEnglish = useUiText();
  const isMonthly = cycle === 'MONTHLY';
  const price = formatCurrency(isMonthly ? plan.monthly : plan.annual, 'KRW', language);
  const offer = planOffer(subscription, plan, cycle);
  const actionLabels = {
    subscribe: t('billing.subscribe'),
    change: t('billing.changePlan'),
    current: t('billing.current'),
    scheduled: t('billing.scheduled'),
    resubscribe: say('재구독'),
    keep: say('현재 플랜 유지'),
  };

  const choose = () => {
    onAction(
      offer.byChange
        ? { kind: 'change', planType: plan.type, cycle }
        : { kind: 'checkout', selection: { kind: 'plan', productId: plan.id, cycle } },
    );
  };

  const benefitValue = (pluginType: string, feature: string | undefined, unit: string) => {
    const cost = benefitCreditCost(plugins, pluginType, feature);
    return cost ? formatQuantity(Math.floor(plan.credits / cost), unit, language) : '—';
  };

  return (
    <ProductCard
      title={plan.label}
      highlighted={offer.isCurrent}
      badge={offer.isNext && <Badge tone="info">{say('다음 플랜')}</Badge>}
      price={
        <>
          {price} <span>{isMonthly ? sayEnglish('/ month') : sayEnglish('/ year')}</span>
        </>
      }
      description={groupCount(t('billing.monthlyCredits', { count: plan.credits }), plan.credits, language)}
      details={
        <PlanBenefits
          title={say('플랜 혜택')}
          groups={PLAN_BENEFIT_GROUPS.map((group) => ({
            title: say(group.title),
            items: group.items.map(({ title, pluginType, feature, unit }) => ({
              label: say(title),
              value: benefitValue(pluginType, feature, unit),
            })),
          }))}
        />
      }
      actions={
        plan.monthly === 0 ? (
          <Button variant="subtle" disabled aria-label={`${t('billing.subscribe')}: ${plan.label}`}>
            {t('billing.subscribe')}
          </Button>
        ) : (
          <Button
            variant={offer.isOpen ? 'primary' : 'subtle'}
            aria-label={`${actionLabels[offer.action]}: ${plan.label}`}
            disabled={disabled || !offer.isOpen}
            onClick={choose}
          >
            {actionLabels[offer.action]}
          </Button>
        )
      }
    />
  );
}

interface PlanBenefitGroup {
  title: string;
  items: readonly { label: string; value: ReactNode }[];
}

interface PlanBenefitsProps {
  title: ReactNode;
  groups: readonly PlanBenefitGroup[];
}

function PlanBenefits({ title, groups }: PlanBenefitsProps) {
  return (
    <section className="quorvel-plan-benefits">
      <h3>{title}</h3>
      <div className="quorvel-form-stack">
        {groups.map((group) => (
          <div key={group.title}>
            <h4>{group.title}</h4>
            {group.items.map(({ label, value }) => (
              <div key={label} className="quorvel-plan-benefits__item">
                <span>{label}</span>
                <span>{value}</span>
              </div>
            ))}
          </div>
        ))}
      </div>
    </section>
  );
}
