import { z } from 'zod';
import { presentAccountId } from '../../core/sessionStore';

/** A payment that was sent to be confirmed. */
export const SentPayment = z.object({
  accountId: z.string(),
  selection: z.discriminatedUnion('kind', [
    z.object({ kind: z.literal('credit'), productId: z.number() }),
    z.object({ kind: z.literal('plan'), productId: z.number(), cycle: z.enum(['MONTHLY', 'ANNUAL']) }),
  ]),
  sentAt: z.number(),
  /** The payments that the service had listed before; null when it didn't say. */
  earlierPayments: z.array(z.number()).nullable(),
});
export type SentPayment = z.infer<typeof SentPayment>;

/** Where the journal is kept. */
export interface PaymentFile {
  load(): Promise<SentPayment[] | null>;
  save(payments: readonly SentPayment[]): Promise<void>;
}

/**
 * Remembers, over restarts too, the payments whose outcome isn't known yet: at most one for each account. While there is
 * one, the same thing might be paid for twice.
 */
export class PaymentJournal {
  private payments: Promise<SentPayment[]> | null = null;

  constructor(private readonly file: PaymentFile) {}

  async find(accountId: string): Promise<SentPayment | undefined> {
    return (await this.read()).find((payment) => presentAccountId(payment.accountId) === presentAccountId(accountId));
  }

  add(payment: SentPayment): Promise<void> {
    return this.change(payment.accountId, [payment]);
  }

  remove(accountId: string): Promise<void> {
    return this.change(accountId, []);
  }

  private read(): Promise<SentPayment[]> {
    this.payments ??= this.file.load().then((payments) => payments ?? []);
    return this.payments;
  }

  /** A journal that can't be written is no reason to refuse a payment. */
  private async change(accountId: string, own: SentPayment[]): Promise<void> {
    try {
      const others = (await this.read()).filter(
        (payment) => presentAccountId(payment.accountId) !== presentAccountId(accountId),
      );
      const payments = [...others, ...own];
      this.payments = Promise.resolve(payments);
      await this.file.save(payments);
    } catch (error) {
      console.warn('The payment journal could not be written.', error);
    }
  }
}
