// Who is signed in: the account services over the backend or, without one, over records in the page.
import { z } from 'zod';
import type { AuthService } from '../account/auth/authService';
import { AuthSessionStore } from '../account/auth/authSessionStore';
import { BrowserSignIn } from '../account/auth/browserSignIn';
import { HttpAuthService } from '../account/auth/httpAuthService';
import { DesktopLoginWindowController } from '../account/auth/loginWindow';
import { memberIds } from '../account/auth/memberIds';
import { MemberPlan } from '../account/auth/memberPlan';
import { MemberSession } from '../account/auth/memberSession';
import { DesktopAuthCallbackClient } from '../account/auth/nativeAuthCallbackClient';
import type { CreditService } from '../account/credits/creditService';
import { HttpCreditService } from '../account/credits/httpCreditService';
import type { ApiClient } from '../core/api/apiClient';
import { ApiRoutes, authRetrySkipPaths } from '../core/api/apiRoutes';
import { AuthRetryApiClient } from '../core/api/authRetryApiClient';
import { DesktopApiClient } from '../core/api/desktopApiClient';
import { invokeApi } from '../core/desktopBridge';
import { endSession } from '../core/guards/sessionEnd';
import type { RuntimeConfig } from '../core/runtimeConfig';
import { SessionStore } from '../core/sessionStore';
import type { WithoutHost } from '../withoutHost';

interface AuthServicesOptions {
  withoutHost: WithoutHost | null;
  config: RuntimeConfig;
  /** Sends the requests in place of the runtime's own client. */
  apiClient?: ApiClient;
  /** Called after the service refused the session and nobody is signed in any more. */
  onSessionExpired?(): void;
}

interface AuthServices {
  auth: AuthService;
  credits: CreditService;
  /** The one client that every service of the application uses. */
  apiClient: ApiClient;
}

export function createAuthServices(options: AuthServicesOptions): AuthServices {
  const { withoutHost, config } = options;
  return withoutHost && config.apiMode === 'mock'
    ? createMockServices(withoutHost, config)
    : createHttpServices(options);
}

function createHttpServices({ withoutHost, config, apiClient, onSessionExpired }: AuthServicesOptions): AuthServices {
  const { setAccount, bump } = SessionStore.getState();
  const session = new AuthSessionStore();
  // Registered before the services' own listeners: they already find the new account.
  const idsOf = memberIds();
  session.onChanged((snapshot) => (snapshot ? setAccount(...idsOf(snapshot.member)) : setAccount(null)));

  // The cookies are the host's, or the browser's: neither transport needs a token.
  const ownTransport = () =>
    withoutHost ? new withoutHost.FetchApiClient(config.apiBaseUrl, async () => null) : new DesktopApiClient();
  const transport = apiClient ?? ownTransport();
  const client = new AuthRetryApiClient(transport, {
    onAuthFailure: () => {
      if (session.getSnapshot()) session.clear();
      onSessionExpired?.();
    },
    refresh: () => transport.get(ApiRoutes.members.root, z.unknown()),
    skipPaths: authRetrySkipPaths,
    getSessionEpoch: () => SessionStore.getState().sessionEpoch,
    letGo: endSession,
  });

  const member = new MemberSession(client, session, async () => {
    if (!withoutHost) await invokeApi('clearSession');
  });
  const codes = withoutHost ? withoutHost.pastedCodesOnly : new DesktopAuthCallbackClient();
  return {
    auth: new HttpAuthService({
      api: client,
      session,
      member,
      plan: new MemberPlan(client, session),
      browserSignIn: new BrowserSignIn(client, session, member, codes, bump),
      loginWindow: withoutHost ? new withoutHost.BrowserLoginWindowController() : new DesktopLoginWindowController(),
      onAuthChanged: bump,
    }),
    credits: new HttpCreditService(client, session),
    apiClient: client,
  };
}

function createMockServices(withoutHost: WithoutHost, { apiBaseUrl }: RuntimeConfig): AuthServices {
  const { setAccount, bump } = SessionStore.getState();
  const auth = new withoutHost.MockAuthService(bump, (session) => setAccount(session?.userId ?? null));
  return {
    auth,
    credits: new withoutHost.MockCreditService(),
    apiClient: new withoutHost.FetchApiClient(apiBaseUrl, async () => (await auth.getSession())?.accessToken),
  };
}
