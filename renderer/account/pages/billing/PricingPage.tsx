import { useQuery } from '@tanstack/react-query';
import { Tag } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { navigateTo } from '../../../core/routes/navigateTo';
import { useServices } from '../../../core/services';
import { formatCurrency, formatQuantity, useSourceText, useTranslation, useUiLanguage } from '../../../text';
import { Button, PageHeading, Panel } from '../../../ui';
import type { BillingAction } from '../../billing/billingOperation';
import { isFreePlan } from '../../billing/planOffer';
import { type BillingCycle, CREDIT_PACKS, PRICING_PLANS } from '../../billing/priceList';
import { FormAlert } from '../../formMessages';
import { useBillingSubscription } from '../accountQueries';
import { BillingConfirmDialog } from './BillingConfirmDialog';
import { BillingProgress } from './BillingProgress';
import { PlanCard } from './PlanCard';
import { ProductCard } from './ProductCard';
import { SubscriptionControls } from './SubscriptionControls';
import { useBillingOperation } from './useBillingOperation';
import '../../account.css';

export function PricingPage() {
  const { billing, pricedPlugins } = useServices();
  const { t } = useTranslation();
  const language = useUiLanguage();
  const say = useSourceText();
  const [cycle, setCycle] = useState<BillingCycle>('MONTHLY');
  const [asked, setAsked] = useState<BillingAction | null>(null);
  const { operation, running, start, dismiss } = useBillingOperation();
  const query = useBillingSubscription();
  const catalog = useQuery({ queryKey: ['pricing', 'pluginBenefits'], queryFn: () => pricedPlugins.list() });

  const subscription = query.data;
  const disabled = !query.isSuccess || running;
  const ask = (action: BillingAction) => {
    dismiss();
    setAsked(action);
  };

  // Nobody waits for the browser any more when the page is left.
  useEffect(() => () => void billing?.cancelCheckout().catch(() => {}), [billing]);

  return (
    <div className="quorvel-page-stack">
      <PageHeading icon={<Tag />} title={t('billing.pricing')} description={t('billing.vat')} />
      {!billing && <FormAlert>{t('billing.unavailable')}</FormAlert>}
      {query.isError && <FormAlert>{t('account.subscriptionLoadFailed')}</FormAlert>}
      <BillingProgress operation={operation} />
      <PricingLayout
        cycle={(['MONTHLY', 'ANNUAL'] as const).map((one) => (
          <Button
            key={one}
            size="sm"
            variant={one === cycle ? 'primary' : 'ghost'}
            aria-pressed={one === cycle}
            disabled={running}
            onClick={() => setCycle(one)}
          >
            {one === 'MONTHLY' ? t('billing.monthly') : t('billing.annual')}
          </Button>
        ))}
        plans={PRICING_PLANS.map((plan) => (
          <PlanCard
            key={plan.id}
            plan={plan}
            cycle={cycle}
            subscription={subscription}
            plugins={catalog.data ?? []}
            disabled={disabled}
            onAction={ask}
          />
        ))}
        business={
          <ProductCard
            title={t('billing.businessPlans')}
            description={t('billing.business')}
            actions={
              <Button variant="ghost" className="-ml-4 justify-self-start" onClick={() => navigateTo('/contact')}>
                {say('고객 문의')}
              </Button>
            }
          />
        }
        creditHeading={t('billing.creditPacks')}
        credits={CREDIT_PACKS.map((pack) => {
          const credits = formatQuantity(pack.credits, 'credit', language);
          const price = formatCurrency(pack.amount, 'KRW', language);
          return (
            <ProductCard
              key={pack.id}
              title={credits}
              price={price}
              actions={
                <Button
                  variant="subtle"
                  aria-label={`${t('billing.buy')}: ${credits}`}
                  disabled={disabled}
                  onClick={() => ask({ kind: 'checkout', selection: { kind: 'credit', productId: pack.id } })}
                >
                  {t('billing.buy')}
                </Button>
              }
            />
          );
        })}
        management={
          subscription &&
          !isFreePlan(subscription.planType) && (
            <Panel>
              <div className="flex flex-col gap-3">
                <SubscriptionControls subscription={subscription} disabled={disabled} onAction={ask} />
              </div>
            </Panel>
          )
        }
      />
      <BillingConfirmDialog
        action={asked}
        onCancel={() => setAsked(null)}
        onConfirm={(action) => {
          start(action);
          setAsked(null);
        }}
      />
    </div>
  );
}

interface PricingLayoutProps {
  cycle: ReactNode;
  plans: ReactNode;
  business: ReactNode;
  creditHeading: ReactNode;
  credits: ReactNode;
  management: ReactNode;
}

function PricingLayout({ cycle, plans, business, creditHeading, credits, management }: PricingLayoutProps) {
  return (
    <div className="quorvel-page-stack">
      <div className="quorvel-cycle-switch">{cycle}</div>
      <div className="quorvel-product-grid" data-columns="4">
        {plans}
      </div>
      <div className="quorvel-business-plans">{business}</div>
      <h2 className="quorvel-section-title -mb-3 text-h2">{creditHeading}</h2>
      <div className="quorvel-product-grid" data-columns="3">
        {credits}
      </div>
      {management}
    </div>
  );
}
