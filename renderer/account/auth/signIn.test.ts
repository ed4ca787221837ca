import { describe, expect, it, vi } from 'vitest';
import { createHttpServices } from '../../boot/testing/createHttpServices';
import { SessionStore } from '../../core/sessionStore';
import { gate } from '../../core/testing/gate';
import { installAccountHost, memberSnapshot, refusal } from '../testing/accountHost';

const TOKEN = 'POST /auth/native/token';
const CANCELLED = 'Native sign-in attempt was cancelled.';

/** A service that nobody is signed in to, and a host whose listener delivers a code when the test lets it. */
function setUp() {
  const delivered = gate<string | null>();
  const service = { signedIn: false };
  const host = installAccountHost(
    {
      'GET /members': () => (service.signedIn ? memberSnapshot() : refusal(401)),
      'POST /auth/login': () => {
        service.signedIn = true;
        return memberSnapshot();
      },
      [TOKEN]: ({ body }) => {
        if ((body as { code: string }).code !== 'right') return refusal(400, 'The sign-in code is not valid.');
        service.signedIn = true;
        return {};
      },
      'POST /auth/logout': () => {
        service.signedIn = false;
        return {};
      },
    },
    {
      startNativeCallback: () => ({ port: 4321 }),
      waitNativeCallback: async () => ({ code: await delivered.passed }),
    },
  );
  const { auth } = createHttpServices();
  const cancel = async () => auth.cancelNativeSignIn?.();
  return { host, service, auth, cancel, deliver: delivered.open, onError: vi.fn() };
}

const sha256 = async (text: string) => {
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text));
  return btoa(String.fromCharCode(...new Uint8Array(digest)))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replace('=', '');
};

describe('signing in through the browser', () => {
  it('asks the service for a code that only this attempt can use', async () => {
    const { host, auth, deliver, onError } = setUp();
    await auth.beginOAuthSignIn('google', onError);
    const [page] = host.openedPages();
    expect(page?.pathname).toBe('/auth/login');
    expect([...(page?.searchParams.keys() ?? [])]).toEqual(['redirect', 'provider']);
    expect(page?.searchParams.get('provider')).toBe('google');
    const codePage = new URL(page?.searchParams.get('redirect') ?? '', page);
    expect(codePage.pathname).toBe('/auth/native');
    expect(codePage.searchParams.get('redirect_uri')).toBe('http://127.0.0.1:4321/callback');

    deliver('right');
    await vi.waitFor(() => expect(SessionStore.getState().accountId).toBe('cus_ana'));
    const { codeVerifier } = host.bodyOf(TOKEN) as { codeVerifier: string };
    expect(codeVerifier).toMatch(/^[\w-]{43}$/);
    expect(codePage.searchParams.get('challenge')).toBe(await sha256(codeVerifier));
    expect(onError).not.toHaveBeenCalled();
  });

  it('goes on after a wrong code, so that the right one can be pasted', async () => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    const { auth, deliver, onError } = setUp();
    await auth.beginOAuthSignIn('kakao', onError);
    deliver('wrong');
    await vi.waitFor(() =>
      expect(onError).toHaveBeenCalledWith(
        'The sign-in code is not valid. — {"message":"The sign-in code is not valid."}',
      ),
    );
    await expect(auth.completeNativeSignIn('  ')).rejects.toThrow('Enter the code shown in the browser.');
    await expect(auth.completeNativeSignIn(' right ')).resolves.toMatchObject({ userId: 'cus_ana' });
    await expect(auth.completeNativeSignIn('right')).rejects.toThrow('Open the browser sign-in first.');
    warn.mockRestore();
  });

  it('stays signed in when storing the member closes the screen, which cancels', async () => {
    const { host, service, auth, cancel, onError } = setUp();
    await auth.beginNativeSignIn(onError);
    const closed = gate();
    const unsubscribe = SessionStore.subscribe(({ accountId }) => {
      if (accountId) cancel().then(closed.open, closed.open);
    });
    await expect(auth.completeNativeSignIn('right')).resolves.toMatchObject({ userId: 'cus_ana' });
    await closed.passed;
    unsubscribe();
    expect(service.signedIn).toBe(true);
    expect(host.argsOf('clearSession')).toEqual([]);
  });

  it('opens one page when two attempts are begun', async () => {
    const { host, auth, onError } = setUp();
    await Promise.all([auth.beginOAuthSignIn('google', onError), auth.beginOAuthSignIn('kakao', onError)]);
    expect(host.openedPages().map((page) => page.searchParams.get('provider'))).toEqual(['kakao']);
  });

  it('lets the person paste the code where the host cannot listen', async () => {
    const { host, auth, onError } = setUp();
    host.ops.startNativeCallback = () => Promise.reject(new Error('No port'));
    await auth.beginNativeSignIn(onError);
    const [page] = host.openedPages();
    expect(page?.searchParams.get('redirect')).toMatch(/^\/auth\/native\?challenge=[\w-]{43}$/);
    expect([...(page?.searchParams.keys() ?? [])]).toEqual(['redirect']);
    expect(host.argsOf('waitNativeCallback')).toEqual([]);
  });

  it('exchanges one code at a time', async () => {
    const { host, auth, onError } = setUp();
    await auth.beginNativeSignIn(onError);
    const answered = gate();
    host.routes[TOKEN] = () => answered.passed.then(() => refusal(400));
    const first = auth.completeNativeSignIn('a').catch((error: Error) => error.message);
    const busy = 'Sign-in is already being completed.';
    await expect(auth.completeNativeSignIn('b')).rejects.toThrow(busy);
    await expect(auth.beginNativeSignIn(onError)).rejects.toThrow(busy);
    answered.open();
    expect(await first).toBe('Refused');
  });
});

describe('cancelling while the code is exchanged', () => {
  it('aborts the request and reads no member', async () => {
    const { host, auth, cancel, onError } = setUp();
    await auth.beginNativeSignIn(onError);
    host.routes[TOKEN] = () => new Promise(() => {});
    const completion = auth.completeNativeSignIn('right').catch((error: Error) => error.message);
    await vi.waitFor(() => expect(host.requests()).toContain(TOKEN));
    await cancel();
    expect(await completion).toBe(CANCELLED);
    expect(host.argsOf('cancel')).toHaveLength(1);
    expect(host.requests()).not.toContain('GET /members');
  });

  it('ends the session that the code has already opened, and an e-mail sign-in waits for that', async () => {
    const { host, service, auth, cancel, onError } = setUp();
    const answered = gate();
    const { 'GET /members': readMember = () => null } = host.routes;
    host.routes['GET /members'] = () => new Promise(() => {});
    await auth.beginNativeSignIn(onError);
    const completion = auth.completeNativeSignIn('right').catch((error: Error) => error.message);
    await vi.waitFor(() => expect(host.requests()).toContain('GET /members'));
    expect(service.signedIn).toBe(true);
    host.ops.clearSession = () => answered.passed;
    const cancelled = cancel();

    host.routes['GET /members'] = readMember;
    const signIn = auth.signInWithEmail('ana@example.com', 'secret');
    await vi.waitFor(() => expect(host.argsOf('clearSession')).toHaveLength(1));
    expect(await auth.getSession()).toBeNull();
    expect(service.signedIn).toBe(false);
    expect(host.requests()).not.toContain('POST /auth/login');
    answered.open();
    await cancelled;
    expect(await completion).toBe(CANCELLED);
    await expect(signIn).resolves.toMatchObject({ userId: 'cus_ana' });
    expect(service.signedIn).toBe(true);
    expect(host.argsOf('clearSession')).toHaveLength(1);
  });

  it('ends the session too when only the member could not be read', async () => {
    const { host, service, auth, onError } = setUp();
    await auth.beginNativeSignIn(onError);
    host.routes['GET /members'] = () => refusal(503, 'Busy');
    await expect(auth.completeNativeSignIn('right')).rejects.toThrow('Busy');
    expect(service.signedIn).toBe(false);
    expect(host.argsOf('clearSession')).toHaveLength(1);
  });
});

describe('signing in by e-mail', () => {
  it('sends the trimmed address and reads the member', async () => {
    const { host, auth } = setUp();
    await expect(auth.signInWithEmail(' ', 'secret')).rejects.toThrow('Enter your email and password.');
    await expect(auth.signInWithEmail(' ana@example.com ', ' secret ')).resolves.toMatchObject({ userId: 'cus_ana' });
    expect(host.bodyOf('POST /auth/login')).toEqual({ email: 'ana@example.com', password: ' secret ' });
    expect(host.requests()).toEqual(['POST /auth/login', 'GET /members']);
  });

  it('shows why the service refuses, and keeps asking nothing else', async () => {
    const { host, auth } = setUp();
    host.routes['POST /auth/login'] = () => refusal(400, 'The email or password is incorrect.');
    await expect(auth.signInWithEmail('a@b', 'c')).rejects.toThrow('The email or password is incorrect.');
    expect(host.requests()).toEqual(['POST /auth/login']);
  });
});

describe('signing out', () => {
  it('works without the service', async () => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    const { host, auth } = setUp();
    await auth.signInWithEmail('ana@example.com', 'secret');
    host.routes['POST /auth/logout'] = () => refusal(500);
    await auth.signOut();
    expect(host.argsOf('clearSession')).toHaveLength(1);
    expect(SessionStore.getState().accountId).toBeNull();
    expect(await auth.getSession()).toBeNull();
    warn.mockRestore();
  });

  it('leaves whoever signed in meanwhile', async () => {
    const { host, auth } = setUp();
    await auth.signInWithEmail('ana@example.com', 'secret');
    const answered = gate();
    host.routes['POST /auth/logout'] = () => answered.passed;
    const signOut = auth.signOut();
    await vi.waitFor(() => expect(host.requests()).toContain('POST /auth/logout'));
    host.routes['GET /members'] = () => memberSnapshot({ customerKey: 'cus_ben' });
    await auth.signInWithEmail('ben@example.com', 'secret');
    answered.open();
    await signOut;
    expect(SessionStore.getState().accountId).toBe('cus_ben');
    expect(host.argsOf('clearSession')).toEqual([]);
  });
});

it('asks again who is signed in when the sign-in window closes', async () => {
  const { host, service, auth } = setUp();
  await auth.getSession();
  await auth.getSession();
  host.ops.openLoginWindow = () => {
    service.signedIn = true;
    return { completed: true };
  };
  await auth.beginWebSignIn();
  expect(host.argsOf('openLoginWindow')).toEqual([
    {
      url: 'https://www.quorvel.example/auth/login',
      successUrlPrefix: 'https://www.quorvel.example/',
      excludeUrlPrefix: 'https://www.quorvel.example/auth',
      locale: 'en',
    },
  ]);
  expect(SessionStore.getState().accountId).toBe('cus_ana');
});
