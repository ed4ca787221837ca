import { describe, expect, it } from 'vitest';
import { createHttpServices } from '../../boot/testing/createHttpServices';
import { SessionStore } from '../../core/sessionStore';
import { gate } from '../../core/testing/gate';
import { installAccountHost, memberSnapshot, refusal } from '../testing/accountHost';

async function signedIn(routes: Parameters<typeof installAccountHost>[0] = {}) {
  const host = installAccountHost({
    'GET /members': () => memberSnapshot(),
    'GET /credits/balance': () => ({ totalBalance: 7, subscriptionBalance: 3, permanentBalance: 4 }),
    ...routes,
  });
  const services = createHttpServices();
  await services.auth.getSession();
  return { host, ...services };
}

describe('changes of the member', () => {
  it('are stored and told to screens, without a new session', async () => {
    const { auth, host } = await signedIn({
      'PUT /members': ({ body }) => memberSnapshot(body as { nickname: string }),
      'PUT /members/profile-image': () => ({ url: 'https://files.example/ana.png' }),
      'POST /auth/email/code/verify': () => null,
    });
    const { revision, sessionEpoch } = SessionStore.getState();
    await expect(auth.updateDisplayName('   ')).rejects.toThrow('Enter a display name.');
    expect(await auth.updateDisplayName(' Ana B ')).toMatchObject({ displayName: 'Ana B', credits: 7 });
    await auth.updateProfileImage(new File(['x'], 'ana.png', { type: 'image/png' }));
    await auth.verifyEmailCode(' ana@example.com ', ' 123456 ');
    expect(host.bodyOf('POST /auth/email/code/verify')).toEqual({ email: 'ana@example.com', code: '123456' });
    expect(await auth.getAccountProfile()).toMatchObject({
      displayName: 'Ana B',
      avatarUrl: 'https://files.example/ana.png',
      emailVerified: true,
    });
    expect(SessionStore.getState()).toMatchObject({ revision: revision + 3, sessionEpoch });
  });

  it('sends a picture by its reference when the host can read it from disk', async () => {
    const { auth, host } = await signedIn({ 'PUT /members/profile-image': () => ({ url: 'u' }) });
    const picture = new File(['x'], 'ana', { type: '' });
    const sentForm = () => host.argsOf('request').findLast(({ form }) => form)?.form;
    const part = { field: 'file', filename: 'ana', mimeType: 'application/octet-stream' };
    await auth.updateProfileImage(picture);
    expect(sentForm()).toEqual({ fields: {}, files: [{ ...part, bytes: new Uint8Array([120]) }] });
    window.quorvelDesktop = { ...window.quorvelDesktop!, registerUpload: async () => ({ fileRef: 'ref-1' }) };
    await auth.updateProfileImage(picture);
    expect(sentForm()).toEqual({ fields: {}, files: [{ ...part, fileRef: 'ref-1' }] });
  });

  it('keeps the notification settings that the service answers', async () => {
    const { auth } = await signedIn({
      'PATCH /members/notification': ({ body }) => ({ ...(body as object), isEnableEmailNewLetterNotification: false }),
    });
    expect(await auth.getNotificationPreferences()).toEqual({ newsletter: true, announcements: false });
    const answered = { newsletter: false, announcements: true };
    expect(await auth.updateNotificationPreferences({ newsletter: true, announcements: true })).toEqual(answered);
    expect(await auth.getNotificationPreferences()).toEqual(answered);
  });

  it('can be made side by side, and while people sign out', async () => {
    const late = gate();
    const { auth } = await signedIn({
      'PUT /members': () => memberSnapshot({ nickname: 'Mine' }),
      'PATCH /members/notification': ({ body }) => late.passed.then(() => body),
      'POST /auth/logout': () => late.passed,
    });
    const preferences = { newsletter: false, announcements: true };
    const notifications = auth.updateNotificationPreferences(preferences);
    const signedOut = auth.signOut();
    await auth.updateDisplayName('Mine');
    late.open();
    expect(await notifications).toEqual(preferences);
    await signedOut;
    expect(await auth.getSession()).toBeNull();
  });

  it('never reach another account', async () => {
    const late = gate();
    const { auth } = await signedIn({
      'PUT /members': () => late.passed.then(() => memberSnapshot({ nickname: 'Mine' })),
      'POST /auth/login': () => memberSnapshot(),
      'POST /auth/logout': () => null,
    });
    const rename = auth.updateDisplayName('Mine').catch((error: Error) => error.message);
    await auth.signOut();
    await auth.signInWithEmail('ana@example.com', 'secret');
    late.open();
    expect(await rename).toMatch(/^Account changed while/);
    expect(await auth.getSession()).toMatchObject({ displayName: 'Ana' });
  });

  it('end with the account when it is closed, and leave the cookies', async () => {
    const { auth, host } = await signedIn({ 'POST /members/withdrawal': () => null });
    await auth.withdraw('ETC');
    expect(host.bodyOf('POST /members/withdrawal')).toEqual({ reason: 'ETC', isAllowedWithdrawalTerms: true });
    expect(await auth.getSession()).toBeNull();
    expect(host.argsOf('clearSession')).toEqual([]);
  });
});

it('reads the subscription, which may be missing', async () => {
  const { auth, host } = await signedIn({
    'GET /billing/subscriptions': () => ({ planType: 'PRO', monthlyCredit: 9500 }),
  });
  expect(await auth.getSubscriptionOverview()).toEqual({
    planType: 'PRO',
    monthlyCredit: 9500,
    status: null,
    currentPeriodEnd: null,
    subscriptionBalance: null,
    permanentBalance: null,
  });
  host.routes['GET /billing/subscriptions'] = () => refusal(404);
  expect(await auth.getSubscriptionOverview()).toBeNull();
  host.routes['GET /billing/subscriptions'] = () => refusal(500);
  await expect(auth.getSubscriptionOverview()).rejects.toMatchObject({ status: 500 });
});

it('reads credits, and leaves spending them to the service', async () => {
  const { credits, host } = await signedIn();
  expect(await credits.getBalance()).toMatchObject({
    user_id: 'cus_ana',
    subscription_credits: 3,
    purchased_credits: 4,
    available_credits: 7,
    reserved_credits: 0,
  });
  expect(await credits.checkCredits(7)).toEqual({ sufficient: true, available: 7, cost: 7, balance_after: 0 });
  expect(await credits.checkCredits(9)).toEqual({ sufficient: false, available: 7, cost: 9, shortfall: 2 });
  const sent = host.requests().length;
  await expect(credits.deductCredits({ cost: 1, pluginType: 'image.artwork', jobId: 'j' })).rejects.toThrow(
    /^deductCredits: The backend exposes no credit write endpoints/,
  );
  expect(host.requests()).toHaveLength(sent);
});
