/*
 * Plays the account service from one state object, which is null while nobody is signed in and is
 * copied to sessionStorage so that it outlives a reload. Signing in, signing out and renaming go
 * through change, which saves first and then tells both callbacks. Methods with nothing to send
 * merely check their input and throw when it is incomplete. Opening a browser page leaves the
 * state alone; completeNativeSignIn is what signs in afterwards.
 */
import { z } from 'zod';
import type {
  AuthService,
  DetectedRegion,
  OAuthProvider,
  RegionValidation,
  SignUpRequest,
} from '../account/auth/authService';
import {
  type AccountProfile,
  type AuthSession,
  type Entitlements,
  entitlementsForPlan,
  formatPlanLabel,
  type NotificationPreferences,
} from '../account/auth/member';
import { webPageUrl } from '../account/auth/webPages';
import type { SubscriptionOverview } from '../account/billing/subscription';
import type { CreditUsageEntry } from '../account/credits/creditHistory';
import { openExternalUrl } from '../core/routes/openExternalUrl';

const STORAGE_KEY = 'quorvel_mock_auth_v1';
const MOCK_DOMAIN = 'mock.quorvel.example';
/**
 * Given anew at each sign-in, whatever the account before it had.
 */
const START_CREDITS = 15_938;

/**
 * Also decides whether a stored state still counts. A new required field here signs out everyone
 * whose stored state lacks it.
 */
const MockAuthState = z.object({
  session: z.object({
    userId: z.string(),
    displayName: z.string(),
    email: z.string().optional(),
    accessToken: z.string(),
  }),
  displayName: z.string(),
  credits: z.number(),
  notifications: z.object({ newsletter: z.boolean(), announcements: z.boolean() }),
  /** Only ever in a state that was stored from outside. */
  validation: z
    .object({
      countryCode: z.string(),
      countryName: z.string(),
      verifiedAt: z.string(),
      ageVerified: z.literal(true),
      resolvedVia: z.literal('ip'),
    })
    .optional(),
});
type MockAuthState = z.infer<typeof MockAuthState>;

const mockIpRegion: DetectedRegion = { countryCode: 'US', countryName: 'United States', source: 'ip' };

const MOCK_CREDIT_USAGE: readonly CreditUsageEntry[] = [
  { id: 'cu_1', pluginName: 'Artwork Maker', category: '2D Plugin', creditsUsed: 10, usedAt: '2026.06.23' },
  { id: 'cu_2', pluginName: 'Sprite Maker', category: '2D Plugin', creditsUsed: 85, usedAt: '2026.06.22' },
  { id: 'cu_3', pluginName: 'Artwork Maker', category: '2D Plugin', creditsUsed: 10, usedAt: '2026.06.21' },
  { id: 'cu_4', pluginName: 'Sprite Maker', category: '2D Plugin', creditsUsed: 85, usedAt: '2026.06.20' },
];

/**
 * Read through globalThis because the bare name would throw where there is no such storage; this
 * way it is undefined and the callers' ?. skips it.
 */
const browserStorage = (): Storage | undefined => globalThis.sessionStorage;

/**
 * A missing entry, broken JSON and a state of the wrong shape all end as null, which means signed
 * out.
 */
function loadMockAuthState(): MockAuthState | null {
  try {
    return MockAuthState.parse(JSON.parse(browserStorage()?.getItem(STORAGE_KEY) ?? ''));
  } catch {
    return null;
  }
}

function saveMockAuthState(state: MockAuthState | null): void {
  if (state) browserStorage()?.setItem(STORAGE_KEY, JSON.stringify(state));
  else browserStorage()?.removeItem(STORAGE_KEY);
}

function displayNameFromEmail(email: string): string {
  const name = email.replace(/@.*/s, '').replace(/[._-]+/g, ' ');
  return name.trim().toUpperCase().slice(0, 16) || 'USER';
}

/**
 * The assertion type lets callers go on with the checked value as present, such as this.state
 * after signedIn has tested it.
 */
function required(condition: unknown, message: string): asserts condition {
  if (!condition) throw new Error(message);
}

/** An account in the browser's storage. It accepts any password. */
export class MockAuthService implements AuthService {
  /**
   * Runs before the constructor's body, which already reports the restored session.
   */
  private state = loadMockAuthState();

  constructor(
    private readonly onAuthChanged: () => void = () => {},
    private readonly onSessionChanged: (session: AuthSession | null) => void = () => {},
  ) {
    onSessionChanged(this.state?.session ?? null);
  }

  async getSession(): Promise<AuthSession | null> {
    return this.state?.session ?? null;
  }

  async isAuthenticated(): Promise<boolean> {
    return this.state !== null;
  }

  async getEntitlements(): Promise<Entitlements> {
    const validation = this.state?.validation;
    // Without a validation the second spread adds nothing, and the plan's own entitlements stand
    // alone.
    return {
      ...entitlementsForPlan('free'),
      ...(validation && { region: validation.countryCode, ageVerified: validation.ageVerified }),
    };
  }

  async getAccountProfile(): Promise<AccountProfile | null> {
    if (!this.state) return null;
    const { session, displayName, credits } = this.state;
    return {
      userId: session.userId,
      displayName,
      email: session.email ?? '',
      emailVerified: true,
      plan: 'free',
      planLabel: formatPlanLabel('free'),
      credits,
    };
  }

  async signInWithEmail(email: string, password: string): Promise<AuthSession> {
    const address = email.trim();
    // The trimmed address is tested, so one of blanks alone is refused. The password is tested as
    // typed and is not kept.
    required(address && password, 'Enter your email and password.');
    // The time in base 36 goes into both the user id and the token, so signing in later with the
    // same address makes a different user.
    const stamp = Date.now().toString(36);
    const displayName = displayNameFromEmail(address);
    const session = { userId: `user_${stamp}`, displayName, email: address, accessToken: `mock-token-${stamp}` };
    this.change({
      session,
      displayName,
      credits: START_CREDITS,
      notifications: { newsletter: false, announcements: false },
    });
    return session;
  }

  async signUp({ email, password, isTermsOfServiceAgreed }: SignUpRequest): Promise<void> {
    // Checks the fields but signs nobody in; the state stays as it was.
    required(email.trim() && password && isTermsOfServiceAgreed, 'Complete the required sign-up fields.');
  }

  async sendTemporaryPassword(email: string): Promise<void> {
    required(email.trim(), 'Enter an email address.');
  }

  async changePassword(currentPassword: string, newPassword: string): Promise<void> {
    // Needs an account and both passwords, but does not compare the current one with anything.
    required(this.state && currentPassword && newPassword, 'Password change unavailable.');
  }

  async beginOAuthSignIn(provider: OAuthProvider): Promise<void> {
    // Signs in at once without opening a page. The provider's name doubles as the password, which
    // must not be empty.
    await this.signInWithEmail(`${provider}@${MOCK_DOMAIN}`, provider);
  }

  async beginNativeSignIn(): Promise<void> {
    openExternalUrl(webPageUrl('nativeLogin'));
  }

  async beginWebSignIn(): Promise<void> {
    openExternalUrl(webPageUrl('login'));
  }

  async completeNativeSignIn(code: string): Promise<AuthSession> {
    // Any code that is not blank will do; it is passed on as the password.
    required(code.trim(), 'Enter the code shown in the browser.');
    return this.signInWithEmail(`native@${MOCK_DOMAIN}`, code.trim());
  }

  async signOut(): Promise<void> {
    this.change(null);
  }

  async updateDisplayName(name: string): Promise<AccountProfile> {
    const displayName = name.trim();
    required(displayName, 'Enter a display name.');
    const state = this.signedIn();
    // The name is held twice: getAccountProfile reads the outer one and getSession the one in the
    // session, so both must change together.
    this.change({ ...state, displayName, session: { ...state.session, displayName } });
    return this.profile();
  }

  /** Nothing is stored. */
  async updateProfileImage(file: File): Promise<AccountProfile> {
    // A file whose type the browser can't tell has an empty type and is refused.
    required(this.state && file.type.startsWith('image/'), 'Image unavailable.');
    return this.profile();
  }

  async sendEmailCode(email: string): Promise<void> {
    required(email.trim(), 'Enter an email address.');
  }

  async verifyEmailCode(email: string, code: string): Promise<void> {
    required(email.trim() && code.trim(), 'Enter the verification code.');
  }

  async withdraw(): Promise<void> {
    await this.signOut();
  }

  async getNotificationPreferences(): Promise<NotificationPreferences> {
    // Stored choices override the two defaults, which are what someone signed out gets.
    return { newsletter: false, announcements: false, ...this.state?.notifications };
  }

  async updateNotificationPreferences(preferences: NotificationPreferences): Promise<NotificationPreferences> {
    // Goes around change on purpose of effect: neither the session nor the profile differs, so the
    // callbacks stay silent. Throws when signed out, before anything is stored.
    this.state = { ...this.signedIn(), notifications: { ...preferences } };
    saveMockAuthState(this.state);
    return { ...preferences };
  }

  async getSubscriptionOverview(): Promise<SubscriptionOverview | null> {
    if (!this.state) return null;
    return {
      planType: 'FREE',
      status: 'ACTIVE',
      currentPeriodEnd: null,
      monthlyCredit: null,
      subscriptionBalance: null,
      permanentBalance: this.state.credits,
    };
  }

  /** The same few rows for every period. */
  async listCreditUsage(): Promise<CreditUsageEntry[]> {
    // Hands out a new array, so a caller who sorts it leaves the constant in order.
    return this.state ? [...MOCK_CREDIT_USAGE] : [];
  }

  async getValidation(): Promise<RegionValidation | null> {
    return this.state?.validation ?? null;
  }

  async getDetectedRegion(): Promise<DetectedRegion> {
    return { ...mockIpRegion };
  }

  async beginWebValidation(): Promise<void> {
    // Throws when signed out, so the page opens just for an account.
    this.signedIn();
    openExternalUrl(webPageUrl('validation'));
  }

  /**
   * Memory and storage are both up to date before the callbacks run, so a callback that asks the
   * service gets the new state. The session is reported before the general change.
   */
  private change(state: MockAuthState | null): void {
    this.state = state;
    saveMockAuthState(state);
    this.onSessionChanged(state?.session ?? null);
    this.onAuthChanged();
  }

  private signedIn(): MockAuthState {
    required(this.state, 'Sign in required.');
    return this.state;
  }

  private async profile(): Promise<AccountProfile> {
    // getAccountProfile gives null when signed out; here that becomes an error, so callers can
    // promise a profile.
    const profile = await this.getAccountProfile();
    required(profile, 'Profile unavailable.');
    return profile;
  }
}
