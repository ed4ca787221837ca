import { type ReactNode, useEffect, useRef } from 'react';
import { useServices } from '../../../core/services';
import { useTranslation } from '../../../text';
import { AddressToCopy, Button, ContentState, failureText } from '../../../ui';
import { MismatchedPayment, UnconfirmedPayment, UnnotedPayment } from '../../billing/paymentFailures';
import { FormAlert, FormDone } from '../../formMessages';
import { useActionTitle } from './useActionTitle';
import type { useBillingOperation } from './useBillingOperation';

/** What billing is doing, with the way out of waiting for the browser, or how it ended. */
export function BillingProgress({ operation }: Pick<ReturnType<typeof useBillingOperation>, 'operation'>) {
  const { billing } = useServices();
  const { t } = useTranslation();
  const titleOf = useActionTitle();

  // The button that began this is disabled now: the focus moves on to the one that stops it.
  const stopButton = useRef<HTMLButtonElement>(null);
  const isWaiting = operation.phase === 'authorizing';
  useEffect(() => {
    if (isWaiting && document.activeElement?.matches('body, :disabled')) {
      stopButton.current?.focus({ preventScroll: true });
    }
  }, [isWaiting]);

  if (operation.phase === 'idle') return null;

  const { phase, action } = operation;
  const said = (text: ReactNode) => (
    <span className="min-w-0 flex-1">
      <span className="block font-semibold text-ink">{titleOf(action)}</span>
      <span className="block">{text}</span>
    </span>
  );
  const explained = (error: unknown) => {
    if (error instanceof UnconfirmedPayment) return t('billing.unconfirmed');
    if (error instanceof UnnotedPayment) return `${t('billing.notNoted')} ${failureText(error.reason)}`;
    const failed = `${t('billing.failed')} ${failureText(error)}`;
    return error instanceof MismatchedPayment ? `${t('billing.nothingPaid')} ${failed}` : failed;
  };
  switch (phase) {
    case 'authorizing':
    case 'authorized':
      return (
        <ContentState
          state="loading"
          layout="inline"
          message={said(t('billing.pending'))}
          action={
            <>
              {/* The checkout itself tells how it ended. */}
              <Button
                ref={stopButton}
                size="sm"
                variant="ghost"
                onClick={() => void billing?.cancelCheckout().catch(() => {})}
              >
                {t('billing.stopWaiting')}
              </Button>
              {phase === 'authorizing' && operation.page && (
                <div className="basis-full">
                  <AddressToCopy address={operation.page} />
                </div>
              )}
            </>
          }
        />
      );
    case 'confirming': {
      const isPayment = action.kind === 'checkout' && action.selection.kind !== 'card';
      return (
        <ContentState
          state="loading"
          layout="inline"
          message={said(t(isPayment ? 'billing.confirming' : 'common.working'))}
        />
      );
    }
    case 'done':
      return <FormDone>{said(t('billing.completed'))}</FormDone>;
    case 'cancelled':
      return <ContentState state="empty" layout="inline" message={said(t('billing.cancelled'))} />;
    case 'failed':
      return <FormAlert>{said(explained(operation.error))}</FormAlert>;
  }
}
