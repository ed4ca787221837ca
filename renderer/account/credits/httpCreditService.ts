import { z } from 'zod';
import type { ApiClient, RequestOptions } from '../../core/api/apiClient';
import { ApiRoutes } from '../../core/api/apiRoutes';
import type { AuthSessionStore } from '../auth/authSessionStore';
import { memberUserId } from '../auth/member';
import { type CreditBalance, type CreditCheck, type CreditService, checkAgainst } from './creditService';

const creditBalanceSchema = z.object({
  totalBalance: z.number(),
  subscriptionBalance: z.number(),
  permanentBalance: z.number(),
});

export function readCreditBalance(
  api: ApiClient,
  options?: RequestOptions,
): Promise<z.infer<typeof creditBalanceSchema>> {
  return api.get(ApiRoutes.credits.balance, creditBalanceSchema, options);
}

const CREDIT_WRITES_UNAVAILABLE =
  'The backend exposes no credit write endpoints — deduction happens server-side when plugin-execution endpoints run. See docs/shared/api_gap_analysis_2026_07_07.';

const unavailable = (operation: keyof CreditService) => async (): Promise<never> => {
  throw new Error(`${operation}: ${CREDIT_WRITES_UNAVAILABLE}`);
};

export class HttpCreditService implements CreditService {
  readonly deductCredits = unavailable('deductCredits');
  readonly refundCredits = unavailable('refundCredits');
  readonly reserveCredits = unavailable('reserveCredits');
  readonly releaseReservation = unavailable('releaseReservation');
  readonly confirmReservation = unavailable('confirmReservation');
  readonly getTransactions = unavailable('getTransactions');

  constructor(
    private readonly api: ApiClient,
    private readonly session: AuthSessionStore,
  ) {}

  async getBalance(): Promise<CreditBalance> {
    const { totalBalance, subscriptionBalance, permanentBalance } = await readCreditBalance(this.api);
    const snapshot = this.session.getSnapshot();
    return {
      user_id: snapshot ? memberUserId(snapshot.member) : 'unknown',
      subscription_credits: subscriptionBalance,
      purchased_credits: permanentBalance,
      total_credits: totalBalance,
      reserved_credits: 0,
      available_credits: totalBalance,
      last_synced_at: new Date().toISOString(),
    };
  }

  async checkCredits(cost: number): Promise<CreditCheck> {
    return checkAgainst(await this.getBalance(), cost);
  }
}
