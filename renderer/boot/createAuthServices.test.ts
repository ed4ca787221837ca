import { describe, expect, it, vi } from 'vitest';
import { installAccountHost, memberSnapshot, refusal } from '../account/testing/accountHost';
import { SessionStore } from '../core/sessionStore';
import { gate } from '../core/testing/gate';
import * as withoutHost from '../withoutHost';
import { MockCreditService } from '../withoutHost/mockCreditService';
import { createAuthServices } from './createAuthServices';
import { createHttpServices } from './testing/createHttpServices';

const balance = { totalBalance: 120, subscriptionBalance: 100, permanentBalance: 20 };

describe('the session of the service', () => {
  it('is asked for until the service has said twice that nobody is signed in', async () => {
    const host = installAccountHost({ 'GET /members': () => refusal(401) });
    const { auth } = createHttpServices();
    for (let read = 0; read < 4; read += 1) expect(await auth.getSession()).toBeNull();
    expect(host.requests()).toEqual(['GET /members', 'GET /members']);
    expect(await auth.getAccountProfile()).toBeNull();
    expect(await auth.getEntitlements()).toEqual({ plan: 'free', region: 'US', ageVerified: false });
  });

  it('is read once for all who ask, and names the account', async () => {
    const host = installAccountHost({ 'GET /members': () => memberSnapshot({ preferredLocale: 'ko-KR' }) });
    const { auth } = createHttpServices();
    const [session, again] = await Promise.all([auth.getSession(), auth.getSession()]);
    expect(session).toEqual({
      userId: 'cus_ana',
      displayName: 'Ana',
      email: 'ana@example.com',
      preferredLocale: 'ko-KR',
      accessToken: 'cookie-managed',
    });
    expect(again).toEqual(session);
    expect(host.requests()).toEqual(['GET /members']);
    expect(SessionStore.getState().accountId).toBe('cus_ana');
  });

  it('stays with one account when its member gets a customer key', async () => {
    const host = installAccountHost({
      'GET /members': () => memberSnapshot({ customerKey: '' }),
      'PUT /members': () => memberSnapshot(),
      'GET /credits/balance': () => balance,
      'POST /auth/logout': () => null,
    });
    const { auth } = createHttpServices();
    await auth.getSession();
    const { sessionEpoch } = SessionStore.getState();
    const account = { accountId: 'ana@example.com', otherId: 'cus_ana' };
    await auth.updateDisplayName('Ana');
    expect(SessionStore.getState()).toMatchObject({ ...account, sessionEpoch });

    // Only the next start knows them by their customer key.
    host.routes['GET /members'] = () => memberSnapshot();
    host.routes['POST /auth/login'] = () => ({ member: memberSnapshot().member });
    await auth.signOut();
    await auth.signInWithEmail('ana@example.com', 'secret');
    expect(SessionStore.getState()).toMatchObject(account);
    SessionStore.getState().setAccount(null);
    await createHttpServices().auth.getSession();
    expect(SessionStore.getState()).toMatchObject({ accountId: 'cus_ana', otherId: 'ana@example.com' });
  });

  it('is asked for again after a failure of the network', async () => {
    const host = installAccountHost({ 'GET /members': () => refusal(500, 'Broken') });
    const { auth } = createHttpServices();
    await expect(auth.getSession()).rejects.toThrow('Broken');
    host.routes['GET /members'] = () => memberSnapshot({ customerKey: '' });
    expect(await auth.getSession()).toMatchObject({ userId: 'ana@example.com' });
  });

  it('ends when the service refuses to say who is signed in, and not with any other refusal', async () => {
    const host = installAccountHost({ 'GET /members': () => memberSnapshot() });
    const { auth, credits } = createHttpServices();
    await auth.getSession();
    const { sessionEpoch, revision } = SessionStore.getState();
    host.routes['GET /credits/balance'] = () => refusal(401);
    await expect(credits.getBalance()).rejects.toMatchObject({ status: 401 });
    expect(SessionStore.getState()).toMatchObject({ accountId: 'cus_ana', sessionEpoch });

    host.routes['GET /members'] = () => refusal(401);
    await expect(credits.getBalance()).rejects.toMatchObject({ status: 401 });
    expect(SessionStore.getState()).toMatchObject({
      accountId: null,
      sessionEpoch: sessionEpoch + 1,
      revision: revision + 1,
    });
    expect(await auth.getSession()).toBeNull();
    const refused = ['GET /credits/balance', 'GET /members'];
    expect(host.requests()).toEqual(['GET /members', ...refused, 'GET /credits/balance', ...refused, 'GET /members']);
  });

  it('drops an answer that comes after signing out', async () => {
    const late = gate();
    installAccountHost({
      'GET /members': () => late.passed.then(() => memberSnapshot()),
      'POST /auth/logout': () => null,
    });
    const { auth } = createHttpServices();
    const session = auth.getSession();
    await auth.signOut();
    late.open();
    expect(await session).toBeNull();
    expect(SessionStore.getState().accountId).toBeNull();
  });
});

describe('the plan', () => {
  const answers = { 'GET /members': () => memberSnapshot(), 'GET /credits/balance': () => balance };

  it.each([
    ['PRO', 'pro', 'PRO'],
    ['ULTRA', 'free', 'FREE'],
    ['Studio', 'studio', 'STUDIO'],
  ])('%s of the service is %s', async (planType, plan, planLabel) => {
    installAccountHost({ ...answers, 'GET /billing/subscriptions': () => ({ planType }) });
    const profile = await createHttpServices().auth.getAccountProfile();
    expect(profile).toMatchObject({ plan, planLabel, credits: 120, emailVerified: false });
    expect(profile).not.toHaveProperty('avatarUrl');
  });

  it('is free after a failure, and only for as long as it fails', async () => {
    const host = installAccountHost({ ...answers, 'GET /billing/subscriptions': () => refusal(502) });
    const { auth } = createHttpServices();
    expect(await auth.getEntitlements()).toMatchObject({ plan: 'free' });
    host.routes['GET /billing/subscriptions'] = () => ({ planType: 'PRO' });
    expect(await auth.getEntitlements()).toMatchObject({ plan: 'pro' });
  });

  it.each([
    ['an empty reply', () => null],
    ['a 404', () => refusal(404)],
    ['a plan', () => ({ planType: 'PRO' })],
  ])('is remembered after %s, until something changes it', async (_reply, subscription) => {
    const host = installAccountHost({ ...answers, 'GET /billing/subscriptions': subscription });
    const { auth } = createHttpServices();
    const reads = () => host.requests().filter((request) => request === 'GET /billing/subscriptions').length;
    await auth.getEntitlements();
    await auth.getEntitlements();
    expect(reads()).toBe(1);
    const { revision } = SessionStore.getState();
    auth.invalidateBillingCache?.();
    expect(SessionStore.getState().revision).toBe(revision + 1);
    await auth.getEntitlements();
    expect(reads()).toBe(2);
  });

  it('is not remembered when it was asked for before the change', async () => {
    const late = gate();
    const host = installAccountHost({
      ...answers,
      'GET /billing/subscriptions': () => late.passed.then(() => ({ planType: 'FREE' })),
    });
    const { auth } = createHttpServices();
    await auth.getSession();
    const before = auth.getEntitlements();
    await vi.waitFor(() => expect(host.requests()).toContain('GET /billing/subscriptions'));
    auth.invalidateBillingCache?.();
    late.open();
    await before;
    host.routes['GET /billing/subscriptions'] = () => ({ planType: 'PRO' });
    expect(await auth.getEntitlements()).toMatchObject({ plan: 'pro' });
  });

  it('leaves the profile readable without the credits', async () => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    installAccountHost({ ...answers, 'GET /credits/balance': () => refusal(500) });
    expect(await createHttpServices().auth.getAccountProfile()).toMatchObject({ credits: 0 });
    expect(warn).toHaveBeenCalledWith('Credit balance unavailable; showing 0.', expect.any(Error));
    warn.mockRestore();
  });
});

it('keeps the account in the page where there is no service', async () => {
  vi.stubGlobal(
    'fetch',
    vi.fn(async () => Response.json({})),
  );
  const { auth, credits, apiClient } = createAuthServices({
    withoutHost,
    config: { runtime: 'mock', apiMode: 'mock', apiBaseUrl: 'http://api.example', quorvelWebUrl: '' },
  });
  const { userId, accessToken } = await auth.signInWithEmail('ana@example.com', 'anything');
  expect(SessionStore.getState().accountId).toBe(userId);
  expect(credits).toBeInstanceOf(MockCreditService);
  await apiClient.delete('/things/1');
  expect(fetch).toHaveBeenLastCalledWith(
    'http://api.example/things/1',
    expect.objectContaining({ headers: expect.objectContaining({ Authorization: `Bearer ${accessToken}` }) }),
  );
  await auth.signOut();
  expect(SessionStore.getState().accountId).toBeNull();
  vi.unstubAllGlobals();
});
