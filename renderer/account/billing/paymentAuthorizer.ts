import type { PaymentCallbackResult } from '../../../shared/bridge';
import { invokeApi } from '../../core/desktopBridge';
import { openExternalUrl } from '../../core/routes/openExternalUrl';
import type { CheckoutSelection } from './priceList';

interface PaymentAuthorizationRequest {
  selection: CheckoutSelection;
  customerKey: string;
  email: string;
  orderId: string;
}

/** Lets a person pay, or name a card, somewhere outside the application. */
export interface PaymentAuthorizer {
  /** What the payment page handed back; null when nothing came of it. */
  authorize(request: PaymentAuthorizationRequest): Promise<PaymentCallbackResult | null>;
  cancel(): Promise<void>;
}

/** Opens the checkout page in the system's browser and waits for its redirect to this computer. */
export class DesktopPaymentAuthorizer implements PaymentAuthorizer {
  private pending: PaymentAuthorizationRequest | null = null;

  constructor(private readonly webBase: string) {}

  async authorize(request: PaymentAuthorizationRequest): Promise<PaymentCallbackResult | null> {
    this.pending = request;
    const { port, state } = await invokeApi('startPaymentCallback');
    try {
      // Cancelled meanwhile: the page would ask for a payment that nobody waits for.
      if (this.pending !== request) return null;
      openExternalUrl(this.checkoutPage(request, state, `http://127.0.0.1:${port}/payment/callback`));
      return await invokeApi('waitPaymentCallback');
    } finally {
      // The result counts, whatever becomes of the listener. Another payment may listen by now.
      if (!this.pending || this.pending === request) await this.cancel().catch(() => {});
    }
  }

  async cancel(): Promise<void> {
    this.pending = null;
    await invokeApi('cancelPaymentCallback');
  }

  private checkoutPage(
    { selection, customerKey, email, orderId }: PaymentAuthorizationRequest,
    state: string,
    redirectUri: string,
  ): string {
    const query = new URLSearchParams({ kind: selection.kind, customerKey, email, orderId, state, redirectUri });
    if (selection.kind !== 'card') query.set('productId', String(selection.productId));
    if (selection.kind === 'plan') query.set('cycle', selection.cycle);
    return `${this.webBase.replace(/\/$/, '')}/checkout/native?${query}`;
  }
}
