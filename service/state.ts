// What the stand-in service remembers while it runs: accounts with everything that belongs to them, sessions, sign-in
// codes, mail that it would have sent, notices and languages. One object for each running service.
import { createHash, randomBytes, randomInt, randomUUID } from 'node:crypto';
import type { Manner } from './manner';
import type { Account, Notice, Seed, ServiceLocale, WorkspaceCategory } from './records';
import { seedAccounts, seedLocales, seedNotices, seedWorkspaceCategories } from './seed';

export interface Mail {
  to: string;
  subject: string;
  /** What the person needs from the mail: the code or the password. */
  secret: string;
}

export interface Session {
  /** What the access cookie holds. */
  token: string;
  /** Good for one new access cookie. */
  refreshToken: string;
  email: string;
  expiresAt: number;
  accessExpiresAt: number;
  /** The refresh cookie is exchanged once, when the client first asks who is signed in. */
  refreshed: boolean;
}

interface Upload {
  type: string;
  bytes: Uint8Array<ArrayBuffer>;
}

const DAYS_30 = 30 * 24 * 60 * 60;
/** The ids of the believable data are smaller. */
const SMALLEST_GIVEN_ID = 10_000;

export class ServiceState {
  accounts: Account[] = [];
  notices: Notice[] = [];
  locales: ServiceLocale[] = [];
  workspaceCategories: WorkspaceCategory[] = [];
  distributions: NonNullable<Seed['distributions']> = {};
  sessionSeconds = DAYS_30;
  /** Projects on disk may know ids that this run has never given out. */
  hadEarlierRuns = false;
  mails: Mail[] = [];
  readonly uploads = new Map<string, Upload>();
  readonly sessions = new Map<string, Session>();
  private readonly requestIds = new Set<string>();
  private readonly signInCodes = new Map<string, { challenge: string; email: string }>();
  /**
   * Projects on disk keep the ids that an earlier run has given them, so none is given out twice: each run counts on
   * from the second in which it began.
   */
  private readonly firstId = Math.floor(Date.now() / 1000);
  private lastId = this.firstId;

  constructor(
    readonly manner: Manner,
    private readonly origin: () => string,
    private readonly onMail: (mail: Mail) => void,
  ) {}

  /** Back to the believable data, changed by the seed; everybody is signed out. */
  reset(seed: Seed = {}): void {
    const now = new Date();
    this.accounts = seedAccounts(now);
    if (this.manner.customerKey === 'after a purchase') for (const account of this.accounts) account.customerKey = '';
    this.notices = seedNotices(now, this.origin());
    this.locales = seedLocales();
    this.workspaceCategories = seedWorkspaceCategories();
    this.distributions = { windows: null, macos: null };
    this.sessionSeconds = DAYS_30;
    this.mails = [];
    this.uploads.clear();
    this.sessions.clear();
    this.signInCodes.clear();
    this.requestIds.clear();
    this.change(seed);
  }

  /** Changes the data in place; sessions go on. */
  change({ accounts = [], ...rest }: Seed): void {
    Object.assign(this, structuredClone(rest));
    for (const account of structuredClone(accounts)) {
      const known = this.account(account.email);
      if (known) Object.assign(known, account);
      else this.accounts.push({ ...this.newAccount(account.email), ...account });
    }
  }

  nextId(): number {
    this.lastId += 1;
    return this.lastId;
  }

  isFromEarlierRun(id: number): boolean {
    return this.hadEarlierRuns && id >= SMALLEST_GIVEN_ID && id <= this.firstId;
  }

  account(email: string): Account | undefined {
    return this.accounts.find((account) => account.email.toLowerCase() === email.trim().toLowerCase());
  }

  addAccount(email: string, password: string): Account {
    const account = { ...this.newAccount(email.trim()), password };
    this.accounts.push(account);
    return account;
  }

  removeAccount(account: Account): void {
    this.accounts = this.accounts.filter((kept) => kept !== account);
    this.endSessions(account.email);
  }

  openSession({ email }: Pick<Account, 'email'>): Session {
    const now = Date.now();
    const session: Session = {
      token: randomBytes(24).toString('base64url'),
      refreshToken: randomBytes(24).toString('base64url'),
      email,
      expiresAt: now + this.sessionSeconds * 1000,
      accessExpiresAt: now + Math.min(this.manner.accessSeconds, this.sessionSeconds) * 1000,
      refreshed: false,
    };
    this.sessions.set(session.token, session);
    return session;
  }

  session(token: string | undefined): Session | undefined {
    const session = token === undefined ? undefined : this.sessions.get(token);
    return session && session.accessExpiresAt > Date.now() ? session : undefined;
  }

  /** The session that goes on with new cookies. A refresh cookie that was used before is worth nothing. */
  renewSession(refreshToken: string | undefined): Session | undefined {
    const session = [...this.sessions.values()].find((known) => known.refreshToken === refreshToken);
    if (!session || session.expiresAt <= Date.now()) return undefined;
    this.sessions.delete(session.token);
    return this.openSession(session);
  }

  /** The next request of each session has to renew it. */
  endAccess(): void {
    for (const session of this.sessions.values()) session.accessExpiresAt = 0;
  }

  endSession(token: string): void {
    this.sessions.delete(token);
  }

  /** Ends the sessions of one account, or all. */
  endSessions(email?: string): void {
    for (const session of this.sessions.values()) {
      if (email === undefined || session.email === email) this.sessions.delete(session.token);
    }
  }

  issueSignInCode(account: Account, challenge: string): string {
    const code = randomBytes(9).toString('base64url');
    this.signInCodes.set(code, { challenge, email: account.email });
    return code;
  }

  /** The account behind a sign-in code, when the verifier hashes to the challenge that the code was issued for. */
  redeemSignInCode(code: string, verifier: string): Account | undefined {
    const issued = this.signInCodes.get(code);
    if (issued?.challenge !== createHash('sha256').update(verifier).digest('base64url')) return undefined;
    this.signInCodes.delete(code);
    return this.account(issued.email);
  }

  /** Somebody who buys for the first time. */
  becomeCustomer(account: Account): void {
    account.customerKey ||= newCustomerKey();
  }

  /** Whether this request was sent before and isn't to be done again. */
  isRepeated(account: Account, requestId: string): boolean {
    const request = `${account.email} ${requestId}`;
    const isKnown = this.requestIds.has(request);
    this.requestIds.add(request);
    return isKnown && this.manner.repeatedRequests === 'refused';
  }

  private newAccount(email: string): Account {
    return { ...newAccount(email), customerKey: this.manner.customerKey === 'from the start' ? newCustomerKey() : '' };
  }

  /** Six digits, for mail. */
  newCode(): string {
    return String(randomInt(100_000, 1_000_000));
  }

  sendMail(mail: Mail): void {
    this.mails.push(mail);
    this.onMail(mail);
  }

  addUpload(upload: Upload): string {
    const id = randomUUID();
    this.uploads.set(id, upload);
    return `${this.origin()}/files/uploads/${id}`;
  }

  removeUpload(url: string): void {
    this.uploads.delete(url.slice(url.lastIndexOf('/') + 1));
  }
}

const FREE_CREDITS = 120;
const newCustomerKey = () => `cus_${randomUUID()}`;

function newAccount(email: string): Account {
  return {
    email,
    password: '',
    nickname: email.split('@')[0] ?? email,
    hasEmailConfirmed: false,
    profileImageUrl: '',
    hasChangePassword: false,
    customerKey: '',
    notificationSettings: { isEnableEmailNewLetterNotification: false, isEnableEmailNoticeNotification: true },
    subscription: null,
    subscriptionCredits: FREE_CREDITS,
    purchasedCredits: 0,
    payments: [],
    creditUse: [],
    projects: [],
    messages: [],
  };
}
