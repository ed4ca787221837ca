import type { RequestDescriptor } from './requests';

/** The backend paths of the account, billing, credit and project services. Relative to the API's base. */
export const ApiRoutes = {
  auth: {
    login: '/auth/login',
    logout: '/auth/logout',
    signup: '/auth/signup',
    temporaryPassword: '/auth/password/temporary',
    password: '/auth/password',
    emailCode: '/auth/email/code',
    emailCodeVerify: '/auth/email/code/verify',
    nativeToken: '/auth/native/token',
  },
  projects: { root: '/ai-workspace/projects' },
  members: {
    root: '/members',
    notification: '/members/notification',
    profileImage: '/members/profile-image',
    withdrawal: '/members/withdrawal',
  },
  billing: {
    subscription: '/billing/subscriptions',
    paymentOrders: '/billing/payment-orders',
    enrollConfirm: '/billing/subscriptions/enroll/confirm',
    creditConfirm: '/billing/payment-orders/confirm',
    cardConfirm: '/billing/subscriptions/payment-method/confirm',
    plan: '/billing/subscriptions/plan',
    cancel: '/billing/subscriptions/cancel',
  },
  credits: { balance: '/credits/balance', history: '/credits/history' },
} as const;

const { auth, billing, credits, members, projects } = ApiRoutes;

/** Requests that belong to no session: they neither end one nor are refused when the account changes. */
export const authRetrySkipPaths: ReadonlySet<string> = new Set([
  auth.login,
  auth.logout,
  auth.nativeToken,
  auth.signup,
  auth.temporaryPassword,
]);

export const workChannelPath = (id: number) => `/ai-workspace/work-channels/${id}`;
export const workChannelMovePath = (id: number) => `${workChannelPath(id)}/move`;

type QueryValue = string | number | null | undefined;

/** Leaves out what is missing or empty. */
function queryText(values: Record<string, QueryValue>): string {
  const given = Object.entries(values).filter(([, value]) => value != null && value !== '');
  return new URLSearchParams(given.map(([name, value]) => [name, String(value)])).toString();
}

export function creditHistoryPath(startDate: string, endDate: string, limit?: number): string {
  return `${credits.history}?${new URLSearchParams({ startDate, endDate, ...(limit !== undefined && { limit: `${limit}` }) })}`;
}

const get = (path: string): RequestDescriptor => ({ method: 'GET', path });
const post = (path: string, body: unknown): RequestDescriptor => ({ method: 'POST', path, body });

export const billingRequests = {
  subscription: () => get(billing.subscription),
  paymentOrders: (startDate: string, endDate: string, cursor: string | number | null, limit: number | null) =>
    get(`${billing.paymentOrders}?${queryText({ cursor, limit, startDate, endDate })}`),
  enroll: (body: unknown) => post(billing.enrollConfirm, body),
  credit: (body: unknown) => post(billing.creditConfirm, body),
  card: (body: unknown) => post(billing.cardConfirm, body),
  plan: (body: unknown): RequestDescriptor => ({ method: 'PUT', path: billing.plan, body }),
  cancel: () => post(billing.cancel, null),
};

export const memberRequests = {
  member: () => get(members.root),
  rename: (nickname: string): RequestDescriptor => ({ method: 'PUT', path: members.root, body: { nickname } }),
  notification: (body: unknown): RequestDescriptor => ({ method: 'PATCH', path: members.notification, body }),
  withdraw: (body: unknown) => post(members.withdrawal, body),
  login: (email: string, password: string) => post(auth.login, { email, password }),
  temporaryPassword: (email: string) => post(auth.temporaryPassword, { email }),
};

export interface ProjectHistoryQuery {
  category?: string;
  pluginId?: string | number;
  cursor?: string | null;
  limit?: number;
  sortOrder?: 'asc' | 'desc';
}

const projectPath = (id: number) => `${projects.root}/${id}`;

export const projectRequests = {
  list: (surface?: string) => get(surface ? `${projects.root}?${queryText({ surface })}` : projects.root),
  create: (body: unknown) => post(projects.root, body),
  update: (id: number, body: unknown): RequestDescriptor => ({ method: 'PATCH', path: projectPath(id), body }),
  delete: (id: number): RequestDescriptor => ({ method: 'DELETE', path: projectPath(id) }),
  workspaces: (id: number, surface: string) => get(`${projectPath(id)}/workspaces?${queryText({ surface })}`),
  history: (id: number, { category, pluginId, cursor, limit = 20, sortOrder = 'desc' }: ProjectHistoryQuery) =>
    get(`${projectPath(id)}/history?${queryText({ category, pluginId, cursor, limit, sort_order: sortOrder })}`),
};
