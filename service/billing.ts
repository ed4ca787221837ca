// Subscriptions, payments and credits.
import { type Context, Hono } from 'hono';
import { z } from 'zod';
import { readBody, refuse, type ServiceEnv, signedIn } from './http';
import { inLanguage, languageOf } from './language';
import type { Manner } from './manner';
import type { Pace } from './pace';
import { creditPacks, plans } from './priceList';
import { type Account, BillingCycle, PlanType, type Subscription } from './records';
import type { ServiceState } from './state';

const PAYMENTS_A_PAGE = 100;
const CREDIT_USES_A_PAGE = 20;
const NEW_CARD = { cardNumber: '4330-****-****-1201', cardCompany: 'Shinhan Card' };

const paidPlan = PlanType.exclude(['FREE']);

type Payment = Account['payments'][number];

/** Whether a moment lies on or between the query's two days, either of which may be missing. */
function inPeriod(c: Context, moment: string): boolean {
  const day = moment.slice(0, 10);
  const { startDate = '', endDate = '9999' } = c.req.query();
  return day >= startDate && day <= endDate;
}

function checkPeriod(c: Context, { futureDates }: Manner): void {
  const today = new Date().toISOString().slice(0, 10);
  const { startDate = '', endDate = '' } = c.req.query();
  if (futureDates === 'refused' && (startDate > today || endDate > today))
    refuse(400, 'The period has not passed yet.');
}

/** Lists the payment, in place of the open order that it is for. */
export function addPayment(state: ServiceState, account: Account, payment: Omit<Payment, 'id' | 'createdAt'>): void {
  account.payments = account.payments.filter(({ isOpen, orderId }) => !isOpen || orderId !== payment.orderId);
  account.payments.unshift({ id: state.nextId(), ...payment, createdAt: new Date().toISOString() });
}

export function buyPack(
  state: ServiceState,
  account: Account,
  { credits, amount }: (typeof creditPacks)[number],
  orderId: string,
): void {
  account.purchasedCredits += credits;
  const orderName = `${credits.toLocaleString('en')} credits`;
  addPayment(state, account, { orderId, orderName, paymentPurpose: 'CREDIT', amount });
}

/** The prefix of the keys that a checkout hands over for a card that will be declined. */
export const DECLINED = 'declined_';

function currentSubscription(account: Account): Subscription {
  return account.subscription ?? refuse(400, 'There is no subscription.');
}

export function billingApi(state: ServiceState, pace: Pace): Hono<ServiceEnv> {
  const { manner } = state;
  const api = new Hono<ServiceEnv>();
  api.use('/billing/*', signedIn(state));
  api.use('/credits/*', signedIn(state));

  /** Plays the bank. */
  async function settle(key: string): Promise<void> {
    await pace.takeSeconds(manner.confirmSeconds);
    if (key.startsWith(DECLINED)) refuse(402, 'The card was declined.');
  }

  api.get('/billing/subscriptions', (c) => {
    const { subscription, subscriptionCredits, purchasedCredits } = c.var.account;
    if (!subscription && manner.noSubscription === 'not found') refuse(404, 'There is no subscription.');
    return c.json(
      subscription && {
        ...subscription,
        subscriptionBalance: subscriptionCredits,
        permanentBalance: purchasedCredits,
      },
    );
  });

  api.post('/billing/subscriptions/enroll/confirm', async (c) => {
    const order = await readBody(
      c,
      z.strictObject({
        authKey: z.string().min(1),
        customerKey: z.string(),
        customerEmail: z.string(),
        planType: paidPlan,
        billingCycle: BillingCycle,
        orderId: z.string().min(1),
      }),
    );
    const { account } = c.var;
    if (order.customerKey !== account.customerKey) refuse(400, 'The card belongs to another customer.');
    await settle(order.authKey);
    const plan = plans.find((offered) => offered.type === order.planType)!;
    const annual = order.billingCycle === 'ANNUAL';
    const end = new Date();
    end.setUTCMonth(end.getUTCMonth() + (annual ? 12 : 1));
    account.subscription = {
      ...NEW_CARD,
      planType: plan.type,
      billingCycle: order.billingCycle,
      status: 'ACTIVE',
      isCancelAtPeriodEnd: false,
      nextPlanType: null,
      nextBillingCycle: null,
      currentPeriodEnd: end.toISOString(),
      monthlyCredit: plan.credits,
    };
    account.subscriptionCredits = plan.credits;
    addPayment(state, account, {
      orderId: order.orderId,
      orderName: `Quorvel ${plan.label} (${annual ? 'annual' : 'monthly'})`,
      paymentPurpose: 'SUBSCRIPTION',
      amount: annual ? plan.annual : plan.monthly,
    });
    return c.json({});
  });

  api.post('/billing/subscriptions/payment-method/confirm', async (c) => {
    const card = await readBody(c, z.strictObject({ authKey: z.string().min(1), customerKey: z.string() }));
    if (card.customerKey !== c.var.account.customerKey) refuse(400, 'The card belongs to another customer.');
    const subscription = currentSubscription(c.var.account);
    await settle(card.authKey);
    Object.assign(subscription, NEW_CARD);
    return c.json({});
  });

  // A change takes effect when the paid period ends; choosing the present plan again takes a planned change back.
  api.put('/billing/subscriptions/plan', async (c) => {
    const next = await readBody(c, z.strictObject({ planType: paidPlan, billingCycle: BillingCycle }));
    const subscription = currentSubscription(c.var.account);
    const unchanged = next.planType === subscription.planType && next.billingCycle === subscription.billingCycle;
    subscription.nextPlanType = unchanged ? null : next.planType;
    subscription.nextBillingCycle = unchanged ? null : next.billingCycle;
    return c.json({});
  });

  api.post('/billing/subscriptions/cancel', async (c) => {
    await readBody(c, z.null());
    Object.assign(currentSubscription(c.var.account), {
      status: 'CANCEL_SCHEDULED',
      isCancelAtPeriodEnd: true,
      nextPlanType: null,
      nextBillingCycle: null,
    });
    return c.json({});
  });

  api.post('/billing/payment-orders/confirm', async (c) => {
    const order = await readBody(
      c,
      z.strictObject({ paymentKey: z.string().min(1), orderId: z.string().min(1), amount: z.number() }),
    );
    const { account } = c.var;
    const pack = creditPacks.find((offered) => offered.amount === order.amount);
    if (!pack) refuse(400, 'The amount does not match a credit pack.');
    if (account.payments.some(({ orderId, isOpen }) => orderId === order.orderId && !isOpen)) {
      refuse(400, 'This order is already confirmed.');
    }
    await settle(order.paymentKey);
    buyPack(state, account, pack, order.orderId);
    return c.json({});
  });

  api.get('/billing/payment-orders', (c) => {
    checkPeriod(c, manner);
    const limit = Number(c.req.query('limit')) || PAYMENTS_A_PAGE;
    const before = Number(c.req.query('cursor') ?? Number.POSITIVE_INFINITY);
    const matching = c.var.account.payments.filter((order) => order.id < before && inPeriod(c, order.createdAt));
    const items = matching.slice(0, limit);
    const hasNext = matching.length > items.length;
    return c.json({
      items: items.map(({ orderId: _, isOpen: __, ...order }) => order),
      hasNext,
      nextCursor: hasNext ? items.at(-1)!.id : null,
    });
  });

  api.get('/credits/balance', (c) => {
    const { subscriptionCredits, purchasedCredits } = c.var.account;
    return c.json({
      totalBalance: subscriptionCredits + purchasedCredits,
      subscriptionBalance: subscriptionCredits,
      permanentBalance: purchasedCredits,
    });
  });

  api.get('/credits/history', (c) => {
    checkPeriod(c, manner);
    const start = Number(c.req.query('cursor') ?? 0);
    const matching = c.var.account.creditUse.filter((use) => inPeriod(c, use.usageDate));
    const end = start + CREDIT_USES_A_PAGE;
    const language = languageOf(c);
    return c.json({
      items: matching.slice(start, end).map((use) => ({
        ...use,
        pluginName: inLanguage(use.pluginName, language),
        pluginCategory: inLanguage(use.pluginCategory, language),
      })),
      nextCursor: end < matching.length ? end : null,
    });
  });

  return api;
}
