import type { ApiClient } from '../../core/api/apiClient';
import { unlessNotFound } from '../../core/api/apiError';
import { billingRequests } from '../../core/api/apiRoutes';
import { sendApiRequest } from '../../core/api/requests';
import { SubscriptionOverview } from '../billing/subscription';
import type { AuthSessionStore } from './authSessionStore';
import { type EntitlementPlan, type MemberSnapshot, memberUserId, toEntitlementPlan } from './member';

const userIdOf = (snapshot: MemberSnapshot | null) => snapshot && memberUserId(snapshot.member);

/** Null without a subscription. */
export const readSubscriptionOverview = (api: ApiClient): Promise<SubscriptionOverview | null> =>
  sendApiRequest(api, billingRequests.subscription(), SubscriptionOverview.nullable()).catch(unlessNotFound);

/** Remembers the plan of the signed-in account. */
export class MemberPlan {
  private plan: EntitlementPlan | null = null;
  /** Raised whenever pending replies become stale. */
  private revision = 0;

  constructor(
    private readonly api: ApiClient,
    store: AuthSessionStore,
  ) {
    let userId = userIdOf(store.getSnapshot());
    store.onChanged((snapshot) => {
      const next = userIdOf(snapshot);
      if (next !== userId) this.forget();
      userId = next;
    });
  }

  forget(): void {
    this.plan = null;
    this.revision += 1;
  }

  /** Never fails. What can't be read counts as free for now, and is asked for again. */
  async ensurePlan(): Promise<EntitlementPlan> {
    if (this.plan) return this.plan;
    const { revision } = this;
    const plan = await readSubscriptionOverview(this.api).then(
      (overview) => toEntitlementPlan(overview?.planType ?? 'free'),
      () => null,
    );
    if (this.revision === revision) this.plan = plan;
    return this.plan ?? 'free';
  }
}
