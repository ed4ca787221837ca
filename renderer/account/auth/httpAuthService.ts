import { z } from 'zod';
import type { ApiClient } from '../../core/api/apiClient';
import { ApiRoutes, memberRequests } from '../../core/api/apiRoutes';
import { type RequestDescriptor, sendApiRequest } from '../../core/api/requests';
import { serviceNow } from '../../core/api/serviceClock';
import { toUploadFilePart } from '../../core/api/toUploadFilePart';
import { openExternalUrl } from '../../core/routes/openExternalUrl';
import type { SubscriptionOverview } from '../billing/subscription';
import {
  type CreditUsageEntry,
  historyDateRange,
  type PagedCreditUsage,
  readAllCreditUsage,
  readCreditUsagePage,
} from '../credits/creditHistory';
import { readCreditBalance } from '../credits/httpCreditService';
import type {
  AuthService,
  DetectedRegion,
  OAuthProvider,
  RegionValidation,
  SignInErrorListener,
  SignUpRequest,
} from './authService';
import type { AuthSessionStore } from './authSessionStore';
import type { BrowserSignIn } from './browserSignIn';
import type { LoginWindowController } from './loginWindow';
import {
  type AccountProfile,
  type AuthSession,
  type Entitlements,
  entitlementsForPlan,
  Member,
  MemberSnapshot,
  type NotificationPreferences,
  NotificationSettings,
  toAccountProfile,
  toAuthSession,
  toNotificationPreferences,
  toNotificationSettings,
} from './member';
import { type MemberPlan, readSubscriptionOverview } from './memberPlan';
import type { MemberSession } from './memberSession';
import { webBaseUrl, webPageUrl } from './webPages';

const anyReply = z.unknown();

const DEFAULT_DETECTED_REGION: DetectedRegion = { countryCode: 'US', countryName: 'United States', source: 'ip' };

interface HttpAuthParts {
  api: ApiClient;
  session: AuthSessionStore;
  member: MemberSession;
  plan: MemberPlan;
  browserSignIn: BrowserSignIn;
  loginWindow: LoginWindowController;
  /** Called whenever screens must read the account again. */
  onAuthChanged(): void;
}

/** The account at the service. Its session is a pair of cookies that the page never sees. */
export class HttpAuthService implements AuthService {
  private readonly api: ApiClient;
  private readonly session: AuthSessionStore;
  private readonly member: MemberSession;
  private readonly plan: MemberPlan;
  private readonly browserSignIn: BrowserSignIn;
  private readonly loginWindow: LoginWindowController;
  private readonly onAuthChanged: () => void;

  constructor({ api, session, member, plan, browserSignIn, loginWindow, onAuthChanged }: HttpAuthParts) {
    this.api = api;
    this.session = session;
    this.member = member;
    this.plan = plan;
    this.browserSignIn = browserSignIn;
    this.loginWindow = loginWindow;
    this.onAuthChanged = onAuthChanged;
    session.onCleared(onAuthChanged);
  }

  // Who is signed in

  async getSession(): Promise<AuthSession | null> {
    const snapshot = await this.member.ensureSnapshot();
    return snapshot && toAuthSession(snapshot.member);
  }

  async isAuthenticated(): Promise<boolean> {
    return (await this.getSession()) !== null;
  }

  async getEntitlements(): Promise<Entitlements> {
    const snapshot = await this.member.ensureSnapshot();
    return entitlementsForPlan(snapshot ? await this.plan.ensurePlan() : 'free');
  }

  async getAccountProfile(): Promise<AccountProfile | null> {
    const snapshot = await this.member.ensureSnapshot();
    if (!snapshot) return null;
    const [plan, credits] = await Promise.all([this.plan.ensurePlan(), this.fetchCreditsTotal()]);
    return toAccountProfile(snapshot.member, plan, credits);
  }

  invalidateBillingCache(): void {
    this.plan.forget();
    this.onAuthChanged();
  }

  private async fetchCreditsTotal(): Promise<number> {
    try {
      return (await readCreditBalance(this.api)).totalBalance;
    } catch (error) {
      console.warn('Credit balance unavailable; showing 0.', error);
      return 0;
    }
  }

  // Signing in and out

  async signInWithEmail(email: string, password: string): Promise<AuthSession> {
    await this.browserSignIn.cancel();
    const address = email.trim();
    if (!address || !password) throw new Error('Enter your email and password.');
    await this.forCurrentSession(() =>
      this.send(memberRequests.login(address, password), z.object({ member: Member })),
    );
    const { member } = await this.member.fetchSignedIn();
    this.onAuthChanged();
    return toAuthSession(member);
  }

  async signUp({ email, password, isTermsOfServiceAgreed, isMarketingAgreed }: SignUpRequest): Promise<void> {
    const body = { email: email.trim(), password, isTermsOfServiceAgreed, isMarketingAgreed };
    await this.api.post(ApiRoutes.auth.signup, body, anyReply);
  }

  async sendTemporaryPassword(email: string): Promise<void> {
    await this.send(memberRequests.temporaryPassword(email.trim()));
  }

  async changePassword(currentPassword: string, newPassword: string): Promise<void> {
    await this.forCurrentSession(() =>
      this.api.put(ApiRoutes.auth.password, { currentPassword, newPassword }, anyReply),
    );
  }

  beginOAuthSignIn(provider: OAuthProvider, onError: SignInErrorListener): Promise<void> {
    return this.browserSignIn.start(onError, provider);
  }

  beginNativeSignIn(onError: SignInErrorListener): Promise<void> {
    return this.browserSignIn.start(onError);
  }

  async completeNativeSignIn(code: string): Promise<AuthSession> {
    return toAuthSession((await this.browserSignIn.complete(code)).member);
  }

  cancelNativeSignIn(): Promise<void> {
    return this.browserSignIn.cancel();
  }

  async beginWebSignIn(): Promise<void> {
    const site = webBaseUrl();
    await this.loginWindow.open({
      url: webPageUrl('login'),
      // The service leads back to its start page; its own sign-in pages lie under /auth.
      successUrlPrefix: `${site}/`,
      excludeUrlPrefix: `${site}/auth`,
    });
    if (await this.member.probeAgain()) this.onAuthChanged();
  }

  async signOut(): Promise<void> {
    await this.browserSignIn.cancel();
    if (await this.member.end()) this.onAuthChanged();
  }

  // The member's own settings

  async updateDisplayName(name: string): Promise<AccountProfile> {
    const nickname = name.trim();
    if (!nickname) throw new Error('Enter a display name.');
    return this.adopt(await this.forCurrentSession(() => this.send(memberRequests.rename(nickname), MemberSnapshot)));
  }

  async updateProfileImage(file: File): Promise<AccountProfile> {
    const { url, snapshot } = await this.forCurrentSession(async () => {
      const form = { fields: {}, files: [await toUploadFilePart(file, 'file')] };
      const reply = await this.api.putForm(ApiRoutes.members.profileImage, form, z.object({ url: z.string() }));
      return { ...reply, snapshot: await this.member.ensureSnapshot() };
    });
    if (!snapshot) throw new Error('Sign in required.');
    return this.adopt({ ...snapshot, member: { ...snapshot.member, profileImageUrl: url } });
  }

  async sendEmailCode(email: string): Promise<void> {
    await this.api.post(ApiRoutes.auth.emailCode, { email: email.trim() }, anyReply);
  }

  async verifyEmailCode(email: string, code: string): Promise<void> {
    const body = { email: email.trim(), code: code.trim() };
    await this.forCurrentSession(() => this.api.post(ApiRoutes.auth.emailCodeVerify, body, anyReply));
    const snapshot = this.session.getSnapshot();
    if (!snapshot) return;
    this.session.setSnapshot({ ...snapshot, member: { ...snapshot.member, hasEmailConfirmed: true } });
    this.onAuthChanged();
  }

  async withdraw(reason: string): Promise<void> {
    await this.forCurrentSession(() => this.send(memberRequests.withdraw({ reason, isAllowedWithdrawalTerms: true })));
    this.member.clear();
    this.onAuthChanged();
  }

  async getNotificationPreferences(): Promise<NotificationPreferences> {
    const snapshot = await this.member.ensureSnapshot();
    return snapshot
      ? toNotificationPreferences(snapshot.notificationSettings)
      : { newsletter: false, announcements: false };
  }

  async updateNotificationPreferences(preferences: NotificationPreferences): Promise<NotificationPreferences> {
    const request = memberRequests.notification(toNotificationSettings(preferences));
    const notificationSettings = await this.forCurrentSession(() => this.send(request, NotificationSettings));
    const snapshot = this.session.getSnapshot();
    if (snapshot) this.session.setSnapshot({ ...snapshot, notificationSettings });
    return toNotificationPreferences(notificationSettings);
  }

  // Subscription, credits and region

  getSubscriptionOverview(): Promise<SubscriptionOverview | null> {
    return readSubscriptionOverview(this.api);
  }

  async listCreditUsagePage(months: number, cursor: number | null): Promise<PagedCreditUsage> {
    const range = historyDateRange(months, new Date(serviceNow()));
    return this.forCurrentSession(() => readCreditUsagePage(this.api, range, cursor));
  }

  async listCreditUsage(months = 1): Promise<CreditUsageEntry[]> {
    const accountChanges = this.session.getAccountChanges();
    return readAllCreditUsage(this.api, historyDateRange(months, new Date(serviceNow())), () => {
      if (this.session.getAccountChanges() !== accountChanges)
        throw new Error('Account changed while loading credit history.');
    });
  }

  async getValidation(): Promise<RegionValidation | null> {
    return null;
  }

  async getDetectedRegion(): Promise<DetectedRegion> {
    return { ...DEFAULT_DETECTED_REGION };
  }

  async beginWebValidation(): Promise<void> {
    openExternalUrl(webPageUrl('validation'));
  }

  private send<T>(request: RequestDescriptor, schema?: z.ZodType<T>): Promise<T>;
  private send(request: RequestDescriptor, schema: z.ZodType = anyReply): Promise<unknown> {
    return sendApiRequest(this.api, request, schema);
  }

  /** Fails when the account changed meanwhile, so that nothing of one account is kept for another. */
  private async forCurrentSession<T>(request: () => Promise<T>): Promise<T> {
    const accountChanges = this.session.getAccountChanges();
    const reply = await request();
    this.member.assertCurrentAccount(accountChanges);
    return reply;
  }

  /** Takes a change of the member over; answers the profile as it is now. */
  private async adopt(snapshot: MemberSnapshot): Promise<AccountProfile> {
    this.session.setSnapshot(snapshot);
    this.onAuthChanged();
    const profile = await this.getAccountProfile();
    if (!profile) throw new Error('Profile unavailable.');
    return profile;
  }
}
