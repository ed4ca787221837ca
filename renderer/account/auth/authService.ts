import type { SubscriptionOverview } from '../billing/subscription';
import type { CreditUsageEntry, PagedCreditUsage } from '../credits/creditHistory';
import type { AccountProfile, AuthSession, Entitlements, NotificationPreferences } from './member';

declare module '../../core/services' {
  interface AppServices {
    auth: AuthService;
  }
}

export type OAuthProvider = 'google' | 'kakao';

export interface SignUpRequest {
  email: string;
  password: string;
  isTermsOfServiceAgreed: boolean;
  isMarketingAgreed: boolean;
}

export interface RegionValidation {
  countryCode: string;
  countryName: string;
  verifiedAt: string;
  ageVerified: boolean;
  resolvedVia: string;
}

export interface DetectedRegion {
  countryCode: string;
  countryName: string;
  source: string;
}

/** Hears why a sign-in that the browser should have completed failed. */
export type SignInErrorListener = (message: string) => void;

/**
 * Who is signed in, and everything that changes it. Failures are errors whose messages screens show as they are. What is
 * optional is missing when the application runs without the service.
 */
export interface AuthService {
  getSession(): Promise<AuthSession | null>;
  isAuthenticated(): Promise<boolean>;
  getEntitlements(): Promise<Entitlements>;
  getAccountProfile(): Promise<AccountProfile | null>;
  /** To be called after whatever may have changed the plan. */
  invalidateBillingCache?(): void;

  signInWithEmail(email: string, password: string): Promise<AuthSession>;
  /** Doesn't sign in. */
  signUp(request: SignUpRequest): Promise<void>;
  sendTemporaryPassword(email: string): Promise<void>;
  changePassword(currentPassword: string, newPassword: string): Promise<void>;
  /**
   * Ends once a page is open in the system's browser. The sign-in completes by itself, or with the code that the person
   * pastes (`completeNativeSignIn`): watch the session.
   */
  beginOAuthSignIn(provider: OAuthProvider, onError: SignInErrorListener): Promise<void>;
  beginNativeSignIn(onError: SignInErrorListener): Promise<void>;
  beginWebSignIn(): Promise<void>;
  completeNativeSignIn(code: string): Promise<AuthSession>;
  cancelNativeSignIn?(): Promise<void>;
  signOut(): Promise<void>;

  updateDisplayName(name: string): Promise<AccountProfile>;
  updateProfileImage(file: File): Promise<AccountProfile>;
  sendEmailCode(email: string): Promise<void>;
  verifyEmailCode(email: string, code: string): Promise<void>;
  /** Closes the account; the reason is one of `WITHDRAWAL_REASONS`. */
  withdraw(reason: string): Promise<void>;
  getNotificationPreferences(): Promise<NotificationPreferences>;
  updateNotificationPreferences(preferences: NotificationPreferences): Promise<NotificationPreferences>;

  /** Null without a subscription. */
  getSubscriptionOverview(): Promise<SubscriptionOverview | null>;
  /** One page of the last months; null starts with the first. */
  listCreditUsagePage?(months: number, cursor: number | null): Promise<PagedCreditUsage>;
  /** All of the last months, one by default. */
  listCreditUsage(months?: number): Promise<CreditUsageEntry[]>;

  getValidation(): Promise<RegionValidation | null>;
  getDetectedRegion(): Promise<DetectedRegion>;
  beginWebValidation(): Promise<void>;
}
