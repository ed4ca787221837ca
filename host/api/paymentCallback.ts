// Receives the result of a checkout in the system browser. A random `state`, known only to the application and to the
// checkout page that it opened, keeps stray and forged requests out.
import { randomBytes } from 'node:crypto';
import type {
  PaymentCallbackField,
  PaymentCallbackListener,
  PaymentCallbackOps,
  PaymentCallbackResult,
} from '../../shared/bridge';
import type { OpHandlers } from '../ops';
import type { PageSender } from '../shell/shell';
import { type Deferred, deferred } from './deferred';
import { LoopbackListener, type LoopbackReply, type LoopbackRequest } from './loopbackListener';

/**
 * Fifteen minutes, counted from the moment the listener has its port.
 */
const LISTENER_LIMIT_MS = 900_000;

/**
 * The query parameters that are copied into the result; others are ignored.
 */
const RESULT_FIELDS: readonly PaymentCallbackField[] = [
  'paymentKey',
  'orderId',
  'amount',
  'authKey',
  'customerKey',
  'code',
  'message',
];

/**
 * The charset matters because the final reply contains Korean text.
 */
const plainText = { 'Content-Type': 'text/plain; charset=utf-8' };

/**
 * A payment outlives its listener: after a result, `listening` is false but `result` can still be
 * awaited.
 */
interface Payment {
  listener: LoopbackListener;
  result: Deferred<PaymentCallbackResult | null>;
  /** Until the result has come. */
  listening: boolean;
  timer?: NodeJS.Timeout;
  /** Removes the listeners on the page. */
  unwatch: (() => void)[];
}

export class PaymentCallbackManager {
  /**
   * The latest payment. It stays here after its result, so that a later wait gets the same answer,
   * until a cancel or the next start.
   */
  private payment: Payment | null = null;

  readonly ops: OpHandlers<PaymentCallbackOps> = {
    startPaymentCallback: (_args, page) => this.start(page),
    waitPaymentCallback: () => this.payment?.result.promise ?? null,
    cancelPaymentCallback: () => {
      this.cancel();
      return null;
    },
  };

  private async start(page: PageSender): Promise<PaymentCallbackListener> {
    // Refuses a second start just while the first one listens; a finished payment is replaced.
    if (this.payment?.listening) throw new Error('A payment is already waiting.');
    const state = randomBytes(32).toString('hex');
    const payment: Payment = {
      listener: new LoopbackListener((request) => answer(payment, state, request)),
      result: deferred(),
      listening: true,
      unwatch: [],
    };
    // Stored before the first await, so that a cancel or a second start during the opening of the
    // port sees it.
    this.payment = payment;
    // An orphaned payment would block the next document's.
    const giveUp = () => this.cancel(payment);
    payment.unwatch = [page.onDestroyed(giveUp), page.onTopNavigation(giveUp)];
    try {
      const port = await payment.listener.listen();
      // Port 0 means that there is no listener to reach, for example after a cancel during the
      // start.
      if (port === 0) throw new Error('Payment listener unavailable.');
      payment.timer = setTimeout(() => this.cancel(payment), LISTENER_LIMIT_MS);
      return { port, state };
    } catch (error) {
      this.cancel(payment);
      throw error;
    }
  }

  /** Ends the given payment, unless another one has taken its place. */
  private cancel(payment = this.payment): void {
    if (!payment || payment !== this.payment) return;
    this.payment = null;
    // Ends a pending wait. After a result it has no effect, because a promise settles once.
    payment.result.resolve(null);
    close(payment);
  }
}

function answer(payment: Payment, state: string, { method, url }: LoopbackRequest): LoopbackReply {
  const query = url?.searchParams;
  // A wrong method, path or state gets the same reply, and the payment goes on waiting.
  if (method !== 'GET' || url?.pathname !== '/payment/callback' || query?.get('state') !== state) {
    return { status: 400, headers: plainText, body: 'Invalid payment callback' };
  }
  const result: PaymentCallbackResult = {};
  for (const field of RESULT_FIELDS) {
    const value = query.get(field);
    // `null` means that the parameter is absent. An empty one is kept, so `message=` gives
    // `message: ''`.
    if (value !== null) result[field] = value;
  }
  // At least one of these three must be non-empty; an `orderId` or `amount` alone leaves the
  // payment waiting.
  if (!result.paymentKey && !result.authKey && !result.code) {
    return { status: 400, headers: plainText, body: 'Missing payment result' };
  }
  payment.result.resolve(result);
  close(payment);
  return {
    status: 200,
    headers: { ...plainText, 'Cache-Control': 'no-store', 'Referrer-Policy': 'no-referrer' },
    body: '앱으로 돌아가 결제 결과를 확인해주세요. Return to the app to check the payment result.',
  };
}

/**
 * Called after a result and on a cancel, possibly both for one payment. Removing the page's
 * listeners also means that a reload after the result no longer discards it.
 */
function close(payment: Payment): void {
  payment.listening = false;
  clearTimeout(payment.timer);
  for (const end of payment.unwatch) end();
  payment.listener.stop();
}
