declare module '../../core/services' {
  interface AppServices {
    credits: CreditService;
  }
}

export interface CreditBalance {
  user_id: string;
  subscription_credits: number;
  purchased_credits: number;
  total_credits: number;
  reserved_credits: number;
  /** What can be spent now. */
  available_credits: number;
  next_renewal_at?: string;
  last_synced_at: string;
}

export type CreditCheck =
  | { sufficient: true; available: number; cost: number; balance_after: number }
  | { sufficient: false; available: number; cost: number; shortfall: number };

export interface CreditTransaction {
  transaction_id: string;
  created_at: string;
  user_id: string;
  type: 'deduct' | 'refund' | 'reserve' | 'release';
  /** Negative where credits are taken. */
  amount: number;
  /** What can be spent after this step. */
  balance_after: number;
  plugin_type?: string;
  job_id?: string;
  description: string;
}

export interface CreditDeduction {
  cost: number;
  pluginType: string;
  jobId: string;
  description?: string;
}

export interface CreditRefund {
  /** The deduction that is taken back. */
  originalTransactionId: string;
  reason?: string;
}

export interface CreditReservation {
  cost: number;
  jobId: string;
  description?: string;
}

export interface CreditChange {
  transaction: CreditTransaction;
  balance: CreditBalance;
}

/** The credits of the signed-in account. The service itself takes them when a plugin runs: against it, only reading works. */
export interface CreditService {
  getBalance(): Promise<CreditBalance>;
  checkCredits(cost: number): Promise<CreditCheck>;
  deductCredits(request: CreditDeduction): Promise<CreditChange>;
  refundCredits(request: CreditRefund): Promise<CreditChange>;
  reserveCredits(request: CreditReservation): Promise<{ reservationId: string; balance: CreditBalance }>;
  releaseReservation(reservationId: string): Promise<CreditBalance>;
  confirmReservation(reservationId: string): Promise<CreditChange>;
  /** The newest first, twenty by default. */
  getTransactions(limit?: number): Promise<CreditTransaction[]>;
}

export function checkAgainst({ available_credits: available }: CreditBalance, cost: number): CreditCheck {
  return available >= cost
    ? { sufficient: true, available, cost, balance_after: available - cost }
    : { sufficient: false, available, cost, shortfall: cost - available };
}
