import { useQuery } from '@tanstack/react-query';
import { Tag } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { ACCOUNT_PATHS } from '../../../core/routes/appPaths';
import { navigateTo } from '../../../core/routes/navigateTo';
import { loginPathWithRedirect } from '../../../core/routes/routeAccess';
import { useServices } from '../../../core/services';
import { SessionStore } from '../../../core/sessionStore';
import { formatCurrency, formatQuantity, useSourceText, useTranslation, useUiLanguage } from '../../../text';
import { Button, ContentState, classNames, PageHeading, Panel } from '../../../ui';
import type { BillingAction } from '../../billing/billingOperation';
import { isFreePlan, isOverdue } from '../../billing/planOffer';
import { type BillingCycle, CREDIT_PACKS, PRICING_PLANS } from '../../billing/priceList';
import { BillingConfirmDialog } from './BillingConfirmDialog';
import { BillingProgress } from './BillingProgress';
import { PlanCard } from './PlanCard';
import { PricingLayout } from './PricingLayout';
import { ProductCard } from './ProductCard';
import { SubscriptionControls } from './SubscriptionControls';
import { useBillingOperation } from './useBillingOperation';
import { useBillingSubscription } from './useBillingSubscription';

export function PricingPage() {
  const { billing, pricedPlugins } = useServices();
  const { t } = useTranslation();
  const language = useUiLanguage();
  const accountId = SessionStore((state) => state.accountId);
  const say = useSourceText();
  const [cycle, setCycle] = useState<BillingCycle>('MONTHLY');
  const [asked, setAsked] = useState<BillingAction | null>(null);
  const { operation, running, start, dismiss } = useBillingOperation();
  const query = useBillingSubscription();
  const catalog = useQuery({ queryKey: ['pricing', 'pluginBenefits'], queryFn: () => pricedPlugins.list() });

  const subscription = query.data;
  /** Avoids a layout shift: the failure that signed-out people are going to see has its room already. */
  const willFail = accountId === null && query.isLoading;
  const disabled = !query.isSuccess || running;
  const ask = (action: BillingAction) => {
    dismiss();
    setAsked(action);
  };

  // A purchase is given up with the page, unless the person has already paid in the browser.
  const begunHere = useRef(false);
  useEffect(
    () => () => {
      if (begunHere.current && billing?.operation.getState().phase === 'authorizing') {
        billing.cancelCheckout().catch(() => {});
      }
    },
    [billing],
  );

  return (
    <div className="quorvel-page-stack">
      <PageHeading icon={<Tag />} title={t('billing.pricing')} description={t('billing.vat')} />
      {!billing && <ContentState state="error" layout="inline" message={t('billing.unavailable')} />}
      {(query.isError || willFail) && (
        <div key={String(willFail)} className={classNames(willFail && 'invisible')}>
          <ContentState
            state="error"
            layout="inline"
            message={t('account.subscriptionLoadFailed')}
            action={
              accountId === null ? (
                <Button
                  size="sm"
                  variant="subtle"
                  onClick={() => navigateTo(loginPathWithRedirect(ACCOUNT_PATHS.pricing))}
                >
                  {t('auth.signIn')}
                </Button>
              ) : (
                <Button size="sm" variant="subtle" busy={query.isFetching} onClick={() => void query.refetch()}>
                  {t('common.retryMetadata')}
                </Button>
              )
            }
          />
        </div>
      )}
      {/* Purchases start further down the page: what becomes of them stays in view. */}
      <div className="sticky top-4 z-10 flex items-center rounded-xl bg-surface-raised shadow-pop empty:hidden *:first:min-w-0 *:first:flex-1">
        <BillingProgress operation={operation} />
        {operation.phase !== 'idle' && !running && (
          <Button size="sm" variant="ghost" className="mx-2" onClick={dismiss}>
            {t('common.dismiss')}
          </Button>
        )}
      </div>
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
                {isOverdue(subscription) && <strong className="text-danger">{t('account.planPastDue')}</strong>}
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
          begunHere.current = true;
          start(action);
          setAsked(null);
        }}
      />
    </div>
  );
}
