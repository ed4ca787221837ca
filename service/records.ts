// The records that the stand-in service keeps. A seed that comes from a test is checked against them.
import { z } from 'zod';
import { textSchema } from './language';

export const planTypeSchema = z.enum(['FREE', 'BASIC', 'PRO', 'ULTRA']);
export const billingCycleSchema = z.enum(['MONTHLY', 'ANNUAL']);

const subscriptionSchema = z.object({
  planType: planTypeSchema,
  billingCycle: billingCycleSchema,
  status: z.enum(['ACTIVE', 'CANCEL_SCHEDULED', 'CANCELED', 'EXPIRED', 'PAST_DUE']),
  cardNumber: z.string().nullable(),
  cardCompany: z.string().nullable(),
  isCancelAtPeriodEnd: z.boolean(),
  nextPlanType: planTypeSchema.nullable(),
  nextBillingCycle: billingCycleSchema.nullable(),
  currentPeriodEnd: z.string(),
  monthlyCredit: z.number(),
});

const paymentSchema = z.object({
  id: z.int(),
  orderId: z.string().optional(),
  orderName: z.string(),
  paymentPurpose: z.string(),
  amount: z.number(),
  createdAt: z.string(),
});

const creditUseSchema = z.object({
  pluginName: textSchema,
  pluginCategory: textSchema,
  creditAmount: z.number(),
  creditType: z.string(),
  usageDate: z.string(),
});

const workChannelSchema = z.object({
  id: z.int(),
  name: z.string().nullish(),
  plugin: z.object({ pluginKey: z.string().nullish() }).nullish(),
});

const projectNodeSchema = z.object({
  id: z.int(),
  name: z.string().nullish(),
  description: z.string().nullish(),
  workChannels: z.array(workChannelSchema).nullish(),
  get projects() {
    return z.array(projectNodeSchema).nullish();
  },
});

export const notificationSettingsSchema = z.object({
  isEnableEmailNewLetterNotification: z.boolean(),
  isEnableEmailNoticeNotification: z.boolean(),
});

const accountSchema = z.object({
  email: z.string(),
  password: z.string(),
  nickname: z.string(),
  hasEmailConfirmed: z.boolean(),
  profileImageUrl: z.string(),
  hasChangePassword: z.boolean(),
  customerKey: z.string(),
  preferredLocale: z.string().optional(),
  notificationSettings: notificationSettingsSchema,
  subscription: subscriptionSchema.nullable(),
  subscriptionCredits: z.number(),
  purchasedCredits: z.number(),
  payments: z.array(paymentSchema),
  creditUse: z.array(creditUseSchema),
  projects: z.array(projectNodeSchema),
});

const noticeSchema = z.object({
  id: z.int(),
  title: textSchema,
  category: z.enum(['EVENT', 'PATCH_NOTES', 'ANNOUNCEMENTS']),
  createdAt: z.string(),
  /** The JSON text of a rich-text document, or plain text. */
  content: textSchema,
  bannerImageUrl: z.string().optional(),
});

const localeSchema = z.object({
  code: z.string(),
  displayName: z.string(),
  isActive: z.boolean(),
  isDefault: z.boolean(),
  sortOrder: z.number().nullable(),
});

const workspaceCategorySchema = z.object({
  categoryCode: z.string(),
  displayName: textSchema,
  sortNum: z.number(),
  isActive: z.boolean(),
});

const distributionSchema = z.object({ currentVersion: z.string(), downloadFilename: z.string(), url: z.string() });

/**
 * What a test may put in place of the believable data. A list replaces the whole list, except accounts: one whose
 * e-mail address is known changes only the fields that it names, another one is added.
 */
export const seedSchema = z
  .object({
    accounts: z.array(accountSchema.partial().required({ email: true })),
    notices: z.array(noticeSchema),
    locales: z.array(localeSchema),
    workspaceCategories: z.array(workspaceCategorySchema),
    distributions: z.object({ windows: distributionSchema.nullable(), macos: distributionSchema.nullable() }).partial(),
    sessionSeconds: z.number(),
  })
  .partial();

export type Account = z.infer<typeof accountSchema>;
export type Subscription = z.infer<typeof subscriptionSchema>;
export type ProjectNode = z.infer<typeof projectNodeSchema>;
export type WorkChannel = z.infer<typeof workChannelSchema>;
export type Notice = z.infer<typeof noticeSchema>;
export type ServiceLocale = z.infer<typeof localeSchema>;
export type Seed = z.infer<typeof seedSchema>;

export type WorkspaceCategory = z.infer<typeof workspaceCategorySchema>;
