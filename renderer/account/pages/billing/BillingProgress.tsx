import { useServices } from '../../../core/services';
import { useTranslation } from '../../../text';
import { Button, ContentState, failureText } from '../../../ui';
import type { BillingOperation } from '../../billing/billingOperation';
import { UnconfirmedPayment, UnnotedPayment } from '../../billing/paymentFailures';
import { FormAlert, FormDone } from '../../formMessages';
import { useActionTitle } from './useActionTitle';

/** Purchases start further down the page. */
const bringIntoView = (element: HTMLElement | null) => element?.scrollIntoView?.({ block: 'nearest' });

/** What billing is doing, with the way out of waiting for the browser, or how it ended. */
export function BillingProgress({ operation }: { operation: BillingOperation }) {
  if (operation.phase === 'idle') return null;
  return (
    <div key={operation.phase} ref={bringIntoView}>
      <Progress operation={operation} />
    </div>
  );
}

function Progress({ operation }: { operation: Exclude<BillingOperation, { phase: 'idle' }> }) {
  const { billing } = useServices();
  const { t } = useTranslation();
  const title = useActionTitle()(operation.action);
  const { phase, action } = operation;
  const isPayment = action.kind === 'checkout' && action.selection.kind !== 'card';

  const said = (text: string) => (
    <span className="min-w-0 flex-1">
      <span className="block font-semibold text-ink">{title}</span>
      <span className="block">{text}</span>
    </span>
  );
  switch (phase) {
    case 'authorizing':
      return (
        <ContentState
          state="loading"
          layout="inline"
          message={said(t('billing.pending'))}
          action={
            // The checkout itself tells how it ended.
            <Button size="sm" variant="ghost" onClick={() => void billing?.cancelCheckout().catch(() => {})}>
              {t('billing.stopWaiting')}
            </Button>
          }
        />
      );
    case 'confirming':
      return (
        <ContentState
          state="loading"
          layout="inline"
          message={said(t(isPayment ? 'billing.confirming' : 'common.working'))}
        />
      );
    case 'done':
      return <FormDone>{said(t('billing.completed'))}</FormDone>;
    case 'cancelled':
      return <ContentState state="empty" layout="inline" message={said(t('billing.cancelled'))} />;
    case 'failed': {
      const { error, isUnpaid } = operation;
      if (error instanceof UnconfirmedPayment) return <FormAlert>{said(t('billing.unconfirmed'))}</FormAlert>;
      const words =
        error instanceof UnnotedPayment
          ? [t('billing.notNoted'), failureText(error.reason)]
          : [t('billing.failed'), failureText(error), isPayment && isUnpaid && t('billing.nothingPaid')];
      return <FormAlert>{said(words.filter(Boolean).join(' '))}</FormAlert>;
    }
  }
}
