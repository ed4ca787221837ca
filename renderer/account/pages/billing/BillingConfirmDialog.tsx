import { useTranslation } from '../../../text';
import { SimpleConfirmDialog } from '../../../ui';
import type { BillingAction } from '../../billing/billingOperation';
import { useActionTitle } from './useActionTitle';

interface BillingConfirmDialogProps {
  /** Null while nothing is asked. */
  action: BillingAction | null;
  onCancel: () => void;
  onConfirm: (action: BillingAction) => void;
}

const CHECKOUT_NOTICES = {
  plan: 'billing.checkoutNotice',
  credit: 'billing.creditNotice',
  card: 'billing.cardNotice',
} as const;

/** Asks before anything that costs money or ends a subscription. */
export function BillingConfirmDialog({ action, onCancel, onConfirm }: BillingConfirmDialogProps) {
  const { t } = useTranslation();
  const titleOf = useActionTitle();
  const noticeOf = (asked: BillingAction) => {
    if (asked.kind === 'cancel') return t('billing.cancelNotice');
    if (asked.kind === 'change') return t('billing.changeNotice');
    return t(CHECKOUT_NOTICES[asked.selection.kind]);
  };
  const isCancellation = action?.kind === 'cancel';
  return (
    <SimpleConfirmDialog
      open={action !== null}
      tone={isCancellation ? 'danger' : 'default'}
      title={action && titleOf(action)}
      message={action && noticeOf(action)}
      cancelLabel={t(isCancellation ? 'billing.keepSubscription' : 'common.cancel')}
      confirmLabel={t(isCancellation ? 'billing.cancelSubscription' : 'common.confirm')}
      onCancel={onCancel}
      onConfirm={() => action && onConfirm(action)}
    />
  );
}
