// Signing in and out, the member and its settings.
import { type Context, Hono } from 'hono';
import { deleteCookie, getCookie } from 'hono/cookie';
import { z } from 'zod';
import { ACCESS_COOKIE, REFRESH_COOKIE, readBody, refuse, type ServiceEnv, setSessionCookie, signedIn } from './http';
import { type Account, NotificationSettings } from './records';
import type { ServiceState } from './state';

/** What the refresh cookie holds once the client has asked who is signed in. */
export const ROTATED_REFRESH_TOKEN = 'quorvel-refresh-rotated';

/**
 * 10 MiB, or 10,485,760 bytes. A picture of exactly this size still passes.
 */
const LARGEST_PROFILE_IMAGE = 10 * 1024 * 1024;

/**
 * Trimmed before it is measured, so blanks alone are refused. The form of an address isn't
 * checked: `abc` passes.
 */
const email = z.string().trim().min(1).max(320);
/**
 * Holds for sign-up and for a changed password. Signing in accepts any string, so temporary
 * passwords needn't keep to these lengths.
 */
const newPassword = z.string().min(8).max(20);

/**
 * Copies fields by name, so that the password, which is in the same record, doesn't go out with
 * the answer. A new field of the account reaches the client only when it is added here.
 */
const member = (account: Account) => ({
  email: account.email,
  nickname: account.nickname,
  hasEmailConfirmed: account.hasEmailConfirmed,
  profileImageUrl: account.profileImageUrl,
  hasChangePassword: account.hasChangePassword,
  customerKey: account.customerKey,
  preferredLocale: account.preferredLocale,
});

const snapshot = (account: Account) => ({
  member: member(account),
  notificationSettings: account.notificationSettings,
});

/**
 * Opens a session and puts its two tokens into cookies. It leaves the body to the caller, so
 * signing in by password and by code can answer differently.
 */
export function signIn(c: Context<ServiceEnv>, state: ServiceState, account: Account): void {
  const { token, refreshToken } = state.openSession(account);
  setSessionCookie(c, state, ACCESS_COOKIE, token);
  setSessionCookie(c, state, REFRESH_COOKIE, refreshToken);
}

/**
 * Builds the routes over one shared `state`. Handlers count on `refuse` not returning: the code
 * after it uses what was just checked. Behind `signedIn(state)` the member is `c.var.account`, and
 * handlers change that very object, with no separate step to save it.
 */
export function accountsApi(state: ServiceState): Hono<ServiceEnv> {
  const api = new Hono<ServiceEnv>();

  api.post('/auth/login', async (c) => {
    const credentials = await readBody(c, z.strictObject({ email, password: z.string() }));
    const account = state.account(credentials.email);
    // One answer for both cases, so this reply doesn't tell whether the account exists.
    if (!account || account.password !== credentials.password) refuse(400, 'The email or password is incorrect.');
    signIn(c, state, account);
    return c.json({ member: member(account) });
  });

  api.post('/auth/signup', async (c) => {
    const request = await readBody(
      c,
      z.strictObject({
        email,
        password: newPassword,
        isTermsOfServiceAgreed: z.literal(true),
        isMarketingAgreed: z.boolean(),
      }),
    );
    if (state.account(request.email)) refuse(409, 'An account with this email already exists.');
    const account = state.addAccount(request.email, request.password);
    // The consent to marketing becomes the first value of the newsletter setting, which the member
    // can change later through `/members/notification`. No session is opened here: signing in is a
    // request of its own.
    account.notificationSettings.isEnableEmailNewLetterNotification = request.isMarketingAgreed;
    return c.json({}, 201);
  });

  api.post('/auth/password/temporary', async (c) => {
    const request = await readBody(c, z.strictObject({ email }));
    const account = state.account(request.email) ?? refuse(404, 'There is no account with this email.');
    // The old password stops working at once, and the new one goes out only by mail. A code
    // `123456` would give `quorvel-123456`.
    account.password = `quorvel-${state.newCode()}`;
    state.sendMail({ to: account.email, subject: 'Your temporary password', secret: account.password });
    return c.json({});
  });

  api.post('/auth/native/token', async (c) => {
    const { code, codeVerifier } = await readBody(c, z.strictObject({ code: z.string(), codeVerifier: z.string() }));
    const account = state.redeemSignInCode(code, codeVerifier) ?? refuse(400, 'The sign-in code is not valid.');
    signIn(c, state, account);
    return c.json({});
  });

  api.post('/auth/logout', (c) => {
    state.endSession(getCookie(c, ACCESS_COOKIE) ?? '');
    // The path has to match that of the cookie, or the browser would keep it.
    deleteCookie(c, ACCESS_COOKIE, { path: '/' });
    deleteCookie(c, REFRESH_COOKIE, { path: '/' });
    return c.json({});
  });

  api.put('/auth/password', signedIn(state), async (c) => {
    const request = await readBody(c, z.strictObject({ currentPassword: z.string(), newPassword }));
    if (c.var.account.password !== request.currentPassword) refuse(400, 'The current password is incorrect.');
    c.var.account.password = request.newPassword;
    return c.json({});
  });

  api.post('/auth/email/code', signedIn(state), async (c) => {
    const request = await readBody(c, z.strictObject({ email }));
    // The code is kept nowhere but in this mail, where the verification looks it up.
    state.sendMail({ to: request.email, subject: 'Your verification code', secret: state.newCode() });
    return c.json({});
  });

  api.post('/auth/email/code/verify', signedIn(state), async (c) => {
    const request = await readBody(c, z.strictObject({ email, code: z.string() }));
    // Only the newest mail to the address counts, so asking for a second code makes the first one
    // useless. Without any mail the secret is undefined, which equals no string that a client can
    // send.
    const mail = state.mails.findLast((sent) => sent.to === request.email);
    if (mail?.secret !== request.code) refuse(400, 'The verification code is incorrect.');
    c.var.account.hasEmailConfirmed = true;
    return c.json({});
  });

  api.get('/members', signedIn(state), (c) => {
    const session = state.session(getCookie(c, ACCESS_COOKIE));
    // The flag limits this to one rotation per session: the first read replaces the refresh
    // cookie, later reads leave it alone. With any other `refreshCookie` manner the cookie from
    // signing in stays.
    if (session && !session.refreshed && state.manner.refreshCookie === 'when the member is first read') {
      session.refreshed = true;
      setSessionCookie(c, state, REFRESH_COOKIE, ROTATED_REFRESH_TOKEN);
    }
    return c.json(snapshot(c.var.account));
  });

  api.put('/members', signedIn(state), async (c) => {
    const { nickname } = await readBody(c, z.strictObject({ nickname: z.string().trim().min(1).max(50) }));
    c.var.account.nickname = nickname;
    return c.json(snapshot(c.var.account));
  });

  api.put('/members/profile-image', signedIn(state), async (c) => {
    const file = (await c.req.formData()).get('file');
    // A missing field gives null and a text field a string; `instanceof` refuses both before
    // `type` is read.
    if (!(file instanceof File) || !file.type.startsWith('image/')) refuse(400, 'The profile image must be a picture.');
    if (file.size > LARGEST_PROFILE_IMAGE) refuse(413, 'The profile image is too large.');
    const url = state.addUpload({ type: file.type, bytes: new Uint8Array(await file.arrayBuffer()) });
    c.var.account.profileImageUrl = url;
    return c.json({ url });
  });

  api.patch('/members/notification', signedIn(state), async (c) => {
    const changes = await readBody(c, NotificationSettings.partial());
    // `partial()` makes each setting optional, and only those sent are overwritten. An empty
    // object changes nothing, and the answer still has all settings.
    Object.assign(c.var.account.notificationSettings, changes);
    return c.json(c.var.account.notificationSettings);
  });

  api.patch('/members/locale', signedIn(state), async (c) => {
    const { preferredLocale } = await readBody(c, z.strictObject({ preferredLocale: z.string() }));
    // The language must be listed and active: a listed but inactive one is refused like an unknown
    // one.
    if (!state.locales.some((locale) => locale.isActive && locale.code === preferredLocale)) {
      refuse(400, 'This language is not available.');
    }
    c.var.account.preferredLocale = preferredLocale;
    return c.json({ preferredLocale });
  });

  api.post('/members/withdrawal', signedIn(state), async (c) => {
    // Read for its checks alone: without a reason and the accepted terms the account isn't
    // removed. The reason itself isn't kept.
    await readBody(c, z.strictObject({ reason: z.string().min(1), isAllowedWithdrawalTerms: z.literal(true) }));
    state.removeAccount(c.var.account);
    return c.json({});
  });

  return api;
}
