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

const NOTICES = {
  checkout: 'billing.checkoutNotice',
  change: 'billing.changeNotice',
  cancel: 'billing.cancelNotice',
} as const;

/** Asks before anything that costs money or ends a subscription. */
export function BillingConfirmDialog({ action, onCancel, onConfirm }: BillingConfirmDialogProps) {
  const { t } = useTranslation();
  const titleOf = useActionTitle();
  return (
    <SimpleConfirmDialog
      open={action !== null}
      tone={action?.kind === 'cancel' ? 'danger' : 'default'}
      title={action && titleOf(action, { isOffer: true })}
      message={action && t(NOTICES[action.kind])}
      cancelLabel={t('common.cancel')}
      confirmLabel={t('common.confirm')}
      onCancel={onCancel}
      onConfirm={() => action && onConfirm(action)}
    />
  );
}
