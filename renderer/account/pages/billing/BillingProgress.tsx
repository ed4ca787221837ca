import { useProduct } from '../../../core/product';
import { Button, ContentState } from '../../../ui';
import type { useBillingMutation } from './useBillingMutation';

type BillingProgressProps = Pick<ReturnType<typeof useBillingMutation>, 'mutation' | 'message'>;

/** How the last billing action ended; while one runs, the way out of waiting for the browser. */
export function BillingProgress({ mutation, message }: BillingProgressProps) {
  const { billing, t } = useProduct();
  return (
    <>
      {message !== null && (
        <p
          role="status"
          className="rounded-xl border border-line-soft bg-surface-raised p-3 data-[failed=true]:border-danger/40 data-[failed=true]:text-danger"
          data-failed={mutation.isError}
        >
          {message}
        </p>
      )}
      {mutation.isPending && (
        <div className="rounded-xl bg-surface-raised">
          <ContentState
            state="loading"
            layout="inline"
            message={t('billing.pending')}
            action={
              // The checkout itself tells how it ended.
              <Button size="sm" variant="ghost" onClick={() => void billing?.cancelCheckout().catch(() => {})}>
                {t('billing.stopWaiting')}
              </Button>
            }
          />
        </div>
      )}
    </>
  );
}
