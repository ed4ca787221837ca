// The records that the stand-in service keeps. A seed that comes from a test is checked against them.
import { z } from 'zod';
import { Text } from './language';

export const PlanType = z.enum(['FREE', 'BASIC', 'PRO', 'ULTRA']);
export const BillingCycle = z.enum(['MONTHLY', 'ANNUAL']);

export const Subscription = z.object({
  planType: PlanType,
  billingCycle: BillingCycle,
  status: z.enum(['ACTIVE', 'CANCEL_SCHEDULED', 'CANCELED', 'EXPIRED', 'PAST_DUE']),
  cardNumber: z.string().nullable(),
  cardCompany: z.string().nullable(),
  isCancelAtPeriodEnd: z.boolean(),
  nextPlanType: PlanType.nullable(),
  nextBillingCycle: BillingCycle.nullable(),
  currentPeriodEnd: z.string(),
  monthlyCredit: z.number(),
});
export type Subscription = z.infer<typeof Subscription>;

const Payment = z.object({
  id: z.int(),
  orderId: z.string().optional(),
  orderName: z.string(),
  paymentPurpose: z.string(),
  amount: z.number(),
  createdAt: z.string(),
  /** Its checkout has been opened, and nothing is paid. */
  isOpen: z.boolean().optional(),
});

const CreditUse = z.object({
  pluginName: Text,
  pluginCategory: Text,
  creditAmount: z.number(),
  creditType: z.string(),
  usageDate: z.string(),
});

export const WorkChannel = z.object({
  id: z.int(),
  name: z.string().nullish(),
  plugin: z.object({ pluginKey: z.string().nullish() }).nullish(),
});
export type WorkChannel = z.infer<typeof WorkChannel>;

export const ProjectNode = z.object({
  id: z.int(),
  name: z.string().nullish(),
  description: z.string().nullish(),
  workChannels: z.array(WorkChannel).nullish(),
  get projects() {
    return z.array(ProjectNode).nullish();
  },
});
export type ProjectNode = z.infer<typeof ProjectNode>;

/** An entry of a work channel's history: a result that was made in it, or a part of a conversation. */
export const ChannelMessage = z.object({
  id: z.int().positive(),
  workChannelId: z.int().positive(),
  /** In a conversation: what the request was answered with, shared by everything that was said in the turn. */
  turnId: z.int().positive().optional(),
  role: z.string(),
  /** "pending" until the work ends, then "completed", "failed" and the like. */
  status: z.string(),
  createdAt: z.string(),
  content: z.union([z.string(), z.record(z.string(), z.unknown())]),
});
export type ChannelMessage = z.infer<typeof ChannelMessage>;

export const NotificationSettings = z.strictObject({
  isEnableEmailNewLetterNotification: z.boolean(),
  isEnableEmailNoticeNotification: z.boolean(),
});

export const Account = z.object({
  email: z.string(),
  password: z.string(),
  nickname: z.string(),
  hasEmailConfirmed: z.boolean(),
  profileImageUrl: z.string(),
  hasChangePassword: z.boolean(),
  customerKey: z.string(),
  preferredLocale: z.string().optional(),
  notificationSettings: NotificationSettings,
  subscription: Subscription.nullable(),
  subscriptionCredits: z.number(),
  purchasedCredits: z.number(),
  payments: z.array(Payment),
  creditUse: z.array(CreditUse),
  projects: z.array(ProjectNode),
  /** Of all its work channels, oldest first. */
  messages: z.array(ChannelMessage),
});
export type Account = z.infer<typeof Account>;

export const Notice = z.object({
  id: z.int(),
  title: Text,
  category: z.enum(['EVENT', 'PATCH_NOTES', 'ANNOUNCEMENTS']),
  createdAt: z.string(),
  /** The JSON text of a rich-text document, or plain text. */
  content: Text,
  bannerImageUrl: z.string().optional(),
});
export type Notice = z.infer<typeof Notice>;

export const ServiceLocale = z.object({
  code: z.string(),
  displayName: z.string(),
  isActive: z.boolean(),
  isDefault: z.boolean(),
  sortOrder: z.number().nullable(),
});
export type ServiceLocale = z.infer<typeof ServiceLocale>;

export const WorkspaceCategory = z.object({
  categoryCode: z.string(),
  displayName: Text,
  sortNum: z.number(),
  isActive: z.boolean(),
});
export type WorkspaceCategory = z.infer<typeof WorkspaceCategory>;

const Distribution = z.object({ currentVersion: z.string(), downloadFilename: z.string(), url: z.string() });

/**
 * What a test may put in place of the believable data. A list replaces the whole list, except accounts: one whose
 * e-mail address is known changes only the fields that it names, another one is added.
 */
export const Seed = z
  .object({
    accounts: z.array(Account.partial().required({ email: true })),
    notices: z.array(Notice),
    locales: z.array(ServiceLocale),
    workspaceCategories: z.array(WorkspaceCategory),
    distributions: z.object({ windows: Distribution.nullable(), macos: Distribution.nullable() }).partial(),
    sessionSeconds: z.number(),
  })
  .partial();
export type Seed = z.infer<typeof Seed>;
