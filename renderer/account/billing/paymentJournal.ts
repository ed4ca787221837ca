import { z } from 'zod';
import { presentAccountId } from '../../core/sessionStore';

/** A payment that was sent to be confirmed, with what the service said before: by that it is found again. */
export const SentPayment = z.object({
  accountId: z.string(),
  selection: z.discriminatedUnion('kind', [
    z.object({ kind: z.literal('credit'), productId: z.number() }),
    z.object({ kind: z.literal('plan'), productId: z.number(), cycle: z.enum(['MONTHLY', 'ANNUAL']) }),
  ]),
  /** By the service's clock. */
  sentAt: z.number(),
  /** The payments that were listed before the browser opened; null when the service didn't say. */
  earlierPayments: z.array(z.number()).nullable(),
  /** The purchased credits right before it was sent; null when the service didn't say. */
  earlierCredits: z.number().nullable().default(null),
});
export type SentPayment = z.infer<typeof SentPayment>;

const ofAccount =
  (accountId: string) =>
  (payment: SentPayment): boolean =>
    presentAccountId(payment.accountId) === presentAccountId(accountId);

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
  /** Null until the file could be read. */
  private payments: readonly SentPayment[] | null = null;

  constructor(private readonly file: PaymentFile) {}

  async find(accountId: string): Promise<SentPayment | undefined> {
    return (await this.read()).find(ofAccount(accountId));
  }

  /** Fails where a payment could not be noted. */
  async check(): Promise<void> {
    await this.file.save(await this.read());
  }

  /** Ends when the note is on the disk. Without it no payment may be sent. */
  async add(payment: SentPayment): Promise<void> {
    const payments = [...(await this.withoutAccount(payment.accountId)), payment];
    this.payments = payments;
    try {
      await this.file.save(payments);
    } catch (error) {
      this.payments = (await this.read()).filter((noted) => noted !== payment);
      throw error;
    }
  }

  /** When this can't be written, the next start looks for the payment once more. */
  async remove(accountId: string): Promise<void> {
    try {
      this.payments = await this.withoutAccount(accountId);
      await this.file.save(this.payments);
    } catch (error) {
      console.warn('The payment journal could not be written.', error);
    }
  }

  private async withoutAccount(accountId: string): Promise<SentPayment[]> {
    const isOwn = ofAccount(accountId);
    return (await this.read()).filter((payment) => !isOwn(payment));
  }

  private async read(): Promise<readonly SentPayment[]> {
    if (this.payments) return this.payments;
    const payments = (await this.file.load()) ?? [];
    this.payments ??= payments;
    return this.payments;
  }
}
