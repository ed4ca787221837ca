import type { SentPayment } from './paymentJournal';

/** Nothing tells whether the payment went through: whoever pays again may pay twice. */
export class UnconfirmedPayment extends Error {
  constructor(
    readonly payment: SentPayment,
    /** The service's records were read, and no later look will tell more. */
    readonly isFinal: boolean,
  ) {
    super('It is not known whether this payment went through.');
  }
}

/** Nothing was paid: a payment that can't be noted on this computer could be forgotten, and paid for once more. */
export class UnnotedPayment extends Error {
  /** What the system said. */
  readonly reason: unknown;

  constructor(cause: unknown) {
    super('The payment could not be noted on this computer.', { cause });
    let reason = cause;
    while (reason instanceof Error && reason.cause) reason = reason.cause;
    this.reason = reason;
  }
}
