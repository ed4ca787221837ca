/*
 * Keeps two balances, subscription and purchased, along with open reservations and a list of
 * transactions. Each public method waits first and then checks, changes and records without
 * another wait, so calls that overlap can't both spend the same credits. Changes come before
 * record, which reads the balance for its entry. Reserved credits stay in the two balances and are
 * subtracted just for what is available.
 */
import {
  type CreditBalance,
  type CreditChange,
  type CreditCheck,
  type CreditDeduction,
  type CreditRefund,
  type CreditReservation,
  type CreditService,
  type CreditTransaction,
  checkAgainst,
} from '../account/credits/creditService';

const USER_ID = 'user_dev_001';
/**
 * Thirty days, counted from the moment of each balance, so the renewal date moves along with every
 * call.
 */
const RENEWAL_MS = 30 * 24 * 60 * 60 * 1000;
const MOST_TRANSACTIONS = 200;

/** As slow as a service, so that screens show how they load. */
const pause = (ms = 200) => new Promise((resolve) => setTimeout(resolve, ms));

type TransactionDetails = Pick<CreditTransaction, 'type' | 'amount' | 'description' | 'plugin_type' | 'job_id'>;

/**
 * Shared by all services on the page, so two of them don't give out the same transaction id.
 */
let lastTransaction = 0;

/** Credits that last as long as the page. */
export class MockCreditService implements CreditService {
  private subscription = 3000;
  private purchased = 500;
  private readonly reservations = new Map<string, number>();
  private transactions: CreditTransaction[] = [];

  async getBalance(): Promise<CreditBalance> {
    await pause();
    return this.balance();
  }

  async checkCredits(cost: number): Promise<CreditCheck> {
    await pause(100);
    return checkAgainst(this.balance(), cost);
  }

  async deductCredits({ cost, pluginType, jobId, description }: CreditDeduction): Promise<CreditChange> {
    await pause(300);
    this.assertAvailable(cost, 'Insufficient credits');
    this.spend(cost);
    return this.record({
      type: 'deduct',
      amount: -cost,
      plugin_type: pluginType,
      job_id: jobId,
      description: description ?? `Generation: ${pluginType}`,
    });
  }

  async refundCredits({ originalTransactionId, reason }: CreditRefund): Promise<CreditChange> {
    await pause();
    // Looks for a deduct entry among the kept transactions; a reserve, release or refund with that
    // id is not accepted.
    const deduction = this.transactions.find(
      ({ transaction_id, type }) => transaction_id === originalTransactionId && type === 'deduct',
    );
    if (!deduction) throw new Error(`Original deduct transaction not found: ${originalTransactionId}`);
    const amount = Math.abs(deduction.amount);
    // Refunds go to the purchased credits, even when the subscription had paid.
    this.purchased += amount;
    return this.record({
      type: 'refund',
      amount,
      plugin_type: deduction.plugin_type,
      job_id: deduction.job_id,
      description: reason ?? 'Generation failed — refund',
    });
  }

  async reserveCredits({ cost, jobId, description = 'Server bake reserved' }: CreditReservation) {
    await pause();
    this.assertAvailable(cost, 'Insufficient credits to reserve');
    // Made from the job, so bake gives RES_bake, the id that release and confirm ask for.
    const reservationId = `RES_${jobId}`;
    this.reservations.set(reservationId, cost);
    const { balance } = this.record({ type: 'reserve', amount: -cost, job_id: jobId, description });
    return { reservationId, balance };
  }

  async releaseReservation(reservationId: string): Promise<CreditBalance> {
    await pause();
    // Removing the reservation is all it takes to free the credits, as they had not left the
    // balances.
    const amount = this.takeReservation(reservationId);
    return this.record({ type: 'release', amount, description: 'Server bake cancelled — reservation released' })
      .balance;
  }

  async confirmReservation(reservationId: string): Promise<CreditChange> {
    await pause();
    // Taken before the spending, or the amount would count twice: with 3500 in total and 400
    // reserved, available would fall to 2700 instead of staying at 3100.
    const amount = this.takeReservation(reservationId);
    this.spend(amount);
    return this.record({
      type: 'deduct',
      amount: -amount,
      description: 'Server bake completed — reservation confirmed',
    });
  }

  async getTransactions(limit = 20): Promise<CreditTransaction[]> {
    await pause();
    // Newest first, as record puts each entry in front.
    return this.transactions.slice(0, limit);
  }

  private balance(): CreditBalance {
    const total = this.subscription + this.purchased;
    // With 3500 in total and 400 reserved, 3100 are available.
    const reserved = [...this.reservations.values()].reduce((sum, amount) => sum + amount, 0);
    const now = Date.now();
    return {
      user_id: USER_ID,
      subscription_credits: this.subscription,
      purchased_credits: this.purchased,
      total_credits: total,
      reserved_credits: reserved,
      available_credits: Math.max(0, total - reserved),
      next_renewal_at: new Date(now + RENEWAL_MS).toISOString(),
      last_synced_at: new Date(now).toISOString(),
    };
  }

  /**
   * Compares with what is available, so credits held by a reservation can't be spent. A cost equal
   * to the available credits passes.
   */
  private assertAvailable(cost: number, message: string): void {
    const { available_credits: available } = this.balance();
    if (available < cost) throw new Error(`${message}: need ${cost}, have ${available}`);
  }

  /** The subscription's credits go first. */
  private spend(cost: number): void {
    // A cost of 3200 against 3000 and 500 takes 3000 here and 200 from the purchased credits
    // below.
    const fromSubscription = Math.min(cost, this.subscription);
    this.subscription -= fromSubscription;
    this.purchased = Math.max(0, this.purchased - (cost - fromSubscription));
  }

  /**
   * Gives the amount and removes the reservation in one step, so a second release or confirm with
   * the same id throws.
   */
  private takeReservation(reservationId: string): number {
    const amount = this.reservations.get(reservationId);
    if (amount === undefined) throw new Error(`Reservation not found: ${reservationId}`);
    this.reservations.delete(reservationId);
    return amount;
  }

  private record(details: TransactionDetails): CreditChange {
    lastTransaction += 1;
    // Read after the caller's change, so balance_after is what remains available: 3100 after
    // reserving 400 of 3500.
    const balance = this.balance();
    const transaction = {
      transaction_id: `TX_MOCK_${String(lastTransaction).padStart(6, '0')}`,
      created_at: balance.last_synced_at,
      user_id: USER_ID,
      balance_after: balance.available_credits,
      ...details,
    };
    // Past 200 entries the oldest drops out, and refundCredits no longer finds it.
    this.transactions = [transaction, ...this.transactions].slice(0, MOST_TRANSACTIONS);
    return { transaction, balance };
  }
}
