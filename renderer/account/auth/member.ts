// The signed-in member: as the service describes it, and as the rest of the application sees it.
import { z } from 'zod';
import { optionalField } from '../../core/api/optionalField';

export const Member = z.object({
  email: z.string(),
  nickname: z.string(),
  hasEmailConfirmed: z.boolean(),
  /** Empty without an image. */
  profileImageUrl: z.string(),
  hasChangePassword: z.boolean(),
  /** The customer of payments; may be empty. */
  customerKey: z.string(),
  preferredLocale: optionalField(z.string()),
});
export type Member = z.infer<typeof Member>;

export const NotificationSettings = z.object({
  isEnableEmailNewLetterNotification: z.boolean(),
  isEnableEmailNoticeNotification: z.boolean(),
});
export type NotificationSettings = z.infer<typeof NotificationSettings>;

export const MemberSnapshot = z.object({
  member: Member,
  notificationSettings: NotificationSettings,
});
export type MemberSnapshot = z.infer<typeof MemberSnapshot>;

export interface AuthSession {
  userId: string;
  displayName: string;
  email?: string;
  preferredLocale?: string;
  accessToken: string;
}

/** From the least to the most that a plan allows. */
const ENTITLEMENT_PLANS = ['free', 'pro', 'studio'] as const;
export type EntitlementPlan = (typeof ENTITLEMENT_PLANS)[number];

export interface Entitlements {
  plan: EntitlementPlan;
  /** Two-letter country code. */
  region: string;
  ageVerified: boolean;
}

export interface AccountProfile {
  userId: string;
  displayName: string;
  email: string;
  emailVerified: boolean;
  /** Absent without an image. */
  avatarUrl?: string;
  plan: EntitlementPlan;
  planLabel: string;
  /** All credits that can be spent; 0 also when that isn't known. */
  credits: number;
}

export interface NotificationPreferences {
  newsletter: boolean;
  announcements: boolean;
}

/** The account's id: the customer, or the address of a member who isn't one yet. */
export const memberUserId = ({ customerKey, email }: Member): string => customerKey || email;

/** A customer key may come later, and the address can change; never both at once. */
export const isSameMember = (one: Member, other: Member): boolean =>
  one.customerKey && other.customerKey ? one.customerKey === other.customerKey : one.email === other.email;

export function toAuthSession(member: Member): AuthSession {
  return {
    userId: memberUserId(member),
    displayName: member.nickname,
    email: member.email,
    preferredLocale: member.preferredLocale,
    // The session is the host's cookies: no token ever reaches the page.
    accessToken: 'cookie-managed',
  };
}

export const includesPlan = (plan: EntitlementPlan, required: EntitlementPlan): boolean =>
  ENTITLEMENT_PLANS.indexOf(plan) >= ENTITLEMENT_PLANS.indexOf(required);

/** Plans of the service that have no name here count as free. */
export function toEntitlementPlan(planType: string): EntitlementPlan {
  return ENTITLEMENT_PLANS.find((plan) => plan === planType.toLowerCase()) ?? 'free';
}

export function entitlementsForPlan(plan: EntitlementPlan): Entitlements {
  return { plan, region: 'US', ageVerified: false };
}

export const formatPlanLabel = (plan: EntitlementPlan): string => plan.toUpperCase();

export function toAccountProfile(member: Member, plan: EntitlementPlan, credits: number): AccountProfile {
  return {
    userId: memberUserId(member),
    displayName: member.nickname,
    email: member.email,
    emailVerified: member.hasEmailConfirmed,
    ...(member.profileImageUrl && { avatarUrl: member.profileImageUrl }),
    plan,
    planLabel: formatPlanLabel(plan),
    credits,
  };
}

export function toNotificationPreferences(settings: NotificationSettings): NotificationPreferences {
  return {
    newsletter: settings.isEnableEmailNewLetterNotification,
    announcements: settings.isEnableEmailNoticeNotification,
  };
}

export function toNotificationSettings(preferences: NotificationPreferences): NotificationSettings {
  return {
    isEnableEmailNewLetterNotification: preferences.newsletter,
    isEnableEmailNoticeNotification: preferences.announcements,
  };
}
